#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

#include <map>
#include <span>

// Whether the parameters in use are still good. Those that don't come from the project's common
// points pass everything here.
namespace JqAlgorithm::Gnss {

/// Names the control point whose coordinates would change most if the parameters were computed
/// again: common points have moved, come or gone. Empty for less than 1 cm.
std::string FindOutdatedFit(const JqDomain::Gnss::Project& project);

using FittedPlaces = std::map<std::string, std::array<double, 2>>; // known north and east, by name

/// The common points to which the parameters were fitted.
FittedPlaces FindFittedPlaces(const JqDomain::Gnss::Project& project,
                              JqDomain::Gnss::CommonPointFitKind kind);

/// How much of the common points' errors shows in their residuals; the fit has followed the rest.
double ResidualShare(const JqDomain::Gnss::Project& project,
                     JqDomain::Gnss::CommonPointFitKind kind);

/// Names the point where errors of some centimetres in the common points grow to decimetres,
/// because it lies far beyond them; or says that they stretch all lengths.
std::string FindWeakFit(const JqDomain::Gnss::Project& project,
                        JqDomain::Gnss::CommonPointFitKind kind,
                        std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss
