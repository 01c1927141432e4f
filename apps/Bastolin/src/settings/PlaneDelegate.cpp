#include "settings/PlaneDelegate.h"

#include "settings/GnssPlanePointTable.h"

#include <QHeaderView>
#include <QPainter>

#include <cmath>

namespace DuVazuVa {
namespace {

constexpr double DeformationLimitCmPerKm = 2.5;

PlaneRole roleOf(const QModelIndex& index)
{
    return PlaneRole(index.data(PlaneDelegate::PlaneRoleRole).toInt());
}

bool isMarked(const QModelIndex& index)
{
    return roleOf(index) != PlaneRole::None || index.data(PlaneDelegate::OnPlaneRole).toBool();
}

} // namespace

void PlaneDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    GnssThemeTableDelegate::initStyleOption(option, index);
    QPalette& palette = option->palette;
    const bool isDark = palette.color(QPalette::Base).lightness() < 128;
    const auto themed = [isDark](QRgb light, QRgb dark) { return QColor(isDark ? dark : light); };
    const bool hasRole = roleOf(index) != PlaneRole::None;

    if (isMarked(index)) {
        option->backgroundBrush = hasRole ? themed(0x91c5ed, 0x28638a) : themed(0xb8d5f3, 0x254f76);
        palette.setColor(QPalette::Text, themed(0x102b46, 0xf3f7fc));
    }
    if (option->state & QStyle::State_Selected) {
        palette.setColor(QPalette::Highlight, themed(0xfff0c2, 0x684b14));
        palette.setColor(QPalette::HighlightedText, themed(0x302400, 0xfff6da));
    }
    if (index.data(AlertRole).toBool()) {
        for (const auto colorRole : {QPalette::Text, QPalette::HighlightedText})
            palette.setColor(colorRole, themed(0xc62828, 0xff8585));
        option->font.setBold(true);
    }
    if (hasRole && (index.column() == GnssPlanePointTable::Name ||
                    index.column() == GnssPlanePointTable::Role))
        option->font.setBold(true);
}

void PlaneDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const
{
    GnssThemeTableDelegate::paint(painter, option, index);
    if (index.column() != GnssPlanePointTable::Name || !isMarked(index))
        return;
    const PlaneRole role = roleOf(index);
    const QRect marker(option.rect.left() + 1, option.rect.top() + 2,
                       role == PlaneRole::None ? 3 : 5, option.rect.height() - 4);
    painter->fillRect(marker, QColor(role == PlaneRole::Direction ? 0xc77800 : 0x1768ad));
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
    cell.setData(PlaneDelegate::AlertRole, std::abs(deformation) > DeformationLimitCmPerKm);
}

} // namespace DuVazuVa
