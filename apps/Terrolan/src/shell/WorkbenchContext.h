#pragma once

#include "shell/CommandTable.h"
#include "shell/InputRouter.h"
#include "shell/LayerRegistry.h"
#include "shell/Messages.h"
#include "shell/PlaneComparison.h"
#include "shell/Shutdown.h"
#include "shell/UnsavedWork.h"
#include "shell/ViewArea.h"

namespace QxRibbon {
class RibbonWindow;
}

namespace Terrolan {

/// What the workbench's controllers share. It knows none of them, outlives them all, and calls
/// none of their layer, tool or command functions once the shutdown has begun. GUI thread only.
/// docs/workbench.md shows how a controller joins.
struct WorkbenchContext {
    /// Builds docks, status bar, view area and ribbon into the window.
    explicit WorkbenchContext(QxRibbon::RibbonWindow& mainWindow);

    /// The parent of dialogs and further docks.
    QMainWindow& window;
    Messages messages;
    ViewArea views;
    LayerRegistry layers;
    PlaneComparison planes;
    InputRouter input;
    CommandTable commands;
    Shutdown shutdown;
    UnsavedWork unsaved;
};

} // namespace Terrolan
