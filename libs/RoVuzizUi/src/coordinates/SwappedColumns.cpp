#include "coordinates/SwappedColumns.h"

#include "coordinates/PointTables.h"

#include <QMessageBox>

namespace RoVuzizUi {

void WarnOfSwappedColumns(const CoordinateContext& context, const QString& side,
                          const JqDomain::TextRows& rows, std::size_t firstColumn,
                          JqDomain::CoordinateKind kind)
{
    if (!JqAlgorithm::LookSwapped(rows, firstColumn, kind))
        return;
    const QStringList captions = CoordinateCaptions(kind);
    const QString message = QString("%1坐标的两列可能颠倒：应先%2、后%3。请核对文件后重新导入。")
                                .arg(side, captions[0], captions[1]);
    context.log.appendError(message);
    QMessageBox::warning(&context.panel, "坐标列可能颠倒", message);
}

} // namespace RoVuzizUi
