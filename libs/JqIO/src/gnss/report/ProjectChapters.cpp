#include "gnss/report/ProjectChapters.h"

#include "gnss/HoldingControls.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/report/ReportPicture.h"
#include "gnss/report/ReportTable.h"
#include "gnss/report/ReportText.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

#include <algorithm>
#include <unordered_set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqShared::FormatDms;
using JqShared::FormatFixedNumber;

namespace {

using Controls = std::vector<const ControlPoint*>;

std::string PictureBlock(const Project& project, const AdjustmentResult& result)
{
    const std::string mode = result.mode == AdjustmentMode::Free ? "自由网（最小约束）"
                                                                 : AdjustmentModeText(result.mode);
    return ReportHeading(3, "控制网示意图") + NetworkPicture(project, result) +
           ReportNote(mode + "成果；" +
                      (result.positioned ? "当地东、北方向示意" : "相对 X、Y 方向示意") +
                      "。超过 80 点时仅标注前 80 个点号。");
}

std::string ProjectionParagraphs(const Project& project)
{
    const auto& plane = project.projection;
    return "<p>目标坐标轴和投影参数：中央子午线：" + FormatDms(plane.centralMeridian, 3) +
           "；投影面高：" + NumberText(plane.projectionHeight) + " m；假东：" +
           NumberText(plane.falseEasting) + " m；假北：" + NumberText(plane.falseNorthing) +
           " m。</p><p>源椭球：" + EscapedHtml(project.sourceEllipsoid.name) + "；目标椭球：" +
           EscapedHtml(plane.ellipsoid.name) +
           "（a=" + FormatFixedNumber(plane.ellipsoid.semiMajorAxis, 6) +
           " m，1/f=" + FormatFixedNumber(plane.ellipsoid.inverseFlattening, 12) +
           "）；平均纬度：" +
           (plane.averageLatitude != 0 ? FormatDms(plane.averageLatitude, 2) : "未设置") +
           "；比例尺因子：" + FormatFixedNumber(plane.scaleFactor, 9) + "；" +
           (plane.zoneWidth == 6 ? "高斯六度带" : "高斯三度带") + "；带号：" +
           (plane.includeZone ? "加入" : "不加入") + "；X 正向：" +
           (plane.northPositive ? "北" : "南") + "；Y 正向：" + (plane.eastPositive ? "东" : "西") +
           "。</p>";
}

/// Those at which an enabled baseline starts or ends.
Controls ObservedControls(const Project& project, const std::vector<ControlPoint>& all)
{
    std::unordered_set<std::string_view> observed;
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project))
        if (baseline->enabled)
            observed.insert({baseline->from, baseline->to});
    Controls controls;
    for (const ControlPoint& control : all)
        if (observed.contains(control.id))
            controls.push_back(&control);
    return controls;
}

const char* HeldComponentsText(bool horizontal, bool vertical)
{
    if (horizontal && vertical)
        return "平面与高程";
    return horizontal ? "平面" : "高程";
}

std::string SpatialControlTable(Controls controls)
{
    std::erase_if(controls, [](const ControlPoint* control) {
        return !JqAlgorithm::Gnss::IsConstraint(*control) ||
               !(control->horizontal || control->vertical);
    });
    if (controls.empty())
        return "<p>无三维约束平差控制点。</p>";

    if (std::ranges::all_of(controls, &ControlPoint::hasGeodeticInput)) {
        ReportTable table({"点号", "纬度 B (°′″)", "经度 L (°′″)", "大地高 h (m)", "约束分量"});
        for (const ControlPoint* control : controls) {
            const auto& [b, l, h] = control->geodeticInput;
            table.Row({control->id, FormatDms(b, 2), FormatDms(l, 3), NumberText(h),
                       HeldComponentsText(control->horizontal, control->vertical)});
        }
        return table.Html();
    }
    ReportTable table({"点号", "地心 X (m)", "地心 Y (m)", "地心 Z (m)", "约束分量"});
    for (const ControlPoint* control : controls) {
        const auto& [x, y, z] = control->coordinate;
        table.Row({control->id, NumberText(x), NumberText(y), NumberText(z),
                   HeldComponentsText(control->horizontal, control->vertical)});
    }
    return table.Html();
}

std::string PlanarControlTable(Controls controls)
{
    std::erase_if(controls, [](const ControlPoint* control) {
        return !control->hasTarget || !(control->targetHorizontal || control->targetVertical);
    });
    if (controls.empty())
        return "<p>无二维约束平差控制点。</p>";

    ReportTable table({"点号", "北坐标 X (m)", "东坐标 Y (m)", "正常高 H (m)", "约束分量"});
    for (const ControlPoint* control : controls) {
        const auto& [north, east, height] = control->target;
        table.Row({control->id, NumberText(north), NumberText(east),
                   control->hasTargetHeight ? NumberText(height) : NoValue,
                   HeldComponentsText(control->targetHorizontal, control->targetVertical)});
    }
    return table.Html();
}

} // namespace

std::string ReportedProjectName(const Project& project)
{
    return project.name.empty() ? "未命名控制网" : project.name;
}

std::string OverviewSection(const Project& project, const AdjustmentResult* result)
{
    const auto baselines = JqAlgorithm::Gnss::NetworkBaselines(project);
    ReportTable table({"工程名称", "基线记录", "启用基线", "原始站点", "控制点"});
    table.Row({ReportedProjectName(project), std::to_string(baselines.size()),
               std::to_string(std::ranges::count(baselines, true, &Baseline::enabled)),
               std::to_string(project.approximateStations.size()),
               std::to_string(project.controls.size())});
    return ReportSectionHeading("project", "工程概况、数据统计与网图") + table.Html() +
           (result ? PictureBlock(project, *result) : "");
}

std::string CoordinateSystemSection(const Project& project)
{
    const auto holding = JqAlgorithm::Gnss::HoldingControls(project);
    const Controls controls = ObservedControls(project, holding);
    return ReportSectionHeading("configuration", "坐标系统与已知控制点") +
           ReportHeading(3, "坐标系统") + ProjectionParagraphs(project) +
           ReportHeading(3, "三维约束平差控制点") + SpatialControlTable(controls) +
           ReportHeading(3, "二维约束平差控制点") + PlanarControlTable(controls);
}

} // namespace JqIO::Gnss
