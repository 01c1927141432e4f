#include "RibbonGroup.h"

#include <QGridLayout>
#include <QPainter>
#include <QToolButton>

namespace QxRibbon {
namespace {

constexpr int TitleHeight = 18;
constexpr int Margin = 2;
constexpr int RowHeight = 32;
constexpr int TitlePadding = 16;
constexpr int LargeButtonWidth = 56;

int IconSide(RibbonGroup::Size size)
{
    return size == RibbonGroup::Large ? 32 : size == RibbonGroup::Medium ? 20 : 16;
}

} // namespace

RibbonGroup::RibbonGroup(const QString& title, QWidget* parent)
    : QFrame(parent), m_title(title), m_grid(new QGridLayout(this))
{
    setAccessibleName(title);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    // One more pixel at the right for the line that parts the groups.
    m_grid->setContentsMargins(Margin, Margin, Margin + 1, Margin + TitleHeight);
    m_grid->setSpacing(1);
    m_grid->setRowMinimumHeight(0, RowHeight);
    m_grid->setRowMinimumHeight(1, RowHeight);
}

QToolButton* RibbonGroup::addCommand(QAction* action, Size size, QMenu* menu)
{
    auto* button = new QToolButton(this);
    button->setAutoRaise(true);
    button->setDefaultAction(action);
    button->setFocusPolicy(Qt::TabFocus);
    button->setIconSize(QSize(IconSide(size), IconSide(size)));
    if (menu) {
        button->setMenu(menu);
        button->setPopupMode(QToolButton::MenuButtonPopup);
    }
    if (size == Large) {
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Minimum);
        m_grid->setColumnMinimumWidth(m_columnCount, LargeButtonWidth);
        m_grid->addWidget(button, 0, m_columnCount++, 2, 1);
        m_lowerRowIsFree = false;
    } else {
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        addWidget(button);
    }
    return button;
}

void RibbonGroup::addWidget(QWidget* widget)
{
    if (m_lowerRowIsFree)
        m_grid->addWidget(widget, 1, m_columnCount - 1);
    else
        m_grid->addWidget(widget, 0, m_columnCount++);
    m_lowerRowIsFree = !m_lowerRowIsFree;
}

QToolButton* RibbonGroup::buttonFor(const QAction* action) const
{
    for (auto* button : findChildren<QToolButton*>(Qt::FindDirectChildrenOnly))
        if (button->defaultAction() == action)
            return button;
    return nullptr;
}

QSize RibbonGroup::sizeHint() const
{
    const int titleWidth = fontMetrics().horizontalAdvance(m_title) + TitlePadding;
    return m_grid->totalSizeHint().expandedTo(QSize(titleWidth, 0));
}

void RibbonGroup::paintEvent(QPaintEvent* event)
{
    QFrame::paintEvent(event);
    QPainter painter(this);
    const QRect band(0, height() - TitleHeight, width(), TitleHeight);
    if (property("ribbonCustomPalette").toBool())
        painter.fillRect(band, palette().alternateBase());
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(rect().topRight(), rect().bottomRight());
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(band, Qt::AlignCenter, m_title);
}

} // namespace QxRibbon
