#include "tables/ControlCheckHeader.h"

#include <QPainter>

namespace DuVazuVa {
namespace {

constexpr int Gap = 5; // between box and text

QSize IndicatorSize(const QWidget* header)
{
    return {header->style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, header),
            header->style()->pixelMetric(QStyle::PM_IndicatorHeight, nullptr, header)};
}

QStyle::State StyleState(int checkState)
{
    if (checkState == Qt::Checked)
        return QStyle::State_On;
    return checkState == Qt::PartiallyChecked ? QStyle::State_NoChange : QStyle::State_Off;
}

} // namespace

ControlCheckHeader::ControlCheckHeader(QWidget* table) : QHeaderView(Qt::Horizontal, table)
{
    setSectionsClickable(true);
}

void ControlCheckHeader::paintSection(QPainter* painter, const QRect& rect, int section) const
{
    const QVariant checkState = model()->headerData(section, orientation(), Qt::CheckStateRole);
    if (!checkState.isValid())
        return QHeaderView::paintSection(painter, rect, section);

    QStyleOptionHeader header;
    initStyleOption(&header);
    initStyleOptionForIndex(&header, section);
    header.rect = rect;
    const QString text = std::exchange(header.text, {});
    painter->save();
    style()->drawControl(QStyle::CE_Header, &header, painter, this);
    painter->restore();

    const QSize side = IndicatorSize(this);
    const QSize both(side.width() + Gap + fontMetrics().horizontalAdvance(text), rect.height());
    const QRect content = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, both, rect);
    const QVariant usable = model()->headerData(section, orientation(), Qt::UserRole);
    QStyleOptionButton box;
    box.initFrom(this);
    box.rect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignVCenter, side, content);
    box.state = StyleState(checkState.toInt());
    if (isEnabled() && (!usable.isValid() || usable.toBool()))
        box.state |= QStyle::State_Enabled;
    else
        box.palette.setCurrentColorGroup(QPalette::Disabled);
    style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, painter, this);
    style()->drawItemText(painter, content, Qt::AlignRight | Qt::AlignVCenter, palette(),
                          isEnabled(), text, QPalette::ButtonText);
}

QSize ControlCheckHeader::sectionSizeFromContents(int section) const
{
    const QSize size = QHeaderView::sectionSizeFromContents(section);
    if (!model()->headerData(section, orientation(), Qt::CheckStateRole).isValid())
        return size;
    const QSize side = IndicatorSize(this);
    return {size.width() + side.width() + Gap, std::max(size.height(), side.height() + 6)};
}

} // namespace DuVazuVa
