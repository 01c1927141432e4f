#include "editors/PropertyDelegate.h"

#include "theme/SuiteTheme.h"

#include <QAbstractTextDocumentLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QTextDocument>
#include <QTreeView>
#include <QtMath>

namespace DuVazuVa {
namespace {

constexpr int RowHeight = 27;
constexpr int SideMargin = 4;
constexpr int TopMargin = 3;
constexpr QColor GridColor{0xd7, 0xe2, 0xef};

void LayOut(QTextDocument& document, const QStyleOptionViewItem& cell, int width)
{
    QTextOption wrapping(Qt::AlignHCenter);
    wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    document.setDocumentMargin(0);
    document.setDefaultFont(cell.font);
    document.setDefaultTextOption(wrapping);
    document.setPlainText(cell.text);
    document.setTextWidth(std::max(width - 2 * SideMargin, 1));
}

bool IsGroup(const QModelIndex& index)
{
    return index.column() == 0 && index.model()->hasChildren(index);
}

} // namespace

PropertyDelegate::PropertyDelegate(QTreeView* tree) : QStyledItemDelegate(tree), m_tree(tree) {}

void PropertyDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                             const QModelIndex& index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    const QRect rect = cell.rect;
    QTextDocument document;
    LayOut(document, cell, rect.width());

    painter->save();
    painter->setClipRect(rect, Qt::IntersectClip);
    if (cell.backgroundBrush.style() != Qt::NoBrush)
        painter->fillRect(rect, RoVuzizUi::ThemedColor(m_tree, cell.backgroundBrush.color()));
    painter->setPen(RoVuzizUi::ThemedColor(m_tree, GridColor));
    painter->drawLine(rect.bottomLeft(), rect.bottomRight());
    painter->drawLine(rect.topRight(), rect.bottomRight());
    if (IsGroup(index))
        paintArrow(painter, cell, m_tree->isExpanded(index));

    QAbstractTextDocumentLayout::PaintContext text;
    const QVariant ownColor = index.data(Qt::ForegroundRole);
    text.palette.setColor(QPalette::Text,
                          ownColor.isValid()
                              ? RoVuzizUi::ThemedColor(m_tree, ownColor.value<QBrush>().color())
                              : cell.palette.color(QPalette::Text));
    const int spare = rect.height() - qCeil(document.size().height());
    painter->translate(rect.left() + SideMargin, rect.top() + std::max(spare / 2, TopMargin));
    document.documentLayout()->draw(painter, text);
    painter->restore();
}

void PropertyDelegate::paintArrow(QPainter* painter, const QStyleOptionViewItem& option,
                                  bool open) const
{
    QStyleOptionViewItem arrow = option;
    arrow.rect = {option.rect.left() + SideMargin, option.rect.center().y() - 7, 14, 14};
    arrow.state |= QStyle::State_Children;
    arrow.state.setFlag(QStyle::State_Open, open);
    m_tree->style()->drawPrimitive(QStyle::PE_IndicatorBranch, &arrow, painter, m_tree);
}

QSize PropertyDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const bool spanned = m_tree->isFirstColumnSpanned(index.row(), index.parent());
    const int width = spanned ? m_tree->viewport()->width() : m_tree->columnWidth(index.column());
    int height = std::max(RowHeight, index.data(Qt::SizeHintRole).toSize().height());
    if (const QWidget* widget = m_tree->indexWidget(index))
        return {width, std::max(height, widget->heightForWidth(width))};

    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    QTextDocument document;
    LayOut(document, cell, width);
    return {width, std::max(height, qCeil(document.size().height()) + 2 * TopMargin)};
}

bool PropertyDelegate::editorEvent(QEvent* event, QAbstractItemModel* model,
                                   const QStyleOptionViewItem& option, const QModelIndex& index)
{
    const auto type = event->type();
    if (IsGroup(index) && (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
                           type == QEvent::MouseButtonDblClick)) {
        const auto* mouse = static_cast<QMouseEvent*>(event);
        const QRect arrow(option.rect.left() + 2, option.rect.top(), 20, option.rect.height());
        if (mouse->button() == Qt::LeftButton && arrow.contains(mouse->position().toPoint())) {
            if (type == QEvent::MouseButtonRelease)
                m_tree->setExpanded(index, !m_tree->isExpanded(index));
            return true;
        }
    }
    return QStyledItemDelegate::editorEvent(event, model, option, index);
}

} // namespace DuVazuVa
