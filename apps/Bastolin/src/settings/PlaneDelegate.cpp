#include "settings/PlaneDelegate.h"

#include "coordinates/DeformationRecords.h"
#include "settings/GnssPlanePointTable.h"
#include "theme/SuiteTheme.h"

#include <QHeaderView>
#include <QPainter>

#include <cmath>

namespace DuVazuVa {
namespace {

TieRole RoleOf(const QModelIndex& index)
{
    return TieRole(index.data(PlaneDelegate::TieRoleRole).toInt());
}

bool IsMarked(const QModelIndex& index)
{
    return RoleOf(index) != TieRole::None || index.data(PlaneDelegate::OnPlaneRole).toBool();
}

} // namespace

void PlaneDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    GnssThemeTableDelegate::initStyleOption(option, index);
    const bool dark = RoVuzizUi::IsDarkPalette(option->palette);
    if (IsMarked(index))
        RoVuzizUi::ColorPlanePoint(*option, RoleOf(index), dark);
    if (option->state & QStyle::State_Selected)
        RoVuzizUi::ColorPlaneSelection(*option, dark);
    if (index.data(AlertRole).toBool())
        RoVuzizUi::ColorOverLimit(*option, dark);
    if (RoleOf(index) != TieRole::None && (index.column() == GnssPlanePointTable::Name ||
                                           index.column() == GnssPlanePointTable::Role))
        option->font.setBold(true);
}

void PlaneDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const
{
    GnssThemeTableDelegate::paint(painter, option, index);
    if (index.column() == GnssPlanePointTable::Name && IsMarked(index))
        RoVuzizUi::PaintPlanePointBar(*painter, option.rect, RoleOf(index));
}

void SetUpPlaneTable(GnssDataTable* table, PlaneDelegate* delegate)
{
    delegate->setParent(table);
    table->setItemDelegate(delegate);
    table->verticalHeader()->setDefaultSectionSize(30);
    table->verticalHeader()->hide(); // both tables number their rows themselves
}

void MarkDeformation(QTableWidgetItem& cell, double deformation)
{
    cell.setData(Qt::UserRole, deformation);
    cell.setData(PlaneDelegate::AlertRole,
                 std::abs(deformation) > JqDomain::DeformationLimitCmPerKm);
}

} // namespace DuVazuVa
