#pragma once

#include "road/RoadDesignRecords.h"

#include <QAbstractTableModel>

namespace Jq {

/// A road's stations. There can be a million, so a cell's text is made when it is shown.
class StationTableModel : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    void setStations(std::vector<JqDomain::RoadStation> stations);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    std::vector<JqDomain::RoadStation> m_stations;
};

} // namespace Jq
