#include "results/BaselineRows.h"

#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "jobs/ParallelFor.h"
#include "tables/GnssTexts.h"

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using JqAlgorithm::Gnss::NameIndex;

namespace {

constexpr int ShortReasonLength = 24;

TableRow MakeRow(const std::string& id, bool enabled, const std::string& from,
                 const std::string& to)
{
    TableRow row{std::vector<TableCell>(BaselineColumn::Count)};
    row.cells[BaselineColumn::Id] = ToQString(id);
    row.cells[BaselineColumn::Enabled] = enabled ? QStringLiteral("是") : QStringLiteral("否");
    row.cells[BaselineColumn::From] = ToQString(from);
    row.cells[BaselineColumn::To] = ToQString(to);
    return row;
}

void PutDuration(TableRow& row, double seconds)
{
    TableCell& cell = row.cells[BaselineColumn::Duration];
    cell = FormatDuration(seconds);
    if (std::isfinite(seconds))
        cell.sortValue = seconds;
}

void PutPeriod(TableRow& row, const Baseline& baseline)
{
    const auto put = [&](int column, const std::string& stored) {
        const QString text = ToQString(stored);
        const QDateTime time = ParseUtcDateTime(text);
        row.cells[column] = time.isValid() ? FormatUtcDateTime(time) : text;
        return time;
    };
    const QDateTime start = put(BaselineColumn::Start, baseline.observationStart);
    const QDateTime end = put(BaselineColumn::End, baseline.observationEnd);
    if (start.isValid() && end.isValid())
        PutDuration(row, double(start.msecsTo(end)) / 1000);
}

void PutSolution(TableRow& row, const Baseline& baseline)
{
    auto& cells = row.cells;
    cells[BaselineColumn::Solution] = SolutionStatusText(baseline);
    cells[BaselineColumn::Ratio] = NumberOrBlank(baseline.hasRatio, baseline.ratio);
    cells[BaselineColumn::Rms] = NumberOrBlank(baseline.hasRms, baseline.rms);
    for (int axis = 0; const int diagonal : {0, 3, 5}) {
        cells[BaselineColumn::Delta + axis].text = FormatNumberText(baseline.delta[axis]);
        cells[BaselineColumn::Sigma + axis].text =
            FormatNumberText(std::sqrt(std::max(baseline.covariance[diagonal], 0.0)) * 1000);
        ++axis;
    }
    const auto [dx, dy, dz] = baseline.delta;
    cells[BaselineColumn::Length] = FormatNumberText(std::hypot(dx, dy, dz));
}

void PutResidual(TableRow& row, const BaselineResidual& residual)
{
    for (int axis = 0; axis < 3; ++axis)
        row.cells[BaselineColumn::Residual + axis] = {
            FormatNumberText(residual.checkValues[axis] * 1000),
            residual.componentExceeded[axis] ? CellLook::Alert : CellLook::Plain};
    row.cells[BaselineColumn::Limit] = FormatNumberText(residual.checkLimit * 1000);
}

TableCell QualityCell(const BaselineQualityAssessment& quality)
{
    const CellLook look = quality.failed      ? CellLook::Bad
                          : quality.qualified ? CellLook::Good
                                              : CellLook::Quiet;
    return {ToQString(quality.status), look, ToQString(quality.message)};
}

TableCell FailureCell(const QString& message, bool hadResult)
{
    QString reason = message.simplified();
    if (message.contains("HCN 量高尚未确认"))
        reason = "量高未确认";
    else if (reason.isEmpty())
        reason = "未返回原因";
    else if (reason.size() > ShortReasonLength)
        reason = reason.left(ShortReasonLength) + "…";
    return {(hadResult ? "重算失败：" : "处理失败：") + reason, CellLook::Bad, message};
}

TableCell StatusCell(const GnssStateController& state, const BaselineTask& task,
                     const GnssLiveTask* live)
{
    const BaselineProcessingResult* run = live && live->result ? &*live->result : nullptr;
    const QString message = ToQString(run ? run->message : task.message);
    const bool failed = run ? !run->success && !run->canceled : task.state == "失败";

    TableCell cell("未解算", CellLook::Quiet, "尚无解算结果");
    if (failed)
        cell = FailureCell(message, task.hasResult);
    else if (run && run->success)
        cell = QualityCell(live->quality);
    else if (task.hasResult)
        cell = QualityCell(state.controller().BaselineQuality(task));

    if (live && (!run || run->canceled)) {
        cell.text = live->state;
        if (live->percent && live->state == u"处理中")
            cell.text += QString(" %1%").arg(*live->percent);
        cell.look = CellLook::Quiet;
    }
    cell.toolTip += "\n处理记录：" + (live ? live->state : ToQString(task.state)) + '\n' + message;
    for (const std::string& issue : task.qualityIssues)
        cell.toolTip += '\n' + ToQString(issue);
    return cell;
}

bool IsKinematic(const ObservationFile* file)
{
    return file && file->mode == ObservationMode::Kinematic;
}

TableRow MakeTaskRow(const BaselineTask& task, const ObservationFile* rover)
{
    TableRow row = MakeRow(task.id, task.result.enabled, task.from, task.to);
    row.cells[BaselineColumn::Mode] = task.recordIndex > 0 ? "动态" : "静态";
    if (IsKinematic(rover))
        for (int column = BaselineColumn::Delta; column < BaselineColumn::Length; ++column)
            row.cells[column].toolTip =
                "动态轨迹末历元值；完整逐历元结果见解算输出目录 solution.pos";
    return row;
}

// On all threads, as a network of 30,000 baselines has half a million texts.
std::vector<TableRow> MakeNetworkRows(const GnssStateController& state)
{
    const auto baselines = JqAlgorithm::Gnss::NetworkBaselines(state.project());
    const std::size_t imported = state.project().importedBaselines.size();
    const AdjustmentResult* result = state.currentResult(ResultView::Baselines);
    const std::vector<BaselineResidual> none;
    const NameIndex residuals(result ? result->baselines : none, &BaselineResidual::id);
    const auto geometry = state.controller().NetworkStations();
    const NameIndex sides(geometry, &BaselineGeometryRow::id);

    const auto makeRow = [&](std::size_t i) {
        const Baseline& baseline = *baselines[i];
        TableRow row = MakeRow(baseline.id, baseline.enabled, baseline.from, baseline.to);
        row.cells[BaselineColumn::Mode] = ObservationModeText(ToQString(baseline.observationMode));
        if (i < imported) { // else the task has the say
            PutSolution(row, baseline);
            PutPeriod(row, baseline);
            row.cells[BaselineColumn::Status] =
                QualityCell(state.controller().BaselineQuality(baseline));
        }
        if (const auto* side = sides.Find(baseline.id); side && side->valid) {
            row.cells[BaselineColumn::Distance] = FormatNumberText(side->horizontalDistance);
            row.cells[BaselineColumn::Height] = FormatNumberText(side->heightDifference);
        }
        if (const auto* residual = residuals.Find(baseline.id); residual && residual->checked)
            PutResidual(row, *residual);
        return row;
    };
    std::vector<TableRow> rows(baselines.size());
    JqShared::ParallelForBlocks(rows.size(), [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i)
            rows[i] = makeRow(i);
    });
    return rows;
}

} // namespace

