#include "gnss/report/ResultSections.h"
#include "text/NumberText.h"

#include <unordered_map>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr char Conservative[] = "保守自动定权";

bool UsesUpperBound(const ControlScreeningEntry& entry)
{
    return entry.upperBoundHorizontal || entry.upperBoundVertical;
}

template <class Record>
auto IndexByName(const std::vector<Record>& records)
{
    std::unordered_map<std::string_view, const Record*> index;
    for (const Record& record : records)
        index.try_emplace(record.name, &record);
    return index;
}

std::string ScreeningSection(const ReportedResult& part)
{
    const AdjustmentResult& result = part.result;
    const auto entries = IndexByName(result.controlWeights);
    ReportTable table({"点号", "拟合 dE (mm)", "拟合 dN (mm)", "拟合 dU (mm)", "水平权系数",
                       "高程权系数", "筛查结果"});
    for (const ControlPoint& control : part.project.controls) {
        const auto found = entries.find(control.id);
        if (found == entries.end() || !found->second->automaticWeight)
            continue;
        const ControlScreeningEntry& entry = *found->second;
        const char* unflagged = UsesUpperBound(entry) ? Conservative : "未标记异常";
        table.Row({entry.name, MillimetreText(entry.residualEast, control.horizontal),
                   MillimetreText(entry.residualNorth, control.horizontal),
                   MillimetreText(entry.residualUp, control.vertical),
                   OptionalNumberText(entry.weightHorizontal, control.horizontal),
                   OptionalNumberText(entry.weightVertical, control.vertical),
                   entry.flagged ? "降权待核查" : unflagged});
    }
    return part.Heading("控制点自动定权与七参数筛查") + "<p>基础单分量 σH：" +
           MillimetreText(result.autoWeightSigmaH, result.autoWeightSigmaH > 0) + " mm；σV：" +
           MillimetreText(result.autoWeightSigmaV, result.autoWeightSigmaV > 0) + " mm；迭代 " +
           std::to_string(result.autoWeightIterations) + " 次。</p>" + table.Html();
}

const char* UseText(ControlPointUse use)
{
    switch (use) {
    case ControlPointUse::Weighted:
        return "带权";
    case ControlPointUse::Fixed:
        return "固定";
    case ControlPointUse::Check:
        return "仅检查";
    default:
        return "不参与";
    }
}

std::string ControlDifferenceSection(const ReportedResult& part)
{
    ReportTable table({"点号", "配置用途", "dE (m)", "dN (m)", "dU (m)"});
    for (const ControlResidual& residual : part.result.controlResiduals) {
        table.Row({residual.id, UseText(residual.use), NumberText(residual.east),
                   NumberText(residual.north), NumberText(residual.up)});
    }
    if (part.result.controlResiduals.empty())
        table.SpanRow("无控制或独立检查点坐标差。");
    return part.Heading("控制与检查点坐标差（成果减输入）") + table.Html();
}

std::string FreeDifferenceSection(const ReportedResult& part)
{
    const auto freePoints = IndexByName(part.freeResult.points);
    ReportTable table({"点号", "dX (m)", "dY (m)", "dZ (m)"});
    for (const AdjustedPoint& point : part.result.points) {
        const auto found = freePoints.find(point.name);
        if (found == freePoints.end())
            continue;
        const auto shift = [&](int axis) {
            return NumberText(point.xyz[axis] - found->second->xyz[axis]);
        };
        table.Row({point.name, shift(0), shift(1), shift(2)});
    }
    return part.Heading("约束后减自由网坐标差") + ReportNote("差值含基准平移，不是独立精度检验。") +
           table.Html();
}

std::string WeightSection(const ReportedResult& part)
{
    ReportTable table({"点号", "定权方式", "单分量 σH (mm)", "σV (mm)", "水平标准化残差",
                       "高程标准化残差", "定权依据"});
    for (const ControlScreeningEntry& entry : part.result.controlWeights) {
        const char* method = entry.automaticWeight ? "自动估权" : "手工设置";
        table.Row({entry.name, UsesUpperBound(entry) ? Conservative : method,
                   MillimetreText(entry.sigmaHorizontal), MillimetreText(entry.sigmaVertical),
                   OptionalNumberText(entry.maxStandardizedHorizontal, entry.automaticWeight),
                   OptionalNumberText(entry.maxStandardizedVertical, entry.automaticWeight),
                   entry.precisionSource});
    }
    return part.Heading("控制点定权结果") + table.Html();
}

std::string ScreeningParameterSection(const ReportedResult& part)
{
    const SevenParameters& seven = part.result.sevenParameters;
    const auto text = [](double value) { return JqShared::FormatFixedNumber(value, 3); };
    ReportTable table(
        {"Tx (m)", "Ty (m)", "Tz (m)", "Rx (角秒)", "Ry (角秒)", "Rz (角秒)", "尺度 (ppm)"});
    table.Row({text(seven.translationX), text(seven.translationY), text(seven.translationZ),
               text(seven.rotationX), text(seven.rotationY), text(seven.rotationZ),
               text(seven.scale)});
    return part.Heading("筛查七参数（位置向量模型）") + table.Html();
}

} // namespace

std::string ControlSections(const ReportedResult& part)
{
    const AdjustmentResult& result = part.result;
    std::string html;
    if (std::ranges::any_of(result.controlWeights, UsesUpperBound)) {
        html += ReportNote("保守自动定权：标记为上界的 σ 用于零边界情况下的带权计算，"
                           "不是控制点真实精度的点估计。上界依赖正态独立误差模型，"
                           "重尾或同源相关误差不保证覆盖；各分量方法见定权依据。");
    }
    if (result.autoWeighted)
        html += ScreeningSection(part);
    if (!part.IsPlanar())
        html += ControlDifferenceSection(part);
    if (!part.IsFree() && part.freeResult.revision == result.revision)
        html += FreeDifferenceSection(part);
    if (!result.controlWeights.empty())
        html += WeightSection(part);
    if (result.autoWeighted)
        html += ScreeningParameterSection(part);
    return html;
}

} // namespace JqIO::Gnss
