#include "RibbonBar.h"

#include "RibbonPage.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QTabBar>

namespace QxRibbon {

RibbonBar::RibbonBar(QWidget* parent)
    : QWidget(parent), m_applicationButton(new QPushButton("文件", this)),
      m_tabs(new QTabBar(this)), m_stack(new RibbonStackedWidget(this))
{
    setAttribute(Qt::WA_StyledBackground);
    m_applicationButton->setObjectName("ribbonApplicationButton");
    m_applicationButton->setFocusPolicy(Qt::TabFocus);
    m_applicationButton->hide();
    m_tabs->setDrawBase(false);
    m_tabs->setExpanding(false);

    auto* top = new QHBoxLayout;
    top->setContentsMargins(4, 3, 0, 0);
    top->addWidget(m_applicationButton);
    top->addWidget(m_tabs, 1);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addLayout(top);
    all->addWidget(m_stack);

    connect(m_tabs, &QTabBar::currentChanged, this, [this](int index) {
        m_stack->setCurrentIndex(index);
        emit currentPageChanged(index);
    });
}

RibbonPage* RibbonBar::addPage(const QString& title)
{
    auto* page = new RibbonPage(title, m_stack);
    m_stack->addWidget(page);
    m_tabs->addTab(title);
    return page;
}

QList<RibbonPage*> RibbonBar::pages() const
{
    QList<RibbonPage*> all;
    for (int i = 0; i < m_stack->count(); ++i)
        all << static_cast<RibbonPage*>(m_stack->widget(i));
    return all;
}

int RibbonBar::currentIndex() const
{
    return m_tabs->currentIndex();
}

void RibbonBar::setCurrentIndex(int index)
{
    m_tabs->setCurrentIndex(index);
}

void RibbonBar::setApplicationMenu(QMenu* menu)
{
    m_applicationButton->setMenu(menu);
    m_applicationButton->setVisible(menu != nullptr);
}

} // namespace QxRibbon
