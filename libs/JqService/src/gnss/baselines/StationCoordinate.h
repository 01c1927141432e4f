#pragma once

#include "gnss/Project.h"

#include <string>

namespace JqService::Gnss {

/// Begins the source text of a coordinate that comes from a control point.
inline constexpr char ControlPointSourcePrefix[] = "控制点：";
/// The source text of the position in the observation file.
inline constexpr char ObservedPositionSource[] = "观测近似坐标";

/// The station with the position that it has as the base of a kinematic task: that of the control
/// point of its name (blanks at the ends and letter case aside), else the one typed into its
/// properties, else its own. An ambiguous or senseless control point leaves it without position.
/// `sourceText` tells the user which it was.
JqDomain::Gnss::ObservationFile
ResolveStationCoordinate(const JqDomain::Gnss::Project& project,
                         const JqDomain::Gnss::ObservationFile& station,
                         std::string* sourceText = nullptr);

/// Latitude and longitude in their ranges, and within 100 km of the ellipsoid.
bool IsNearEarthSurface(const JqDomain::Gnss::Triple& geodetic);

} // namespace JqService::Gnss
