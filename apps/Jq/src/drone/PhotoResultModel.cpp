#include "drone/PhotoResultModel.h"

#include "drone/PhotoResultCsv.h"
#include "text/Utf8.h"

#include <QBrush>

namespace Jq {

void PhotoResultModel::clear()
{
    beginResetModel();
    m_rows.clear();
    endResetModel();
}

void PhotoResultModel::showHeaders(bool geodetic, bool ellipsoidal)
{
    m_geodetic = geodetic;
    const QString height = ellipsoidal ? "椭球高(H)" : "Z(高程)";
    const QStringList first = geodetic
                                  ? QStringList{"照片全路径", "纬度(Lat)", "经度(Lon)", height}
                                  : QStringList{"照片全路径", "Y坐标(东)", "X坐标(北)", height};
    m_headers = first + m_headers.mid(first.size());
    emit headerDataChanged(Qt::Horizontal, 0, int(first.size()) - 1);
}

void PhotoResultModel::appendResultRows(const Rows& rows)
{
    beginInsertRows({}, rowCount(), rowCount() + int(rows.size()) - 1);
    m_rows.insert(m_rows.end(), rows.begin(), rows.end());
    endInsertRows();
}

int PhotoResultModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_rows.size());
}

int PhotoResultModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_headers.size());
}

QVariant PhotoResultModel::data(const QModelIndex& index, int role) const
{
    const auto& row = m_rows[index.row()];
    const int column = index.column();
    const bool isLabel = column == JqIO::PhotoCsvFieldCount;
    if (role == Qt::DisplayRole || (role == Qt::ToolTipRole && column == 0))
        return isLabel ? ToQString(row.solution.rtk)
                       : JqIO::PhotoResultField(row, column, m_geodetic);
    if (role == Qt::TextAlignmentRole && column > 0)
        return int(Qt::AlignVCenter | (isLabel ? Qt::AlignHCenter : Qt::AlignRight));
    if (role == Qt::ForegroundRole && !row.solution.qualified)
        return QBrush(Qt::red);
    return {};
}

QVariant PhotoResultModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return m_headers.value(section);
    return QAbstractTableModel::headerData(section, orientation, role);
}

} // namespace Jq
