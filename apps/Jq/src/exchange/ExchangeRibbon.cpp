#include "exchange/BatchAngleFormatDialog.h"
#include "exchange/ControlPointExports.h"
#include "exchange/DataDownloadDialog.h"
#include "exchange/DmsConverterDialog.h"
#include "hub/HubRibbon.h"

namespace Jq {

void AddExchangePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon)
{
    using Format = JqDomain::HuacePointPairFormat;
    // clang-format off
    ribbon.add("外业数据", "仪器下载", {
        {"total_station_download", "下载全站仪数据", {},
         [&hub] { hub.runModalTool(DataDownloadDialog(DataDownloadDialog::TotalStation, &hub)); },
         "通过串口接收全站仪的原始数据"},
        {"digital_level_download", "下载电子水准仪数据", {},
         [&hub] { hub.runModalTool(DataDownloadDialog(DataDownloadDialog::DigitalLevel, &hub)); },
         "通过串口接收电子水准仪的原始数据"},
    });
    ribbon.add("外业数据", "控制点导出", {
        {"control_point_kml", "转KML", {}, [&hub] { ExportControlPointKml(hub); },
         "把点名、纬度、经度、高程表格转换为 KML"},
        {"control_point_stakeout_export", "标准2000和施工展点", {},
         [&hub] { ExportStakeoutPairs(hub); },
         "每个控制点按施工坐标和标准2000坐标各展一点"},
        {"huace_cgo_point_pair", "参数点对（华测CGO）", {},
         [&hub] { ExportHuacePairs(hub, Format::CgoXml); },
         "把控制点成果导出为华测 CGO 的参数点对"},
        {"huace_rtk_control_point_pair", "控制点对（华测RTK）", {},
         [&hub] { ExportHuacePairs(hub, Format::RtkLoc); },
         "把控制点成果导出为华测手簿的控制点对"},
    });
    ribbon.add("外业数据", "角度转换", {
        {"batch_angle_format", "批量经纬度格式转换", {},
         [&hub] { hub.runModalTool(BatchAngleFormatDialog(&hub)); },
         "把整张点表的经纬度转换为同一种写法"},
        {"dms_converter", "度分秒转换", {}, [&hub] { hub.runModalTool(DmsConverterDialog(&hub)); },
         "在四种角度写法之间转换一个点的经纬度"},
    });
    // clang-format on
}

} // namespace Jq
