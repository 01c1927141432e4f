#include "exchange/ControlPointExports.h"

#include "exchange/ControlPointKml.h"
#include "exchange/ControlPointStakeoutExportWorkflow.h"
#include "exchange/HuacePointPairExportWorkflow.h"
#include "files/SiblingPath.h"
#include "forms/Choosers.h"
#include "hub/HubWindow.h"
#include "text/Utf8.h"

#include <QMessageBox>

#include <optional>

namespace Jq {
namespace {

using namespace RoVuzizUi;

struct PairExport {
    QString name;
    QString keyPrefix;
    QString saveTitle;
    QString saveFilter;
    QString nameEnding; // after the input's base name
};

const PairExport Stakeout{"标准2000和施工展点", "Jq.ControlPointStakeoutExport", "保存点对展点文件",
                          "展点文件 (*.dat)", "-点对展点.dat"};
const PairExport CgoPairs{"参数点对（华测CGO）", "Jq.HuaceCgoPointPairExport",
                          "保存参数点对（华测CGO）文件", "华测 CGO XML (*.xml)",
                          "_华测CGO参数点对.xml"};
const PairExport RtkPairs{"控制点对（华测RTK）", "Jq.HuaceRtkPointPairExport",
                          "保存控制点对（华测RTK）文件", "华测 RTK LOC (*.loc)",
                          "_华测RTK控制点对.loc"};

std::optional<JqDomain::InputOutputPaths> AskForFiles(HubWindow& hub, const PairExport& kind)
{
    const QString input =
        ChooseOpenFile(&hub, {"选择控制点成果文件", "控制点成果文件 (*.xlsx *.csv *.txt)",
                              kind.keyPrefix + ".InputFile"});
    const QString output =
        input.isEmpty()
            ? QString()
            : ChooseSaveFile(&hub, {kind.saveTitle, kind.saveFilter, kind.keyPrefix + ".OutputFile",
                                    JqIO::SiblingPath(input, kind.nameEnding)});
    hub.logInfo((output.isEmpty() ? "已取消" : "开始导出") + kind.name);
    if (output.isEmpty())
        return {};
    return JqDomain::InputOutputPaths{input.toStdString(), output.toStdString()};
}

/// Logs the outcome, warns of a failure and returns `success`.
bool Report(HubWindow& hub, const JqDomain::PointPairExportResult& result)
{
    const QString message = ToQString(result.message);
    if (result.success) {
        hub.logInfo(message);
        if (!result.remark.empty())
            hub.logWarning(ToQString(result.remark));
    } else {
        hub.logError(message);
        QMessageBox::warning(&hub, "导出失败", message);
    }
    return result.success;
}

void ShowDone(HubWindow& hub, const QString& text, const std::string& remark)
{
    if (remark.empty())
        QMessageBox::information(&hub, "导出完成", text);
    else
        QMessageBox::warning(&hub, "导出完成", text + "\n\n" + ToQString(remark));
}

} // namespace

void ExportControlPointKml(HubWindow& hub)
{
    const QString input =
        ChooseOpenFile(&hub, {"选择控制点文件", "控制点文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                              "KmlExport/Input"});
    if (input.isEmpty())
        return;
    QString message, doubt;
    const auto points = JqIO::ReadKmlControlPoints(input, message, doubt);
    if (points.empty()) {
        QMessageBox::warning(&hub, "读取失败", message);
        return;
    }
    hub.logInfo(message);
    if (!doubt.isEmpty())
        hub.logWarning(doubt);

    const QString output =
        ChooseSaveFile(&hub, {"保存 KML 文件", "KML 文件 (*.kml);;所有文件 (*.*)",
                              "KmlExport/Output", JqIO::SiblingPath(input, "_控制点.kml")});
    if (output.isEmpty())
        return;
    if (JqIO::WriteControlPointKml(points, output, message))
        hub.logInfo("控制点 KML 已生成：" + output);
    else
        QMessageBox::warning(&hub, "导出失败", message);
}

void ExportStakeoutPairs(HubWindow& hub)
{
    const auto paths = AskForFiles(hub, Stakeout);
    if (!paths)
        return;
    const auto result = JqWorkflow::ControlPointStakeoutExportWorkflow::Export(*paths);
    if (!Report(hub, result))
        return;
    hub.openTextTab(ToQString(result.outputPath));
    ShowDone(
        hub,
        QString("标准2000和施工坐标点对展点文件已完成！\n标准2000中央子午线：%1度\n%2")
            .arg(QString::number(result.centralMeridian, 'f', 0), ToQString(result.outputPath)),
        result.remark);
}

void ExportHuacePairs(HubWindow& hub, JqDomain::HuacePointPairFormat format)
{
    const PairExport& kind = format == JqDomain::HuacePointPairFormat::CgoXml ? CgoPairs : RtkPairs;
    const auto paths = AskForFiles(hub, kind);
    if (!paths)
        return;
    const auto result = JqWorkflow::HuacePointPairExportWorkflow::Export(*paths, format);
    if (Report(hub, result))
        ShowDone(hub, QString("%1已完成！\n%2").arg(kind.name, ToQString(result.outputPath)),
                 result.remark);
}

} // namespace Jq
