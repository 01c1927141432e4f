#include "workbench/WorkbenchViews.h"

#include "projected/Projected3DWidget.h"
#include "shell/ViewArea.h"

namespace Terrolan {

namespace {

void addPlanarView(ViewArea& views)
{
    views.setView(ViewKind::Planar, new ViewWindow);
}

void addProjectedView(ViewArea& views)
{
    auto* view = new Projected3DWidget;
    view->setHoverCallback([&views](double east, double north, double height) {
        views.reportCursor(ViewKind::Projected, east, north, height);
    });
    view->setViewChangedCallback([&views] { views.reportCameraMoved(ViewKind::Projected); });

    ViewHooks hooks;
    hooks.visibleExtent = [view] {
        const auto [west, east, south, north] = view->visibleExtent();
        return GroundExtent{west, east, south, north};
    };
    hooks.followExtent = [view](const GroundExtent& to, int pixels) {
        view->centerOnExtent({to.minEast, to.maxEast, to.minNorth, to.maxNorth}, pixels);
    };
    hooks.refreshReadout = [view] { view->updateHoverPick(); };
    hooks.showPickMarker = [view](const std::optional<JqDomain::CoordinatePoint>& point) {
        const auto at = point.value_or(JqDomain::CoordinatePoint{});
        view->setPickMarker({at.x, at.y, at.z}, point.has_value());
    };
    views.setView(ViewKind::Projected, view, std::move(hooks));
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
