#include "drone/TransferResultModel.h"

#include "text/Utf8.h"
#include "theme/SuiteTheme.h"

#include <QWidget>

namespace Jq {

using namespace JqDomain;

TransferResultModel::TransferResultModel(QWidget* view) : QAbstractTableModel(view), m_view(view) {}

void TransferResultModel::setItems(std::vector<BatchFileTransferItem> items,
                                   BatchFileTransferMode mode)
{
    beginResetModel();
    m_items = std::move(items);
    m_mode = mode;
    endResetModel();
}

int TransferResultModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_items.size());
}

int TransferResultModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant TransferResultModel::data(const QModelIndex& index, int role) const
{
    const int column = index.column();
    if (role == Qt::DisplayRole ||
        (role == Qt::ToolTipRole && (column == Source || column == Target)))
        return text(index.row(), column);
    if (role == Qt::TextAlignmentRole && column == Number)
        return int(Qt::AlignCenter);
    if (role == Qt::ForegroundRole && column == State) {
        const auto& item = m_items[index.row()];
        const QString color = item.succeeded ? TransferColor::Succeeded
                              : item.skipped ? TransferColor::Skipped
                                             : TransferColor::Failed;
        return RoVuzizUi::ThemedColor(m_view, color);
    }
    return {};
}

QVariant TransferResultModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    return QStringList{"序号", "源文件", "目标文件", "操作", "状态"}.value(section);
}

QString TransferResultModel::text(int row, int column) const
{
    const auto& item = m_items[row];
    switch (column) {
    case Number:
        return QString::number(row + 1);
    case Source:
        return ToQString(item.sourcePath);
    case Target:
        return ToQString(item.targetPath);
    case Operation:
        return m_mode == BatchFileTransferMode::Cut    ? "剪切"
               : m_mode == BatchFileTransferMode::Copy ? "拷贝"
                                                       : "复制并改为 .rtcm3";
    default:
        return QString(item.succeeded ? "成功：%1"
                       : item.skipped ? "跳过：%1"
                                      : "失败：%1")
            .arg(ToQString(item.message));
    }
}

} // namespace Jq
