// What the window lists and exports.
#include "gnss/GnssProjectController.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/baselines/TaskParticipation.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/ResultComparisons.h"

#include <set>

namespace JqWorkflow {

using namespace JqDomain::Gnss;
using JqAlgorithm::Gnss::ComparisonDefinitionTable;
using JqService::GnssAdjustmentService;

namespace {

/// Those that no baseline gives their position any more, although one could: see
/// FollowRecordPointBaselines.
std::set<std::string_view> OutdatedRecordPoints(const Project& project)
{
    std::set<std::string_view> given;
    std::set<std::string_view> outdated;
    for (const BaselineTask& task : project.tasks) {
        const bool hasFailed = !task.hasResult && task.state == "失败";
        if (task.recordIndex < 1)
            continue;
        if (HasCurrentResult(task) && task.result.enabled)
            given.insert(task.to);
        else if (!task.current && task.processingEnabled && !hasFailed)
            outdated.insert(task.to);
    }
    std::erase_if(outdated, [&](std::string_view point) { return given.contains(point); });
    return outdated;
}

/// A typed position or a PPK solution beats an adjusted coordinate that is out of date.
std::vector<CoordinateRow> ListCoordinates(const Project& project, const AdjustmentResult* result,
                                           bool current)
{
    std::set<std::string_view> typed;
    for (const ApproximateStation& station : project.approximateStations) {
        if (station.source == TypedStationSource)
            typed.insert(station.id);
    }
    const auto outdatedPoints = OutdatedRecordPoints(project);
    auto rows = JqAlgorithm::Gnss::CoordinateRows(project, result);
    const auto unadjusted = result ? JqAlgorithm::Gnss::CoordinateRows(project, nullptr) : rows;
    for (std::size_t i = 0; i < rows.size(); ++i) { // both list the project's points, by name
        CoordinateRow& row = rows[i];
        if (row.adjusted && current)
            continue;
        if (JqAlgorithm::Gnss::IsPpkStationSource(unadjusted[i].source)) {
            row = unadjusted[i];
            if (outdatedPoints.contains(row.name))
                row.source += "（待重算）";
        } else if (typed.contains(row.name)) {
            row = unadjusted[i];
            row.source = "用户定义";
        } else if (row.adjusted) {
            row.source += "（待重算）";
        }
    }
    return rows;
}

/// A plane result that holds no height leaves all but north and east to the spatial one.
void AddSpatialCoordinates(std::vector<CoordinateRow>& rows,
                           const std::vector<CoordinateRow>& spatial)
{
    for (std::size_t i = 0; i < rows.size(); ++i) { // both list the project's points, by name
        CoordinateRow& row = rows[i];
        if (!row.adjusted || row.height || !spatial[i].adjusted || !spatial[i].height)
            continue;
        const CoordinateRow planar = std::exchange(row, spatial[i]);
        row.plane = planar.plane;
        row.source = "平面：" + planar.source + "；高程：" + row.source;
    }
}

/// The adjustment that the source is, or is derived from; none for the project's control points.
std::optional<AdjustmentMode> AdjustmentBehind(ComparisonSource source)
{
    switch (source) {
    case ComparisonSource::Free:
    case ComparisonSource::SevenParameter:
        return AdjustmentMode::Free;
    case ComparisonSource::Weighted:
        return AdjustmentMode::Weighted;
    case ComparisonSource::Rigid:
        return AdjustmentMode::Rigid;
    case ComparisonSource::TwoDimensional:
        return AdjustmentMode::TwoDimensional;
    default:
        return {};
    }
}

std::string MissingSourcesText(const std::vector<ComparisonSource>& sources)
{
    // By ComparisonSource; control points are never missing.
    static constexpr std::array names = {"自由网", "带权约束", "刚性约束", "七参", "", "二维约束"};
    std::string list;
    for (const ComparisonSource source : sources)
        list.append(list.empty() ? "" : "、").append(names.at(std::size_t(source)));
    return "缺少当前有效成果：" + list;
}

} // namespace

const QualityCheckSet& GnssProjectController::QualityChecks(AdjustmentMode mode) const
{
    if (!HasCurrentResult(mode))
        return m_processingQuality->checks;
    auto& checks = m_answers.qualityChecks[std::size_t(mode)];
    if (!checks)
        checks = std::make_shared<const QualityCheckSet>(JqAlgorithm::Gnss::ProjectQualityChecks(
            m_project, *m_processingQuality, &Result(mode)));
    return *checks;
}

const std::vector<CoordinateRow>& GnssProjectController::StationCoordinateRows() const
{
    if (!m_answers.coordinateRows) {
        const auto isCurrent = [this](const AdjustmentResult* result) {
            return result && HasCurrentResult(result->mode);
        };
        const auto list = [&](const AdjustmentResult* result) {
            return ListCoordinates(m_project, result, isCurrent(result));
        };
        const AdjustmentResult* last = LastAccepted();
        const AdjustmentResult* spatial = LastAccepted(Wanted::Spatial);
        std::vector<CoordinateRow> rows = list(last);
        if (spatial && last->mode == AdjustmentMode::TwoDimensional &&
            isCurrent(spatial) >= isCurrent(last))
            AddSpatialCoordinates(rows, list(spatial));
        m_answers.coordinateRows =
            std::make_shared<const std::vector<CoordinateRow>>(std::move(rows));
    }
    return *m_answers.coordinateRows;
}

std::vector<BaselineGeometryRow> GnssProjectController::NetworkStations() const
{
    return JqAlgorithm::Gnss::BaselineGeometry(m_project);
}

std::vector<ComparisonSource>
GnssProjectController::MissingComparisonSources(std::size_t definition) const
{
    const ComparisonDefinition& sides = ComparisonDefinitionTable().at(definition);
    std::vector<ComparisonSource> missing;
    const auto note = [&](ComparisonSource source) {
        if (!std::ranges::count(missing, source))
            missing.push_back(source);
    };
    for (const ComparisonSource source : {sides.left, sides.right}) {
        const bool derived = source == ComparisonSource::SevenParameter;
        if (const auto mode = AdjustmentBehind(source); mode && !HasCurrentResult(*mode))
            note(derived ? ComparisonSource::Free : source);
        if (derived && !HasCurrentSevenParameters())
            note(source);
    }
    return missing;
}

ResultComparison GnssProjectController::ComparisonRows(std::size_t definition) const
{
    const ComparisonDefinition& sides = ComparisonDefinitionTable().at(definition);
    if (const auto missing = MissingComparisonSources(definition); !missing.empty()) {
        ResultComparison refused;
        refused.name = sides.name;
        refused.twoDimensional = sides.right == ComparisonSource::TwoDimensionalControl;
        refused.message = MissingSourcesText(missing);
        return refused;
    }
    const std::vector<AdjustedPoint> none;
    const auto pointsOf = [&](ComparisonSource source) -> const std::vector<AdjustedPoint>& {
        if (source == ComparisonSource::SevenParameter)
            return m_results.sevenParameters.transformedPoints;
        const auto mode = AdjustmentBehind(source);
        return mode ? Result(*mode).points : none;
    };
    return JqAlgorithm::Gnss::CompareResults(m_project, sides, pointsOf(sides.left),
                                             pointsOf(sides.right));
}

std::vector<const AdjustmentResult*> GnssProjectController::ReportedResults() const
{
    const auto ifCurrent = [this](AdjustmentMode mode) {
        return HasCurrentResult(mode) ? &Result(mode) : nullptr;
    };
    std::vector results{ifCurrent(AdjustmentMode::Free), CurrentConstrainedResult(),
                        ifCurrent(AdjustmentMode::TwoDimensional)};
    std::erase(results, nullptr);
    return results;
}

bool GnssProjectController::HasExportableCoordinates(CoordinateExportKind kind) const
{
    auto& answer = m_answers.exportable.at(std::size_t(kind));
    if (!answer)
        answer = JqIO::Gnss::HasExportableCoordinates(m_project, StationCoordinateRows(),
                                                      kind == CoordinateExportKind::PpkPoints);
    return *answer;
}

std::string GnssProjectController::ExportCoordinates(const std::string& path,
                                                     CoordinateExportKind kind) const
{
    return GnssAdjustmentService::ExportCoordinateCsv(path, m_project, StationCoordinateRows(),
                                                      kind == CoordinateExportKind::PpkPoints);
}

std::string GnssProjectController::ExportComparison(const std::string& path,
                                                    std::size_t definition) const
{
    return JqIO::Gnss::ExportComparisonCsv(path, ComparisonRows(definition));
}

std::string
GnssProjectController::ExportParameterConversion(const std::string& path,
                                                 const FreeNetworkConversionResult& result) const
{
    if (result.revision != m_revision || !HasCurrentResult(AdjustmentMode::Free))
        return "参数转换成果已过期，请重新计算";
    return JqIO::Gnss::ExportParameterConversion(path, result);
}

std::string GnssProjectController::ExportOnePointOneDirection(const std::string& folder) const
{
    const ProjectionPlaneResult* planes = CurrentPlaneResult();
    if (!planes || !planes->onePointOneDirection)
        return "一点一方向成果不存在或已过期，请重新计算";
    return JqIO::Gnss::ExportOnePointOneDirection(folder, m_project, *planes);
}

} // namespace JqWorkflow
