#pragma once

#include "rinex/LocalRinexFileRepository.h"
#include "tables/LocalTableFileRepository.h"

namespace JqService {

/// Writes control points' positions into copies of RINEX observation files. A bad row or file is
/// noted in `messages` and never stops the others.
class RinexModifyService {
public:
    /// "45.2m" is 45.2 and "1562mm" is 1.562; a comma in a number is refused, since it could mean
    /// either thing.
    static bool ParseHeight(const std::string& text, double& metres);

    static JqDomain::ControlPointReadResult ReadControlPoints(const std::string& path);
    static JqDomain::ObservationReadResult ReadObservations(const std::vector<std::string>& paths);
    static std::vector<std::string> FindObservationFiles(const std::string& directory);
    static JqDomain::PositionUpdateResult
    ModifyPositions(JqDomain::PositionUpdateRequest request,
                    const JqDomain::FileCountCallback& progress,
                    const JqShared::CancelCallback& canceled);
    static JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled);
};

} // namespace JqService
