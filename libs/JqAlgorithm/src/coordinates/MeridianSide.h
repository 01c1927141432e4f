#pragma once

#include "coordinates/T47Records.h"

#include <optional>

// A plane fit leads from one system to another, and latitudes belong to only one of them.
namespace JqAlgorithm {

/// Which of a control point's two systems lies on the plane of the set's meridian. A plane
/// coordinate tells it only where the other can't lie on such a plane.
std::int32_t FindMeridianSide(JqDomain::CoordinateKind sourceKind,
                              const JqDomain::UCoordinatePoint& source,
                              JqDomain::CoordinateKind targetKind,
                              const JqDomain::UCoordinatePoint& target);

/// The way through a set: from its source to its target, or back.
struct Way {
    bool isBack;
    bool isCertain; ///< else someone may mean the other
};
/// The one that these kinds ask for, since latitudes belong to one of the two systems. Nothing when
/// both systems have both kinds.
std::optional<Way> WayOfKinds(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind from,
                              JqDomain::CoordinateKind to);

/// Whether latitudes and the site's plane are joined by the way back. Most sets lead from
/// latitudes.
bool LeadsBack(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind from,
               JqDomain::CoordinateKind to);

} // namespace JqAlgorithm
