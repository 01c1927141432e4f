#include "app/SiblingProgram.h"
#include "hub/HubRibbon.h"
#include "theme/SuiteTheme.h"

namespace Jq {

using namespace RoVuzizUi;

void AddProgramsPage(HubWindow& hub, RibbonBuilder& ribbon)
{
    const auto starting = [&hub](const QString& name, const QString& path) {
        return [&hub, name, path] { StartSiblingProgram(&hub, {name, path}); };
    };
    const auto startPelorin = [&hub] {
        const QString theme = IsDarkTheme(&hub) ? "--theme=dark" : "--theme=light";
        StartSiblingProgram(&hub, {"坐标系统及转换工具", "Pelorin.exe", {theme}});
    };
    // clang-format off
    ribbon.add("坐标与转换", "坐标工具", {
        {"coordinate_transform", "坐标系统及转换", {}, startPelorin,
         "计算四参数、七参数，转换坐标，分析投影变形"},
        {"rinex_modify", "RINEX坐标修改", {}, starting("RINEX 坐标修改工具", "Quillet.exe"),
         "把控制点坐标写入 RINEX 观测文件头"},
    });
    ribbon.add("坐标与转换", "成果转换", {
        {"dom_convert", "DOM转换", {}, starting("DOM 转换工具", "../DeVoz/Drusket.exe"),
         "按 T47 参数转换正射影像和高程模型"},
        {"las_convert", "LAS转换", {}, starting("LAS 坐标转换工具", "../DeVoz/Lumivex.exe"),
         "按 T47 参数转换 LAS、LAZ 点云"},
        {"osgb_convert", "OSGB转换", {}, starting("OSGB 转换工具", "../DeVoz/Sarvelt.exe"),
         "按 T47 参数转换倾斜模型，或导出 DOM 和 DSM"},
    });
    // clang-format on
}

} // namespace Jq
