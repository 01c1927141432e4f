#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

#include <cmath>
#include <map>
#include <set>
#include <span>

// Whether parameters are good, and still are. Those in use that don't come from the project's
// common points pass everything here.
namespace JqAlgorithm::Gnss {

/// What residuals don't show of a plane fit to the project's table: exchanged columns, targets on
/// another meridian's plane, or an impossible scale.
std::string FindFitDoubt(const JqDomain::Gnss::Project& project,
                         const JqDomain::PlaneFitParameters& fit);

/// Tells which common points have changed since the fit so that coordinates would change by 1 cm or
/// more, or that too few are left to compute it again.
std::string FindOutdatedFit(const JqDomain::Gnss::Project& project);

using KnownTargets = std::map<std::string, JqDomain::Gnss::Triple>; // north, east, height, by name

/// The common points to which the parameters were fitted.
KnownTargets FindFittedPoints(const JqDomain::Gnss::Project& project,
                              JqDomain::Gnss::CommonPointFitKind kind);

/// The control points among them from whose own positions the parameters lead, ticked or not.
std::set<std::string> FindFittedPositions(const JqDomain::Gnss::Project& project,
                                          JqDomain::Gnss::CommonPointFitKind kind);

/// How precise known values are taken to be, in metres: old marks and heights over a bumpy geoid
/// are no better, and whoever gave them isn't accused.
inline constexpr double KnownSigma = 0.04;

/// A fit is weak where such errors grow to this, in metres.
inline constexpr double WeakFit = 0.24;

/// No geoid rises more, in metres a metre.
inline constexpr double SteepestGeoid = 3e-4;

/// How a point hangs on the known values of a fit: docs/known-values.md.
struct FitHold {
    double leverage = 0; // the variance of what the fit gives there, by that of one known value
    bool tookPart = false;

    /// The share of an error in its known value that the residual shows; the fit follows the rest.
    double Redundancy() const { return tookPart ? std::max(0., 1 - leverage) : 1; }
};
using FitHolds = std::map<std::string, FitHold>;

/// Of the `fitted` points and all adjusted ones.
FitHolds FindFitHolds(const JqDomain::Gnss::Project& project,
                      JqDomain::Gnss::CommonPointFitKind kind, const KnownTargets& fitted,
                      std::span<const JqDomain::Gnss::CoordinateRow> rows);

/// Names the point where errors in the common points grow most, because it lies far beyond them and
/// no geoid forbids it. Empty for less than `least` or more than `most` metres.
std::string FindWeakFit(const JqDomain::Gnss::Project& project,
                        JqDomain::Gnss::CommonPointFitKind kind,
                        std::span<const JqDomain::Gnss::CoordinateRow> rows, double least = 0.5,
                        double most = HUGE_VAL);

} // namespace JqAlgorithm::Gnss
