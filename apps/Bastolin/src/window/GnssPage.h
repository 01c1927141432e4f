#pragma once

#include "window/GnssContext.h"

#include <QWidget>

namespace DuVazuVa {

/// A tab of the window. A refresh only marks it stale; it fills itself while it is the current
/// tab, or when it becomes that. So nobody may read its widgets to learn about the project.
class GnssPage : public QWidget {
    Q_OBJECT
public:
    explicit GnssPage(GnssContext& context) : m_context(context) {}

protected:
    // The host calls both, with the state's `isRefreshing` set.

    /// Fills the widgets from the state. It also runs when only the lock or a selector has
    /// changed: skip what is costly while `dataVersion` and the page's own choices are the same.
    virtual void refresh() = 0;
    /// Marks what is selected; after every `refresh` too. A view that is the origin stays as it is.
    virtual void showSelection(SelectionOrigin) {}

    /// Asks for `refresh` of this page alone: at once if it is the current tab, else later.
    void markStale() { m_context.pages.markStale(this); }
    bool isCurrentPage() const { return m_context.pages.currentPage() == this; }

    GnssContext& context() const { return m_context; }
    GnssStateController& state() const { return m_context.state; }
    GnssSelectionController& selection() const { return m_context.selection; }
    JqWorkflow::GnssProjectController& controller() const { return state().controller(); }
    const JqDomain::Gnss::Project& project() const { return state().project(); }

private:
    friend class GnssPageHost;

    GnssContext& m_context;
    bool m_stale = true;
};

} // namespace DuVazuVa
