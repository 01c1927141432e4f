#include "road/StationTableModel.h"

#include "text/FixedText.h"
#include "text/Utf8.h"

namespace Jq {
namespace {

constexpr const char* Titles[] = {"桩号", "X", "Y", "设计高H", "地面高H", "切线方位角"};
constexpr int AzimuthColumn = 5;

} // namespace

void StationTableModel::setStations(std::vector<JqDomain::RoadStation> stations)
{
    beginResetModel();
    m_stations = std::move(stations);
    endResetModel();
}

int StationTableModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_stations.size();
}

int StationTableModel::columnCount(const QModelIndex&) const
{
    return std::size(Titles);
}

QVariant StationTableModel::data(const QModelIndex& index, int role) const
{
    if (role == Qt::TextAlignmentRole && index.column() > 0)
        return QVariant(Qt::AlignRight | Qt::AlignVCenter); // the decimal points line up
    if (role != Qt::DisplayRole)
        return {};
    const JqDomain::RoadStation& station = m_stations[index.row()];
    if (index.column() == 0)
        return ToQString(station.stationText);
    const double values[] = {station.x, station.y, station.designHeight, station.groundHeight,
                             station.azimuth};
    const double value = values[index.column() - 1];
    return std::isnan(value) ? QString()
                             : FixedText(value, index.column() == AzimuthColumn ? 8 : 3);
}

QVariant StationTableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return QString(Titles[section]);
    if (orientation == Qt::Horizontal && role == Qt::ToolTipRole && section == AzimuthColumn)
        return "单位：弧度";
    return QAbstractTableModel::headerData(section, orientation, role);
}

} // namespace Jq
