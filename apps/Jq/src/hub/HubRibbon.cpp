#include "hub/HubRibbon.h"

#include "app/AboutDialog.h"
#include "app/UpdateCheck.h"
#include "theme/RibbonTheme.h"

namespace Jq {
namespace {

using namespace RoVuzizUi;

void AddHelpPage(HubWindow& hub, RibbonBuilder& ribbon)
{
    ribbon.add("帮助", "帮助",
               {
                   {"update", "检查更新", {}, [&hub] { CheckForUpdates(&hub); }},
                   {"about_jq", "关于Jq", {}, [&hub] { ShowAboutDialog(&hub); }},
               });
}

} // namespace

void BuildRibbon(HubWindow& hub)
{
    RibbonBuilder ribbon(&hub, ":/Jq/Resources/resources/ribbon/%1.svg");

    // 水准与三角高程
    AddLevellingPage(hub, ribbon);

    // 道路测量
    AddRoadPage(hub, ribbon);

    // 大疆无人机
    AddDronePage(hub, ribbon);

    // 外业数据
    AddExchangePage(hub, ribbon);

    // 坐标与转换
    AddProgramsPage(hub, ribbon);

    auto* viewPage = ribbon.page("视图");
    AddHelpPage(hub, ribbon);
    ApplyRibbonLightPalette(&hub);
    AddSuiteThemeGroup(&hub, viewPage);
}

} // namespace Jq
