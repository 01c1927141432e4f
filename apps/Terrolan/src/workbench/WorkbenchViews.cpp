#include "workbench/WorkbenchViews.h"

#include "globe/osgQOpenGLWidget.h"
#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "shell/ViewArea.h"

namespace Terrolan {

namespace {

void AddPlanarView(ViewArea& views)
{
    auto* planar = new OsgPlanarWidget;
    planar->setCursorMovedCallback([&views](double east, double north) {
        views.reportCursor(ViewKind::Planar, east, north, std::nullopt);
    });
    planar->setViewChangedCallback([&views] { views.reportCameraFollowed(ViewKind::Planar); });

    ViewHooks hooks;
    hooks.visibleExtent = [planar] { return planar->visibleExtent(); };
    hooks.followExtent = [planar](const MapExtent& extent, int pixels) {
        planar->centerOnExtent(extent, pixels);
    };
    hooks.showPickMarker = [planar](const std::optional<JqDomain::CoordinatePoint>& point) {
        const auto [x, y, z] = point.value_or(JqDomain::CoordinatePoint());
        planar->scene().vectors().setConstraintCursor({x, y, z}, point.has_value());
        planar->update();
    };
    views.setView(ViewKind::Planar, planar, std::move(hooks));
}

void AddProjectedView(ViewArea& views)
{
    auto* view = new Projected3DWidget;
    view->setHoverCallback([&views](double east, double north, double height) {
        views.reportCursor(ViewKind::Projected, east, north, height);
    });
    view->setViewChangedCallback([&views] { views.reportCameraFollowed(ViewKind::Projected); });

    ViewHooks hooks;
    hooks.visibleExtent = [view] { return view->visibleExtent(); };
    hooks.followExtent = [view](const MapExtent& to, int pixels) {
        view->centerOnExtent(to, pixels);
    };
    hooks.refreshReadout = [view] { view->updateHoverPick(); };
    hooks.showPickMarker = [view](const std::optional<JqDomain::CoordinatePoint>& point) {
        const auto at = point.value_or(JqDomain::CoordinatePoint{});
        view->setPickMarker({at.x, at.y, at.z}, point.has_value());
    };
    views.setView(ViewKind::Projected, view, std::move(hooks));
}

void AddGlobeView(ViewArea& views)
{
    views.setView(ViewKind::Globe, new osgQOpenGLWidget);
}

} // namespace

void AddWorkbenchViews(ViewArea& views)
{
    AddPlanarView(views);
    AddProjectedView(views);
    AddGlobeView(views);
}

} // namespace Terrolan
