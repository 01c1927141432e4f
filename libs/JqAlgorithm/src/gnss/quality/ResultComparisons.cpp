#include "gnss/quality/ResultComparisons.h"

#include "gnss/HoldingControls.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using Source = ComparisonSource;

namespace {

std::optional<ComparisonRow> CompareWithTarget(const AdjustedPoint& point,
                                               const ControlPoint* control)
{
    if (!control || !control->HasKnownPlace() || !point.hasPlane)
        return std::nullopt;
    ComparisonRow row;
    row.name = point.name;
    row.left = point.plane;
    row.right = control->target;
    row.difference = row.left - row.right;
    row.hasRightHeight = control->HasKnownHeight();
    row.heightComparable = point.hasHeight && row.hasRightHeight;
    if (!row.heightComparable)
        row.left[2] = row.difference[2] = 0;
    row.rightIsControl = true;
    row.controlHorizontal = point.horizontalHeld;
    row.controlVertical = point.verticalHeld;
    return row;
}

ComparisonRow CompareInSpace(const Project& project, const AdjustedPoint& point,
                             const Triple& right)
{
    ComparisonRow row;
    row.name = point.name;
    row.left = point.xyz;
    row.right = right;
    row.difference = row.left - row.right;
    row.localValid = IsPlausibleGeocentric(right);
    if (row.localValid)
        row.local = LocalDifference(row.left, right, project.sourceEllipsoid);
    return row;
}

std::optional<ComparisonRow> CompareWithControl(const Project& project, const AdjustedPoint& point,
                                                const ControlPoint* control)
{
    if (!control || !control->HasKnownPosition() || !IsPlausibleGeocentric(control->coordinate))
        return std::nullopt;
    ComparisonRow row = CompareInSpace(project, point, control->coordinate);
    row.rightIsControl = true;
    row.controlHorizontal = IsConstraint(*control) && control->horizontal;
    row.controlVertical = IsConstraint(*control) && control->vertical;
    return row;
}

void Accumulate(double value, const std::string& name, std::uint64_t& count, double& mean,
                double& largest, std::string& largestAt)
{
    if (!std::isfinite(value))
        return;
    mean += (value - mean) / double(++count);
    if (count == 1 || value > largest) {
        largest = value;
        largestAt = name;
    }
}

void AddStatistics(ResultComparison& result)
{
    for (const ComparisonRow& row : result.rows) {
        if (!result.twoDimensional && !row.localValid)
            continue;
        const Triple& d = result.twoDimensional ? row.difference : row.local;
        Accumulate(std::hypot(d[0], d[1]), row.name, result.horizontalCount, result.horizontalMean,
                   result.horizontalMax, result.horizontalMaxPoint);
        if (row.heightComparable)
            Accumulate(std::abs(d[2]), row.name, result.verticalCount, result.verticalMean,
                       result.verticalMax, result.verticalMaxPoint);
    }
}

} // namespace

const std::vector<ComparisonDefinition>& ComparisonDefinitionTable()
{
    static const std::vector<ComparisonDefinition> table = {
        {"带权-自由", Source::Weighted, Source::Free},
        {"刚性-自由", Source::Rigid, Source::Free},
        {"七参-自由", Source::SevenParameter, Source::Free},
        {"带权-刚性", Source::Weighted, Source::Rigid},
        {"带权-七参", Source::Weighted, Source::SevenParameter},
        {"刚性-七参", Source::Rigid, Source::SevenParameter},
        {"带权-大地控制", Source::Weighted, Source::GeodeticControl},
        {"刚性-大地控制", Source::Rigid, Source::GeodeticControl},
        {"七参-大地控制", Source::SevenParameter, Source::GeodeticControl},
        {"二维成果-二维控制", Source::TwoDimensional, Source::TwoDimensionalControl},
    };
    return table;
}

ResultComparison CompareResults(const Project& project, const ComparisonDefinition& definition,
                                const std::vector<AdjustedPoint>& left,
                                const std::vector<AdjustedPoint>& right)
{
    ResultComparison result;
    result.name = definition.name;
    result.twoDimensional = definition.right == Source::TwoDimensionalControl;
    const NameIndex rightPoints(right, &AdjustedPoint::name);
    const std::vector<ControlPoint> holding = HoldingControls(project);
    const NameIndex controls(holding, &ControlPoint::id);
    for (const AdjustedPoint& point : left) {
        std::optional<ComparisonRow> row;
        if (result.twoDimensional)
            row = CompareWithTarget(point, controls.Find(point.name));
        else if (definition.right == Source::GeodeticControl)
            row = CompareWithControl(project, point, controls.Find(point.name));
        else if (const AdjustedPoint* other = rightPoints.Find(point.name))
            row = CompareInSpace(project, point, other->xyz);
        if (row)
            result.rows.push_back(std::move(*row));
    }
    AddStatistics(result);
    result.message = result.rows.empty() ? "没有可对比的同名点" : "差值为左项减右项";
    result.valid = true;
    return result;
}

} // namespace JqAlgorithm::Gnss
