#pragma once

#include "drone/BatchFileTransferRecords.h"

#include <QAbstractTableModel>

class QWidget;

namespace Jq {

/// Colours for the light theme.
namespace TransferColor {
inline constexpr char Succeeded[] = "#237804";
inline constexpr char Skipped[] = "#ad6800";
inline constexpr char Failed[] = "#cf1322";
} // namespace TransferColor

/// What became of each file of a transfer. It belongs to the view, whose theme it follows.
class TransferResultModel : public QAbstractTableModel {
public:
    enum Column { Number, Source, Target, Operation, State, ColumnCount };

    explicit TransferResultModel(QWidget* view);

    void setItems(std::vector<JqDomain::BatchFileTransferItem> items,
                  JqDomain::BatchFileTransferMode mode);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QString text(int row, int column) const;

    QWidget* m_view;
    std::vector<JqDomain::BatchFileTransferItem> m_items;
    JqDomain::BatchFileTransferMode m_mode{};
};

} // namespace Jq
