#include "window/GnssPageHost.h"

#include "window/GnssPage.h"

#include <QScrollArea>
#include <QTabBar>

namespace DuVazuVa {

GnssPageHost::GnssPageHost(GnssStateController& state, GnssSelectionController& selection)
    : m_state(state), m_selection(selection), m_propertyArea(new QScrollArea(this))
{
    setObjectName("gnssViewTabs");
    setMovable(true);
    setUsesScrollButtons(true);
    setDocumentMode(true);
    tabBar()->setObjectName("gnssViewTabBar");
    tabBar()->setDrawBase(false);
    m_propertyArea->setObjectName("gnssProperties");
    m_propertyArea->setWidgetResizable(true);
    m_propertyArea->setMinimumWidth(220);

    connect(&state, &GnssStateController::refreshed, this, &GnssPageHost::onRefreshed);
    connect(&selection, &GnssSelectionController::changed, this, &GnssPageHost::updateCurrentPage);
    connect(this, &QTabWidget::currentChanged, this, &GnssPageHost::onTabChanged);
}

void GnssPageHost::add(GnssPageId id, GnssPage* added)
{
    int position = 0;
    for (const auto& info : GnssPages()) {
        if (info.id == id)
            break;
        position += m_pages.contains(info.id);
    }
    m_pages[id] = added;
    const QSignalBlocker blocker(this); // the first page mustn't fill itself in a half-built window
    insertTab(position, added, PageInfo(id).title);
}

void GnssPageHost::remove(GnssPageId id)
{
    if (GnssPage* removed = page(id)) {
        m_pages.erase(id);
        removeTab(indexOf(removed));
        removed->deleteLater();
    }
}

GnssPage* GnssPageHost::page(GnssPageId id) const
{
    const auto found = m_pages.find(id);
    return found == m_pages.end() ? nullptr : found->second;
}

void GnssPageHost::showPage(GnssPageId id)
{
    if (GnssPage* wanted = page(id))
        setCurrentWidget(wanted);
}

void GnssPageHost::showResiduals(const QString& taskId)
{
    if (!m_state.findTask(taskId))
        return;
    m_selection.selectItem(taskId, true);
    showPage(GnssPageId::Residuals);
}

GnssPage* GnssPageHost::currentPage() const
{
    return static_cast<GnssPage*>(currentWidget());
}

GnssPageId GnssPageHost::currentPageId() const
{
    for (const auto& [id, candidate] : m_pages)
        if (candidate == currentWidget())
            return id;
    return GnssPageId::Network;
}

void GnssPageHost::markStale(GnssPage* stale)
{
    stale->m_stale = true;
    if (stale == currentPage())
        updateCurrentPage(SelectionOrigin::Other);
}

void GnssPageHost::setPropertyWidget(QWidget* widget)
{
    if (QWidget* old = m_propertyArea->takeWidget()) {
        old->hide();
        old->deleteLater();
    }
    m_propertyArea->setWidget(widget);
}

void GnssPageHost::onRefreshed()
{
    m_propertyArea->setEnabled(m_state.hasProject() && !m_state.isLocked());
    for (const auto& [id, each] : m_pages)
        each->m_stale = true;
    updateCurrentPage(SelectionOrigin::Other);
}

void GnssPageHost::onTabChanged()
{
    using enum GnssPageId;
    const GnssPageId id = currentPageId();
    m_propertyArea->setVisible(id != Report && id != Comparison && id != Planes);
    updateCurrentPage(SelectionOrigin::Other);
    emit pageShown(id);
}

void GnssPageHost::updateCurrentPage(SelectionOrigin origin)
{
    GnssPage* shown = currentPage();
    if (!shown)
        return;
    const auto refreshing = m_state.refreshingScope();
    if (std::exchange(shown->m_stale, false))
        shown->refresh();
    shown->showSelection(origin);
}

} // namespace DuVazuVa
