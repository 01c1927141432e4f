#include "workbench/WorkbenchViews.h"

#include "shell/ViewArea.h"

namespace Terrolan {

namespace {

void addPlanarView(ViewArea& views)
{
    views.setView(ViewKind::Planar, new ViewWindow);
}

void addProjectedView(ViewArea& views)
{
    views.setView(ViewKind::Projected, new ViewWindow);
}

void addGlobeView(ViewArea& views)
{
    views.setView(ViewKind::Globe, new ViewWindow);
}

} // namespace

void addWorkbenchViews(ViewArea& views)
{
    addPlanarView(views);
    addProjectedView(views);
    addGlobeView(views);
}

} // namespace Terrolan
