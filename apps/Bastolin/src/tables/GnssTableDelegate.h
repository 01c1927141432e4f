#pragma once

#include <QStyledItemDelegate>

namespace DuVazuVa {

/// The delegate of every `GnssDataTable`: centres the cells, shows angles in the table's chosen
/// form, and keeps the state colours readable in the dark theme. Derive from it to edit cells; its
/// parent must be the table.
class GnssThemeTableDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;
};

} // namespace DuVazuVa
