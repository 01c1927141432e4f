#include "raster/HeightFiles.h"

#include "forms/BehindProgress.h"
#include "forms/Questions.h"
#include "raster/RasterCells.h"

#include <QFileInfo>
#include <QHash>

namespace Drusket {

using DeVozIO::RasterCells;

std::optional<QStringList> ChooseHeightFiles(QWidget* owner, const QStringList& files,
                                             bool boxIsTicked)
{
    const auto opposite = boxIsTicked ? RasterCells::LikelyColours : RasterCells::LikelyHeights;
    QHash<QString, RasterCells> cellsOf;
    const bool isKnown = RoVuzizUi::RunBehindProgress(
        owner, "正在区分影像和高程模型…", [&](const auto& progress, const auto& canceled) {
            for (const QString& file : files) {
                JqShared::ThrowIfCanceled(canceled);
                JqShared::ReportProgress(progress, 100 * cellsOf.size() / files.size());
                cellsOf[file] = DeVozIO::GuessRasterCells(file.toStdString());
            }
        });
    if (!isKnown)
        return std::nullopt;
    QStringList heights, doubtful, names;
    for (const QString& file : files) {
        const RasterCells cells = cellsOf[file];
        if (cells == opposite) {
            doubtful << file;
            names << QFileInfo(file).fileName();
        } else if (boxIsTicked && cells != RasterCells::Colours) {
            heights << file;
        }
    }
    if (doubtful.isEmpty())
        return heights;
    const QString question =
        boxIsTicked
            ? "已勾选“DEM/DSM高程模型”，但这些文件像是灰度影像：\n%1\n\n仍把灰度当作高程转换吗？选“否”则灰度保持不变。"
            : "未勾选“DEM/DSM高程模型”，但这些文件像是高程模型：\n%1\n\n仍让其中的高程保持不变吗？选“否”则高程一并转换。";
    const auto followsBox = RoVuzizUi::AskYesOrNo(
        owner, "DOM 坐标转换", question.arg(RoVuzizUi::ListForBox(names)), QMessageBox::No);
    if (!followsBox)
        return std::nullopt;
    return *followsBox == boxIsTicked ? heights + doubtful : heights;
}

} // namespace Drusket
