#include "coordinates/ToolTableFiles.h"

#include "app/LastDirectory.h"
#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/PointTables.h"
#include "coordinates/TableLayout.h"
#include "forms/WaitCursor.h"
#include "text/Utf8.h"

#include <algorithm>

namespace Terrolan {

using namespace JqDomain;
using namespace RoVuzizUi;

std::optional<TextRows> ReadChosenTable(const CoordinateContext& context, const Chooser& chooser,
                                        const QString& resultKey)
{
    const QString path = ChooseOpenFile(&context.panel, chooser);
    if (path.isEmpty())
        return {};
    JqShared::FollowInput(path, resultKey);
    const WaitCursor busy;
    auto file = JqWorkflow::CoordinateTransformWorkflow::ReadTable(path.toStdString(),
                                                                   CoordinateKind::Plane);
    if (file.success) {
        context.report(file.notes);
        return std::move(file.cells);
    }
    context.log.appendError(QString("无法打开文件: %1。%2").arg(path, ToQString(file.message)));
    return {};
}

void ImportPoints(const CoordinateContext& context, const Chooser& chooser,
                  const QString& resultKey, std::size_t fewestCells, PointTable& table)
{
    auto rows = ReadChosenTable(context, chooser, resultKey);
    if (!rows)
        return;
    const WaitCursor busy;
    if (JqAlgorithm::HoldsDegrees(*rows))
        return context.log.appendError(
            "文件里是经纬度，这里需要平面坐标：请先在“文件坐标转换”页转换并保存");
    rows->erase(rows->begin(), rows->begin() + long(JqAlgorithm::CountCaptionRows(*rows)));
    std::erase_if(*rows, [](const TextRow& row) { return !JqAlgorithm::HoldsPoint(row); });
    const auto skipped =
        std::erase_if(*rows, [&](const TextRow& row) { return row.size() < fewestCells; });
    if (rows->empty())
        return context.log.appendError("文件没有有效行，表格保持不变");
    for (TextRow& row : *rows)
        row.resize(4);
    table.setRows(*rows);
    table.resizeColumnToContents(0);
    if (skipped > 0)
        context.log.appendError(QString("已跳过 %1 行无法读取的数据").arg(skipped));
}

bool ExportPoints(const CoordinateContext& context, const Chooser& chooser, const TextRow& header,
                  PointTable& table)
{
    const QString path = ChooseSaveFile(&context.panel, chooser);
    if (path.isEmpty())
        return false;
    const WaitCursor busy;
    TextRows rows = table.rows(table.columnCount());
    rows.insert(rows.begin(), header);
    if (!JqWorkflow::CoordinateTransformWorkflow::SaveTable(path.toStdString(), rows).success) {
        context.log.appendError(QString("无法写入文件: %1").arg(path));
        return false;
    }
    table.noteSaved();
    return true;
}

} // namespace Terrolan
