#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

// Four parameters and a height model from common points, on the project's configured plane.
// Nothing is thrown: a failed fit holds only its message. Any thread may call.
namespace JqAlgorithm::Gnss {

/// The points' B, L, H are north, east and height on the source plane.
JqDomain::T47CalculationResult
FitFourParametersAndHeight(const JqDomain::Gnss::Project& project,
                           const std::vector<JqDomain::T47ControlPoint>& points, int heightType);

/// From the rows of the project's common-point table that are switched on for this kind of fit.
JqDomain::T47CalculationResult ConvertParametersFromTable(const JqDomain::Gnss::Project& project,
                                                          JqDomain::Gnss::CommonPointFitKind kind);

/// Whether the row is switched on for this kind of fit.
bool TakesPart(const JqDomain::Gnss::CommonPointRow& row, JqDomain::Gnss::CommonPointFitKind kind);

/// Whether the row is one of the project's control points, not typed or imported by itself.
bool FollowsControlPoint(const JqDomain::Gnss::CommonPointRow& row);

/// Whether any of its boxes is ticked.
bool TakesPart(const JqDomain::Gnss::ControlPoint& control);

/// Heights of an imported list wait until they are taken in together. Unticking X and Y leaves out
/// that of their point only if nothing else of it takes part.
bool HasWaitingHeight(const JqDomain::Gnss::CommonPointRow& row);

/// Puts the values of one kind of fit among the parameters.
void TakeFit(const JqDomain::PlaneFitParameters& fit, JqDomain::Gnss::CommonPointFitKind kind,
             JqDomain::PlaneFitParameters& parameters);

/// The parameters in use are those that the project's table gave last.
bool UsesFit(const JqDomain::Gnss::Project& project, JqDomain::Gnss::CommonPointFitKind kind);

/// The project's control points that have a position and a target, as rows of that table.
JqDomain::Gnss::CommonPointTable
CommonPointsFromControlPoints(const JqDomain::Gnss::Project& project);

/// The project's table as it stands now. Where it holds control points, it holds all of them, with
/// their present coordinates; what the user typed or imported there stays.
std::vector<JqDomain::Gnss::CommonPointRow>
PresentCommonPoints(const JqDomain::Gnss::Project& project);

/// For a document that doesn't tell which rows are control points, and what the table gave.
void RecogniseCommonPoints(JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss
