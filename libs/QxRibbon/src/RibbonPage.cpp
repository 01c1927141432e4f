#include "RibbonPage.h"

#include "RibbonGroup.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QPainter>

namespace QxRibbon {

RibbonPage::RibbonPage(const QString& title, QWidget* parent)
    : QWidget(parent), m_title(title), m_strip(new QWidget(this)), m_row(new QHBoxLayout(m_strip))
{
    setAttribute(Qt::WA_StyledBackground);
    m_row->setContentsMargins(0, 0, 0, 1); // leaves the bottom line free
    m_row->setSpacing(0);
}

RibbonGroup* RibbonPage::addGroup(const QString& title)
{
    auto* group = new RibbonGroup(title, m_strip);
    m_row->addWidget(group);
    return group;
}

QList<RibbonGroup*> RibbonPage::groups() const
{
    return m_strip->findChildren<RibbonGroup*>(Qt::FindDirectChildrenOnly);
}

QSize RibbonPage::sizeHint() const
{
    return m_strip->sizeHint();
}

QSize RibbonPage::minimumSizeHint() const
{
    return {0, sizeHint().height()};
}

bool RibbonPage::event(QEvent* event)
{
    const auto type = event->type();
    if (type == QEvent::LayoutRequest)
        updateGeometry();
    if (type == QEvent::LayoutRequest || type == QEvent::Resize || type == QEvent::Show)
        m_strip->setGeometry(0, 0, sizeHint().width(), height());
    return QWidget::event(event);
}

void RibbonPage::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(rect().bottomLeft(), rect().bottomRight());
}

} // namespace QxRibbon
