#pragma once

#include "coordinates/PlanePointMarks.h"
#include "tables/GnssDataTable.h"
#include "tables/GnssTableDelegate.h"

namespace DuVazuVa {

using RoVuzizUi::TieRole;

/// Colours the cells of the plane page's two tables by these data roles.
class PlaneDelegate : public GnssThemeTableDelegate {
public:
    static constexpr int AlertRole = Qt::UserRole + 30;
    static constexpr int OnPlaneRole = Qt::UserRole + 72;
    static constexpr int TieRoleRole = Qt::UserRole + 73;

    using GnssThemeTableDelegate::GnssThemeTableDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;
};

/// Gives the table the delegate, which it then owns, and the page's row height.
void SetUpPlaneTable(GnssDataTable* table, PlaneDelegate* delegate);
/// Marks the cell when the deformation, in cm/km, is beyond the limit.
void MarkDeformation(QTableWidgetItem& cell, double deformation);

} // namespace DuVazuVa
