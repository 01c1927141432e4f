#include "results/ControlResidualRows.h"

#include "tables/ControlPointTexts.h"
#include "tables/GnssTexts.h"
#include "tables/HeightModels.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr int ResidualDecimals = 4;

/// A table of names and values. A value without a note has itself as its tool tip.
struct Parameters {
    void add(const QString& label, const QString& value, const std::string& note = {})
    {
        rows.push_back(
            {{label, TableCell(value, CellLook::Plain, note.empty() ? value : ToQString(note))}});
    }
    void add(const QString& label, double value, int decimals)
    {
        add(label, FormatNumberText(value, decimals));
    }

    std::vector<TableRow> rows;
};

const ParameterConversionResult* CurrentPlanarScreening(const GnssStateController& state)
{
    const auto& result = state.controller().PlanarScreeningResult();
    return result.revision == state.controller().Revision() && !state.hasPendingConstraints()
               ? &result
               : nullptr;
}

QString WaitingText(const GnssStateController& state)
{
    return state.project().controls.empty() ? "无控制点" : "待计算或正在更新";
}

QString HeightModelName(int model)
{
    return model >= 0 && model < std::ssize(HeightModels) ? HeightModels[model].name : "未知模型";
}

QString PlanarStatus(const ControlPoint& control, bool hasPlane, bool hasHeight)
{
    if (!control.FitsPlane() && !control.FitsHeight())
        return "由程序算出，不参与拟合";
    if (hasPlane == control.FitsPlane() && hasHeight == control.FitsHeight())
        return "有效";
    return hasPlane || hasHeight ? "部分有效" : "无法计算";
}

void AddPlanarFit(Parameters& table, const ParameterConversionResult& result)
{
    const auto count = [&](bool CommonPointResidual::*flag) {
        return QString::number(std::ranges::count(result.residuals, true, flag));
    };
    table.add("平面拟合状态", result.planeFitted ? "有效" : "不可用", result.planeText);
    table.add("高程拟合状态", result.heightFitted ? "有效" : "不可用", result.heightText);
    table.add("平面有效点数", count(&CommonPointResidual::hasPlane));
    table.add("高程有效点数", count(&CommonPointResidual::hasHeight));
    const auto& fit = result.settings.forward;
    if (result.planeFitted) {
        table.add("平移 ΔX (m)", fit.CX, 6);
        table.add("平移 ΔY (m)", fit.CY, 6);
        table.add("旋转 (rad)", fit.Ra, 12);
        table.add("尺度", fit.Km, 9);
    }
    if (result.heightFitted)
        for (char letter = 'a'; const double value : {fit.a, fit.b, fit.c, fit.d, fit.e, fit.f})
            table.add(QString("高程系数 ") + letter++, FormatCoefficient(value));
    if (!result.message.empty())
        table.add("检查说明", "悬停查看详情", result.message);
}

} // namespace

std::vector<TableRow> MakeSpatialResidualRows(const GnssStateController& state)
{
    const QString message = ScreeningMessage(state);
    std::vector<TableRow> rows;
    for (const ControlPoint& control : state.project().controls) {
        if (!ConstrainsAnyComponent(control))
            continue;
        const ControlScreeningEntry* found = FindControlScreening(state, control);
        const ControlScreeningEntry entry = found ? *found : ControlScreeningEntry();
        const TableCell status(ControlScreeningStatusText(state, control),
                               entry.automaticWeight && entry.flagged ? CellLook::Alert
                                                                      : CellLook::Plain,
                               message.isEmpty() ? "正在计算残差" : message);
        rows.push_back(
            {{ToQString(control.id),
              NumberOrDash(found && control.horizontal, entry.residualEast, ResidualDecimals),
              NumberOrDash(found && control.horizontal, entry.residualNorth, ResidualDecimals),
              NumberOrDash(found && control.vertical, entry.residualUp, ResidualDecimals),
              status}});
    }
    return rows;
}

std::vector<TableRow> MakeSpatialParameterRows(const GnssStateController& state)
{
    Parameters table;
    table.add("坐标来源", "三维无约束（自由网）");
    table.add("拟合模型", "地心七参数（筛查用）");
    const ControlScreeningResult* screening = CurrentScreening(state);
    const bool hasControls = !state.project().controls.empty();
    if (!screening || !hasControls) {
        const QString message = ScreeningMessage(state);
        const bool failed =
            hasControls && !message.isEmpty() && !state.controller().HasCurrentScreening();
        table.add("拟合状态", failed ? "不可用" : WaitingText(state), ToUtf8StdString(message));
        return table.rows;
    }

    table.add("拟合状态", "有效", screening->message);
    table.add("参与拟合点数",
              QString::number(std::ranges::count(screening->entries, true,
                                                 &ControlScreeningEntry::automaticWeight)));
    const SevenParameters& fit = screening->sevenParameters;
    table.add("地心平移 ΔX (m)", fit.translationX, 6);
    table.add("地心平移 ΔY (m)", fit.translationY, 6);
    table.add("地心平移 ΔZ (m)", fit.translationZ, 6);
    table.add("旋转 Rx (角秒)", fit.rotationX, 6);
    table.add("旋转 Ry (角秒)", fit.rotationY, 6);
    table.add("旋转 Rz (角秒)", fit.rotationZ, 6);
    table.add("尺度改正 (ppm)", fit.scale, 6);
    table.add("自动估权", screening->automaticWeightingAvailable ? "可用" : "不可用",
              screening->unavailableReason);
    return table.rows;
}

std::vector<TableRow> MakePlanarResidualRows(const GnssStateController& state)
{
    const ParameterConversionResult* result = CurrentPlanarScreening(state);
    std::map<std::string_view, CommonPointResidual> residuals;
    if (result)
        for (const CommonPointResidual& residual : result->residuals)
            residuals.emplace(residual.id, residual);

    std::vector<TableRow> rows;
    for (const ControlPoint& control : state.project().controls) {
        if (!control.hasTarget || !(control.targetHorizontal || control.targetVertical))
            continue;
        const CommonPointResidual& residual = residuals[control.id];
        const bool hasPlane = control.targetHorizontal && residual.hasPlane;
        const bool hasHeight = control.targetVertical && residual.hasHeight;
        const QString status = result ? PlanarStatus(control, hasPlane, hasHeight)
                               : state.hasPendingConstraints() ? "正在更新选择…"
                                                               : "正在计算…";
        rows.push_back(
            {{ToQString(control.id), NumberOrDash(hasPlane, residual.dx, ResidualDecimals),
              NumberOrDash(hasPlane, residual.dy, ResidualDecimals),
              NumberOrDash(hasHeight, residual.dh, ResidualDecimals),
              TableCell(status, CellLook::Plain, result ? ToQString(result->message) : status)}});
    }
    return rows;
}

std::vector<TableRow> MakePlanarParameterRows(const GnssStateController& state)
{
    const ParameterConversionResult* result = CurrentPlanarScreening(state);
    // A screening that failed early has no settings of its own.
    const auto& system = result && result->valid ? result->settings : state.project().projection;
    Parameters table;
    table.add("坐标来源", "三维无约束（自由网）");
    table.add("拟合模型", "平面四参数＋高程拟合");
    table.add("中央子午线", FormatDms(system.centralMeridian, 3));
    table.add("高程模型", HeightModelName(system.forward.Type));
    if (result) {
        AddPlanarFit(table, *result);
    } else {
        table.add("平面拟合状态", WaitingText(state));
        table.add("高程拟合状态", WaitingText(state));
    }
    return table.rows;
}

} // namespace DuVazuVa
