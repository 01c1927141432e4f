#include "RibbonWindow.h"

#include "RibbonBar.h"

namespace QxRibbon {

RibbonWindow::RibbonWindow(QWidget* parent) : QMainWindow(parent), m_ribbonBar(new RibbonBar(this))
{
    setMenuWidget(m_ribbonBar);
}

} // namespace QxRibbon