std::vector<TableRow> MakeBaselineRows(const GnssStateController& state)
{
    const Project& project = state.project();
    std::vector<TableRow> rows = MakeNetworkRows(state);
    const NameIndex files(project.files, &ObservationFile::id);
    std::size_t solved = project.importedBaselines.size(); // the row of the next such task
    for (const BaselineTask& task : project.tasks) {
        const ObservationFile* rover = files.Find(task.toFile);
        TableRow& row =
            IsInNetwork(task) ? rows[solved++] : rows.emplace_back(MakeTaskRow(task, rover));
        MergeTask(row, state, task, rover);
    }
    return rows;
}

void MergeTask(TableRow& row, const GnssStateController& state, const BaselineTask& task,
               const ObservationFile* rover)
{
    auto& cells = row.cells;
    const auto found = state.liveTasks().constFind(cells[BaselineColumn::Id].text);
    const GnssLiveTask* live = found == state.liveTasks().constEnd() ? nullptr : &*found;

    if (live && live->result && live->result->success) {
        PutSolution(row, live->result->solution);
        for (const int column : std::initializer_list<int>{
                 BaselineColumn::Distance, BaselineColumn::Height, BaselineColumn::Residual,
                 BaselineColumn::Residual + 1, BaselineColumn::Residual + 2, BaselineColumn::Limit})
            cells[column] = {QString(), CellLook::Plain, "整批处理完成后更新"};
    } else if (task.hasResult) {
        PutSolution(row, task.result);
    }

    if (rover)
        cells[BaselineColumn::Mode] =
            JqAlgorithm::Gnss::IsKinematicTask(task, rover) ? "动态" : "静态";
    if (IsKinematic(rover))
        cells[BaselineColumn::To].toolTip = "在右侧属性中修改终点，同步到对应站点";
    cells[BaselineColumn::Enabled].toolTip = ToQString(task.adjustmentReason);
    cells[BaselineColumn::Start] = FormatUtcDateTime(ToQString(task.startUtc));
    cells[BaselineColumn::End] = FormatUtcDateTime(ToQString(task.endUtc));
    PutDuration(row, task.endGps - task.startGps);
    cells[BaselineColumn::Status] = StatusCell(state, task, live);
}

} // namespace DuVazuVa
