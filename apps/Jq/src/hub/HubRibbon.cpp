#include "hub/HubRibbon.h"

#include "app/AboutDialog.h"
#include "app/UpdateCheck.h"
#include "theme/RibbonTheme.h"

namespace Jq {
namespace {

using namespace RoVuzizUi;

void addHelpPage(HubWindow& hub, RibbonBuilder& ribbon)
{
    ribbon.add("帮助", "帮助",
               {
                   {"update", "检查更新", {}, [&hub] { checkForUpdates(&hub); }},
                   {"about_jq", "关于Jq", {}, [&hub] { showAboutDialog(&hub); }},
               });
}

} // namespace

void buildRibbon(HubWindow& hub)
{
    RibbonBuilder ribbon(&hub, ":/Jq/Resources/resources/ribbon/%1.svg");

    // 水准与三角高程
    addLevellingPage(hub, ribbon);

    // 道路测量
    addRoadPage(hub, ribbon);

    // 大疆无人机
    addDronePage(hub, ribbon);

    // 外业数据
    addExchangePage(hub, ribbon);

    // 坐标与转换
    addProgramsPage(hub, ribbon);

    auto* viewPage = ribbon.page("视图");
    addHelpPage(hub, ribbon);
    ApplyRibbonLightPalette(&hub);
    AddSuiteThemeGroup(&hub, viewPage);
}

} // namespace Jq
