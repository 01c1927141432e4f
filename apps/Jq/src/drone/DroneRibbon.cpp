#include "drone/DjiFileTransferWidget.h"
#include "drone/DjiFlightPhotoKmlWorkflow.h"
#include "drone/DjiPhotoResultWidget.h"
#include "forms/Choosers.h"
#include "forms/Questions.h"
#include "hub/HubRibbon.h"
#include "text/Utf8.h"

#include <QApplication>
#include <QDir>
#include <QMessageBox>

namespace Jq {
namespace {

void WriteFlightPhotoKml(HubWindow& hub)
{
    const QString folder = RoVuzizUi::ChooseFolder(
        &hub, {.title = "选择所有架次照片目录", .key = "Jq.DjiFlightPhotoKml.SourceDirectory"});
    if (folder.isEmpty())
        return;
    const QDir photos(QDir::cleanPath(folder));
    const QString name = photos.dirName().isEmpty() ? "所有架次照片" : photos.dirName();
    const QString kmlPath = photos.filePath(name + ".kml"); // the site's own drawing, perhaps
    if (QFileInfo::exists(kmlPath) &&
        !RoVuzizUi::ConfirmReplace(&hub, "所有架次照片生成KML", {kmlPath}))
        return;

    hub.logInfo(QString("开始生成所有架次照片KML：%1").arg(folder));
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const auto result = JqWorkflow::DjiFlightPhotoKmlWorkflow::WriteFlightPhotoKml(
        {folder.toStdString(), kmlPath.toStdString()});
    QApplication::restoreOverrideCursor();

    const QString message = ToQString(result.message), path = ToQString(result.kmlPath);
    if (!result.success) {
        hub.logError(message);
        QMessageBox::critical(&hub, "生成失败", message);
        return;
    }
    hub.logInfo(QString("%1：%2").arg(message, path));
    if (result.failedMrkFileCount > 0 || result.invalidLineCount > 0)
        hub.logError(QString("警告：%1 个MRK文件没有有效曝光点，%2 行无法识别，均未写入KML")
                         .arg(result.failedMrkFileCount)
                         .arg(result.invalidLineCount));
    QMessageBox::information(&hub, "生成完成", QString("%1\n%2").arg(message, path));
}

} // namespace

void AddDronePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon)
{
    // clang-format off
    ribbon.add("大疆无人机", "批处理", {
        {"dji_file_transfer", "复制和移动", {},
         [&hub] { hub.openTabTool<DjiFileTransferWidget>("复制和移动", "大疆复制和移动"); },
         "把各架次目录中同一类型的文件汇总到一个文件夹"},
        {"dji_flight_photo_kml", "所有架次照片生成KML", {}, [&hub] { WriteFlightPhotoKml(hub); },
         "递归读取所选目录下的全部MRK文件并生成架次航线KML"},
    });
    ribbon.add("大疆无人机", "PPK解算", {
        {"dji_photo_coordinate", "照片坐标计算", {},
         [&hub] { hub.openTabTool<DjiPhotoResultWidget>("照片坐标计算", "大疆照片坐标计算"); },
         "由POS成果和MRK文件计算每张照片的坐标和姿态角"},
    });
    // clang-format on
}

} // namespace Jq
