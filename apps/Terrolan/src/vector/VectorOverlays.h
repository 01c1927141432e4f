#pragma once

#include "vector/VectorShapes.h"
#include "view/ViewKind.h"

#include <QObject>

#include <optional>

namespace Terrolan {

class GlobeController;
struct WorkbenchContext;

/// Joins the KML layers and the drawn lines into each view's one overlay, in the order of the
/// planar tree. During the profile mode it leaves the two map views to the profile's band, and
/// fills them again afterwards.
class VectorOverlays : public QObject {
public:
    VectorOverlays(WorkbenchContext& context, GlobeController& globe);

    /// The visible layers, in the order of their loading.
    void setKml(ViewKind view, std::vector<KmlShapes> layers);
    /// A view whose shapes are the same as before is left alone.
    void setDrawn(ViewKind view, DrawnShapes shapes);

    /// A marker of one map view shows in both.
    void showSnapMarker(ViewKind view, const JqDomain::CoordinatePoint& point);
    void hideSnapMarker();

private:
    void refresh(ViewKind view);
    ConstraintOverlayData composeMapOverlay(ViewKind view) const;
    void refreshGlobe();
    void setCursor(ViewKind view, const OverlayCursor& cursor);

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    PerView<std::vector<KmlShapes>> m_kml;
    PerView<DrawnShapes> m_drawn;
    std::optional<ViewKind> m_markedView;
    bool m_profileMode = false;
};

} // namespace Terrolan
