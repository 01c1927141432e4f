#include "files/SiblingPath.h"
#include "forms/Choosers.h"
#include "hub/HubRibbon.h"
#include "levelling/Dl502BookDialog.h"
#include "levelling/F3ToExcelDialog.h"
#include "levelling/ReverseLevelingDialog.h"
#include "levelling/TriangleHeightSingleDialog.h"
#include "levelling/TriangleHeightWorkflow.h"
#include "text/Utf8.h"

#include <QMessageBox>

namespace Jq {
namespace {

using namespace RoVuzizUi;

void ConvertGt3ToHvs(HubWindow& hub)
{
    const QString input = ChooseOpenFile(
        &hub, {"F3设站原始文件", "F3设站文件 (*.GT3);;所有文件 (*.*)", "F3ToHvs/LastInputDir"});
    if (input.isEmpty())
        return;
    const QString output =
        ChooseSaveFile(&hub, {"HVS原始文件", "HVS原始文件 (*.HVS)", "F3ToHvs/LastOutputDir",
                              JqIO::SiblingPath(input, ".HVS")});
    if (output.isEmpty())
        return;

    const auto result = JqWorkflow::TriangleHeightWorkflow::ConvertGt3ToHvs(
        {input.toStdString(), output.toStdString()});
    if (!result.success) {
        hub.logError(ToQString(result.message));
        QMessageBox::warning(&hub, "转换失败", ToQString(result.message));
        return;
    }
    hub.logInfo(ToQString(result.message));
    for (const std::string& warning : result.warnings)
        hub.logError(ToQString(warning));
    hub.logGeneratedFile(output);
}

} // namespace

void AddLevellingPage(HubWindow& hub, RibbonBuilder& ribbon)
{
    // clang-format off
    ribbon.add("水准与三角高程", "水准手簿", {
        {"dl502_round_trip_book", "DL502 往返手簿", {},
         [&hub] { hub.runModalTool(Dl502BbffDialog(&hub), {"DL502 往返手簿"}); },
         "由往返测逐站交替的 DL502 文件生成水准手簿"},
        {"dl502_one_way_book", "DL502 往测手簿", {},
         [&hub] { hub.runModalTool(Dl502OneWayBbffDialog(&hub), {"DL502 往测手簿", true}); },
         "由单程观测的 DL502 文件生成水准手簿"},
        {"reverse_leveling", "反推水准数据", {},
         [&hub] { hub.runModalTool(ReverseLevelingDialog(&hub), {"反推水准数据", true}); },
         "由测段高差生成 DL502 文件（模拟数据，非实测）"},
    });
    ribbon.add("水准与三角高程", "三角高程", {
        {"triangle_height_single", "三角高程单点计算", {},
         [&hub] { hub.runModalTool(TriangleHeightSingleDialog(&hub), {"三角高程单点计算"}); },
         "由天顶距和斜距计算平距与高差"},
        {"f3_to_excel", "F3直出Excel", {},
         [&hub] { hub.runModalTool(F3ToExcelDialog(F3ToExcelDialog::Gt3, &hub), {"F3直出Excel", true}); },
         "由全站仪 F3 文件生成三角高程手簿"},
        {"hvs_to_excel", "HVS直出Excel", {},
         [&hub] { hub.runModalTool(F3ToExcelDialog(F3ToExcelDialog::Hvs, &hub), {"HVS直出Excel", true}); },
         "由 HVS 文件生成三角高程手簿"},
        {"f3_to_hvs", "F3设站转HVS", {}, [&hub] { ConvertGt3ToHvs(hub); },
         "把全站仪 F3 文件转换为便于查看和修改的 HVS 文本"},
    });
    // clang-format on
}

} // namespace Jq
