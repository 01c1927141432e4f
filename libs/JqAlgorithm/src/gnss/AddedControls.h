#pragma once

#include "gnss/adjustment/NetworkInput.h"

#include <set>

// Control points that were made of a station: how good is what came with it?
namespace JqAlgorithm::Gnss {

/// Stands before the source of a control point that was made of a station; that of the station
/// follows.
inline constexpr char AddedControlSource[] = "从站点添加；坐标来源：";

/// Such a control point's latitude and longitude are those of a free network.
bool HasFreePosition(const JqDomain::Gnss::ControlPoint& control);

/// Its north and east follow from a free network.
bool HasFreePlace(const JqDomain::Gnss::ControlPoint& control);

/// Tell better positions, places on the plane and target heights from worse ones: 0 for those that
/// are as good as known.
int DoubtOfPosition(const JqDomain::Gnss::ControlPoint& control);
int DoubtOfPlace(const JqDomain::Gnss::ControlPoint& control);
int DoubtOfHeight(const JqDomain::Gnss::ControlPoint& control);

/// Names the adjustments that gave the position, whatever weight it has; empty for a known one.
std::string ComputedOrigin(const JqDomain::Gnss::ControlPoint& control);

/// The control points whose positions tell no parameters beside the others':
/// - That of a free network lies off those that known places have otherwise: the network was placed
///   before, by a receiver's own position.
/// - That of a plane adjustment follows from north and east by the settings.
std::set<std::string> FindStrayPositions(const NetworkInput& input);

} // namespace JqAlgorithm::Gnss
