#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

#include <optional>
#include <set>

// Four parameters and a height model from common points, on the project's configured plane.
// Nothing is thrown: a failed fit holds only its message. Any thread may call.
namespace JqAlgorithm::Gnss {

/// The points' B, L, H are north, east and height on the source plane.
JqDomain::T47CalculationResult
FitFourParametersAndHeight(const JqDomain::Gnss::Project& project,
                           const std::vector<JqDomain::T47ControlPoint>& points, int heightType);

/// From the project's control points of these names and their targets.
JqDomain::T47CalculationResult
FitFourParametersAndHeight(const JqDomain::Gnss::Project& project,
                           const std::vector<std::string>& controlIds, int heightType);

/// From the rows of the project's common-point table that are switched on for this kind of fit.
JqDomain::T47CalculationResult ConvertParametersFromTable(const JqDomain::Gnss::Project& project,
                                                          JqDomain::Gnss::CommonPointFitKind kind);

/// The control points that have both a geodetic input and a target, as rows of that table.
JqDomain::Gnss::CommonPointTable
CommonPointsFromControlPoints(const JqDomain::Gnss::Project& project);

/// The control points that took part in a fit and are still as the table has them.
std::set<std::string> UnchangedCommonPoints(const JqDomain::Gnss::Project& project);

struct CorrectedCommonPoint {
    std::string name;
    double distance = 0; // on the plane
};

/// The control point that lies farthest from where it was when the project's four parameters were
/// fitted. Empty when they come from elsewhere than the table of common points, or when that never
/// held the control points' own coordinates.
std::optional<CorrectedCommonPoint>
FindCorrectedCommonPoint(const JqDomain::Gnss::Project& project);

/// The common points don't follow a control point that is corrected. This takes its present numbers
/// over into the rows that the project holds already and that take part in a fit; rows that were
/// changed since are meant as they are. Returns the names of those that differed by a millimetre.
std::vector<std::string> RenewCommonPoints(const JqDomain::Gnss::Project& project,
                                           std::vector<JqDomain::Gnss::CommonPointRow>& rows);

} // namespace JqAlgorithm::Gnss
