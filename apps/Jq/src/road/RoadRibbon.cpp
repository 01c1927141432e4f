#include "hub/HubRibbon.h"
#include "road/HdmSimplifyDialog.h"
#include "road/JdToRtkDialog.h"
#include "road/RoadKmlDialog.h"
#include "road/StationCalcDialog.h"
#include "road/StationMatchDialog.h"
#include "road/StationOffsetDialog.h"

namespace Jq {

void AddRoadPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon)
{
    using Match = StationMatchDialog;
    using Simplify = HdmSimplifyDialog;
    // clang-format off
    ribbon.add("道路测量", "逐桩坐标", {
        {"station_calc", "逐桩坐标计算", {},
         [&hub] { hub.runModalTool(StationCalcDialog(&hub), {"逐桩坐标计算"}); },
         "由纬地项目计算各桩号的坐标、设计高和方位角"},
        {"jd_to_rtk", "中海达线元法", {},
         [&hub] { hub.runModalTool(JdToRtkDialog(&hub), {"中海达线元法"}); },
         "由交点文件生成中海达手簿的线元文件"},
        {"road_kml", "生成KML", {},
         [&hub] { hub.runModalTool(RoadKmlDialog(&hub), {"路线生成KML"}); },
         "通过 T47 参数把中线和桩号转换为 KML"},
    });
    ribbon.add("道路测量", "断面处理", {
        {"hdm_simplify", "数模HDM抽稀", {},
         [&hub] { hub.runModalTool(Simplify(Simplify::CrossSections, &hub), {"数模HDM抽稀"}); },
         "去掉横断面中多余的地面点"},
        {"dmx_simplify", "数模DMX抽稀", {},
         [&hub] { hub.runModalTool(Simplify(Simplify::GroundLine, &hub), {"数模DMX抽稀"}); },
         "去掉纵断面地面线中多余的点，保留整桩"},
        {"station_offset", "桩号加值", {},
         [&hub] { hub.runModalTool(StationOffsetDialog(&hub), {"桩号加值"}); },
         "给横断面文件的所有桩号加上一个值"},
        {"station_match", "纵横桩号配对", {},
         [&hub] { hub.runModalTool(Match(Match::Pairing, &hub), {"纵横桩号配对"}); },
         "让横断面依次采用地面线的桩号"},
        {"ground_line_thinning", "根据地面线抽稀", {},
         [&hub] { hub.runModalTool(Match(Match::ThinByGroundLine, &hub), {"根据地面线抽稀"}); },
         "只保留地面线中出现的桩号的横断面"},
    });
    // clang-format on
}

} // namespace Jq
