#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/ConversionRecords.h"
#include "gnss/FitHold.h"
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

/// The common points to which the parameters in use were fitted.
struct FittedPoints {
    KnownTargets targets;
    /// The control points among them from whose own positions the parameters lead, ticked or not.
    std::set<std::string> positions;
    std::map<std::string, FitHold> holds; ///< of them and all adjusted points
};
FittedPoints FindFittedPoints(const JqDomain::Gnss::Project& project,
                              JqDomain::Gnss::CommonPointFitKind kind,
                              std::span<const JqDomain::Gnss::CoordinateRow> rows);

/// There is a height conversion, and yet H = h.
bool LeavesHeightsAlone(const JqDomain::GaussProjectionSettings& system);

/// Heights are converted by a constant, whatever the slope of the geoid.
bool HasLevelHeights(const JqDomain::Gnss::Project& project);

/// How precise known values are taken to be, in metres: old marks and heights over a bumpy geoid
/// are no better, and whoever gave them isn't accused.
inline constexpr double KnownSigma = 0.04;

/// Hardly any mountains' geoid rises more, in metres a metre.
inline constexpr double SteepGeoid = 1.5e-4;

/// How far a fit reaches: the point where errors in the common points grow most, because it lies
/// far beyond them and no geoid forbids it.
struct FitReach {
    double error = 0; // in metres, when the common ones are off by centimetres
    std::string text;

    static constexpr double Weak = 0.24, Doubtful = 0.5;
    std::string Doubt() const { return error >= Doubtful ? text : ""; }
    std::string Note() const { return error >= Weak && error < Doubtful ? text : ""; }
};
FitReach FindFitReach(const JqDomain::Gnss::Project& project,
                      JqDomain::Gnss::CommonPointFitKind kind,
                      std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss
