#pragma once

#include "rinex/LocalRinexFileRepository.h"
#include "tables/LocalTableFileRepository.h"

#include <memory>

namespace JqService {

class IRinexModifyService {
public:
    virtual ~IRinexModifyService() = default;
    virtual JqDomain::ControlPointReadResult ReadControlPoints(const std::string& path) const = 0;
    virtual JqDomain::ObservationReadResult
    ReadObservations(const std::vector<std::string>& paths) const = 0;
    virtual std::vector<std::string> FindObservationFiles(const std::string& directory) const = 0;
    virtual JqDomain::PositionUpdateResult
    ModifyPositions(JqDomain::PositionUpdateRequest request,
                    const JqDomain::FileCountCallback& progress,
                    const JqShared::CancelCallback& canceled) const = 0;
    virtual JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled) const = 0;
};

/// Writes control points' positions into copies of RINEX observation files. A bad row or file is
/// noted in `messages` and never stops the others. Holds no state: any thread may use it.
class RinexModifyService final : public IRinexModifyService {
public:
    JqDomain::ControlPointReadResult ReadControlPoints(const std::string& path) const override;
    JqDomain::ObservationReadResult
    ReadObservations(const std::vector<std::string>& paths) const override;
    std::vector<std::string> FindObservationFiles(const std::string& directory) const override;
    JqDomain::PositionUpdateResult
    ModifyPositions(JqDomain::PositionUpdateRequest request,
                    const JqDomain::FileCountCallback& progress,
                    const JqShared::CancelCallback& canceled) const override;
    JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled) const override;

private:
    std::unique_ptr<JqIO::ITableFileRepository> m_tables =
        std::make_unique<JqIO::LocalTableFileRepository>();
    std::unique_ptr<JqIO::IRinexFileRepository> m_files =
        std::make_unique<JqIO::LocalRinexFileRepository>();
};

} // namespace JqService
