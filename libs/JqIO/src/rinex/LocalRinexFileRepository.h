#pragma once

#include "coordinates/CoordinateRecords.h"
#include "jobs/Progress.h"
#include "rinex/RinexRecords.h"

namespace JqIO {

/// The files of the RINEX position editor. A copy differs from its source in the position line
/// alone, and takes the navigation files along. Never throws.
class LocalRinexFileRepository {
public:
    static JqDomain::RinexHeaderReadResult ReadHeader(const std::string& path);
    static std::vector<std::string> FindObservationFiles(const std::string& directory);
    static JqDomain::PositionWriteResult
    WriteApproximatePosition(const JqDomain::PositionUpdateItem& item,
                             const JqDomain::PositionUpdateRequest& request,
                             const JqDomain::UCoordinatePoint& geocentric);
    static JqDomain::BaseStationDistributionResult
    DistributeBaseStation(const JqDomain::BaseStationDistributionRequest& request,
                          const JqDomain::FileCountCallback& progress,
                          const JqShared::CancelCallback& canceled);
};

} // namespace JqIO
