#pragma once

#include "window/GnssSelectionController.h"

#include <QTabWidget>

#include <map>

class QScrollArea;

namespace DuVazuVa {

class GnssPage;

/// The view tabs, and the property area beside them. Keeps the current page filled.
class GnssPageHost : public QTabWidget {
    Q_OBJECT
public:
    GnssPageHost(GnssStateController& state, GnssSelectionController& selection);

    /// Takes the page over. Its tab goes to its place in `GnssPages`, whatever the order of calls.
    void add(GnssPageId id, GnssPage* page);
    /// Closes the tab and deletes the page later.
    void remove(GnssPageId id);
    /// Null while there is none.
    GnssPage* page(GnssPageId id) const;

    void showPage(GnssPageId id);
    /// Selects the baseline and shows its residual chart, if it is a task.
    void showResiduals(const QString& taskId);
    GnssPage* currentPage() const;
    GnssPageId currentPageId() const;
    void markStale(GnssPage* page);

    /// "gnssProperties": disabled while the state is locked or without a project, and hidden
    /// beside the pages that need the room. The window's layout owns it.
    QScrollArea* propertyArea() const { return m_propertyArea; }
    /// The widget before it is deleted later, so one of its own editors may cause this call.
    void setPropertyWidget(QWidget* widget);

signals:
    /// After the page has filled itself.
    void pageShown(DuVazuVa::GnssPageId id);

private:
    void onRefreshed();
    void onTabChanged();
    void updateCurrentPage(SelectionOrigin origin);

    GnssStateController& m_state;
    GnssSelectionController& m_selection;
    QScrollArea* m_propertyArea;
    std::map<GnssPageId, GnssPage*> m_pages;
};

} // namespace DuVazuVa
