#include "raster/HeightFiles.h"

#include "PlaneDeclaration.h"
#include "converter/BatchQuestions.h"
#include "forms/BehindProgress.h"
#include "forms/Questions.h"
#include "raster/DomCoordinateTransformer.h"
#include "raster/RasterCells.h"

#include <QFileInfo>
#include <QHash>

namespace Drusket {

using DeVozIO::RasterCells;

namespace {

std::optional<QStringList> ChooseByCells(QWidget* owner, const QStringList& files, bool boxIsTicked)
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
            ? "已勾选“DEM/DSM高程模型”，但这些文件像是灰度影像：\n%1\n\n要把灰度当作高程转换吗？"
            : "未勾选“DEM/DSM高程模型”，但这些文件像是高程模型：\n%1\n\n要同时转换高程吗？";
    const auto converts =
        RoVuzizUi::AskYesOrNo(owner, "DOM 坐标转换", question.arg(RoVuzizUi::ListForBox(names)),
                              boxIsTicked ? QMessageBox::No : QMessageBox::Yes,
                              boxIsTicked ? RoVuzizUi::AnswerTexts{"当作高程转换", "灰度不变"}
                                          : RoVuzizUi::AnswerTexts{"转换高程", "高程不变"});
    if (!converts)
        return std::nullopt;
    return *converts ? heights + doubtful : heights;
}

} // namespace

std::optional<QStringList> ChooseHeightFiles(QWidget* owner, const QStringList& files,
                                             bool boxIsTicked,
                                             const JqDomain::T47ParameterSet& parameters)
{
    auto chosen = ChooseByCells(owner, files, boxIsTicked);
    QStringList fitted;
    if (!chosen ||
        !RoVuzizUi::RunBehindProgress(
            owner, "正在核对高程模型的高程…", [&](const auto& progress, const auto& canceled) {
                fitted = DeVozIO::FindFittedHeights(
                    *chosen, DeVozIO::DomCoordinateTransformer::DeclaredSystem, parameters,
                    progress, canceled);
            }))
        return std::nullopt;
    const auto keepsHeights = RoVuzizUi::AskToKeepHeights(owner, fitted);
    if (!keepsHeights)
        return std::nullopt;
    if (*keepsHeights)
        chosen->removeIf([&](const QString& file) { return fitted.contains(file); });
    return chosen;
}

} // namespace Drusket
