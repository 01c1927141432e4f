#pragma once

#include "coordinates/CoordinateRecords.h"
#include "jobs/Progress.h"
#include "rinex/RinexRecords.h"

namespace JqIO {

class IRinexFileRepository {
public:
    virtual ~IRinexFileRepository() = default;
    virtual JqDomain::RinexHeaderReadResult ReadHeader(const std::string& path) const = 0;
    virtual std::vector<std::string> FindObservationFiles(const std::string& directory) const = 0;
    virtual JqDomain::PositionWriteResult
    WriteApproximatePosition(const JqDomain::PositionUpdateItem& item,
                             const JqDomain::PositionUpdateRequest& request,
                             const JqDomain::UCoordinatePoint& geocentric) const = 0;
    virtual JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled) const = 0;
};

/// The files of the RINEX position editor. A copy differs from its source in the position line
/// alone, and takes the navigation files along. Never throws; any thread may use it.
class LocalRinexFileRepository final : public IRinexFileRepository {
public:
    JqDomain::RinexHeaderReadResult ReadHeader(const std::string& path) const override;
    std::vector<std::string> FindObservationFiles(const std::string& directory) const override;
    JqDomain::PositionWriteResult
    WriteApproximatePosition(const JqDomain::PositionUpdateItem& item,
                             const JqDomain::PositionUpdateRequest& request,
                             const JqDomain::UCoordinatePoint& geocentric) const override;
    JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled) const override;
};

} // namespace JqIO
