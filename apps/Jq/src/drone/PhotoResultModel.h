#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"

#include <QAbstractTableModel>

namespace Jq {

/// The rows of a photo-coordinate run with the digits of the CSV file; those that are not
/// qualified in red. Cells become text only when shown, so 50 000 rows cost the window nothing.
class PhotoResultModel : public QAbstractTableModel {
public:
    using Rows = std::vector<JqDomain::DjiPhotoResultRow>;
    using QAbstractTableModel::QAbstractTableModel;

    const Rows& resultRows() const { return m_rows; }
    bool isGeodetic() const { return m_geodetic; }

    void clear();
    /// Only while there are no rows.
    void showHeaders(bool geodetic, bool ellipsoidal);
    void appendResultRows(const Rows& rows);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    Rows m_rows;
    bool m_geodetic = false;
    QStringList m_headers = {"照片名", "Y(东)", "X(北)", "Z(高)", "Yaw", "Pitch",
                             "Roll",   "Vs",    "Vh",    "Code",  "RTK"};
};

} // namespace Jq
