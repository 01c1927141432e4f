#pragma once

#include "window/GnssJobController.h"
#include "window/GnssPageHost.h"
#include "window/GnssRequests.h"
#include "window/GnssRibbon.h"
#include "window/GnssSelectionController.h"
#include "window/GnssStateController.h"
#include "window/GnssStatusBar.h"

namespace DuVazuVa {

/// What the pages and controllers of one window share. It outlives them all.
struct GnssContext {
    QWidget& window; // the parent of dialogs and menus
    GnssStateController& state;
    GnssSelectionController& selection;
    GnssJobController& jobs;
    GnssRibbon& ribbon;
    GnssPageHost& pages;
    GnssStatusBar& statusBar;
    GnssRequests& requests;
    QObject& controllers; // their parent

    /// Makes `Page(context, arguments...)` and gives it its tab.
    template <class Page, class... Arguments>
    Page& addPage(GnssPageId id, Arguments&&... arguments)
    {
        auto* page = new Page(*this, std::forward<Arguments>(arguments)...);
        pages.add(id, page);
        return *page;
    }

    /// Makes the QObject `Controller(context, arguments...)`. It is deleted after the pages, and
    /// before the controllers that were added earlier.
    template <class Controller, class... Arguments>
    Controller& addController(Arguments&&... arguments)
    {
        auto* controller = new Controller(*this, std::forward<Arguments>(arguments)...);
        controller->setParent(&controllers);
        return *controller;
    }
};

} // namespace DuVazuVa
