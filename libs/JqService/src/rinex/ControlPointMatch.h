#pragma once

#include "rinex/RinexRecords.h"

namespace JqService {

/// The control points that a station's name may mean, one for each position. Letter case and the
/// blanks around it only count when several names differ in nothing else.
std::vector<const JqDomain::RinexControlPoint*>
MatchControlPoints(const std::vector<JqDomain::RinexControlPoint>& points, const std::string& name);

/// Says that the receiver, by its own approximate position, stood elsewhere than at `point`: a name
/// left over from another station, angles in another notation, or a height above sea level. Else
/// empty.
std::string DescribeMisplacement(const std::vector<JqDomain::RinexControlPoint>& points,
                                 const JqDomain::RinexControlPoint& point,
                                 const JqDomain::RinexObservationInfo& file);

} // namespace JqService
