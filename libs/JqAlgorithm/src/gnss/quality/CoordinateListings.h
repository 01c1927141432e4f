#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"
#include "jobs/Progress.h"

#include <map>
#include <optional>
#include <string_view>

// Where the points are, before or after an adjustment. Nothing here throws but for a cancel.
namespace JqAlgorithm::Gnss {

/// The source of a station that baseline processing has positioned.
bool IsPpkStationSource(std::string_view source);

/// Geocentric positions of the stations, controls and reference point, and of every point that
/// enabled baselines reach from them.
std::map<std::string, JqDomain::Gnss::Triple>
ApproximateCoordinates(const NetworkInput& input, const JqShared::CancelCallback& cancel = {});

/// One row for each baseline, enabled or not.
std::vector<JqDomain::Gnss::BaselineGeometryRow>
BaselineGeometry(const NetworkInput& input, const JqShared::CancelCallback& cancel = {});

/// Every named point in byte order, on the project's own target plane. `result` may be null.
std::vector<JqDomain::Gnss::CoordinateRow>
CoordinateRows(const JqDomain::Gnss::Project& project,
               const JqDomain::Gnss::AdjustmentResult* result);

/// The meridian of the three-degree zone in the middle of the points, when any has a position.
std::optional<double> SuggestCentralMeridian(const NetworkInput& input,
                                             const JqShared::CancelCallback& cancel = {});

} // namespace JqAlgorithm::Gnss
