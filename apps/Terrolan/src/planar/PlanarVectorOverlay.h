#pragma once

#include "planar/MapViewport.h"
#include "planar/OverlayGeometry.h"

#include <osg/Camera>

namespace Terrolan {

/// Lines, points, labels, vertex editing, the cursor and the building outlines of the planar view.
/// They are drawn in map space and, but for the labels, once more in window pixels on top of
/// everything. The window-pixel overlay shows every change at the next frame.
class PlanarVectorOverlay {
public:
    /// Appends its nodes to the parent.
    explicit PlanarVectorOverlay(osg::Group& parent);

    /// All that the five setters below set, and the draw order, with one rebuild.
    void setConstraintOverlay(ConstraintOverlayData data);
    const ConstraintOverlayData& constraintOverlay() const { return m_data; }

    void setConstraintLines(std::vector<Polyline> polylines, std::vector<osg::Vec3d> points,
                            std::vector<ConstraintLabel> labels, Polyline drawingPath,
                            int selectedLine, int selectedVertex);
    void setConstraintLineColor(const osg::Vec4f& color);
    void setConstraintLinesVisible(bool visible);
    /// These two reach map space only with the next lines or colour.
    void setConstraintEditSegment(const osg::Vec3d& start, const osg::Vec3d& end, bool active);
    void setConstraintCursor(const osg::Vec3d& position, bool shown);

    /// Footprints are closed, walls open. A new result is visible.
    void setBuildingExtractionResult(std::vector<Polyline> footprints, std::vector<Polyline> walls);
    void setBuildingExtractionResultVisible(bool visible);
    void setBuildingSelectionPolygon(Polyline polygon, Polyline preview, bool closed);
    void clearBuildingSelectionPolygon();

    /// Before every frame; rebuilds only what has changed.
    void updateScreenOverlay(const MapViewport& viewport);

private:
    const Polyline* selectedLine() const { return ItemAt(m_data.polylines, m_data.selectedLine); }

    void addPolylines(OverlayBuilder& builder) const;
    void addPoints(OverlayBuilder& builder) const;
    void addEditHighlight(OverlayBuilder& builder) const;
    void addSelectedVertices(OverlayBuilder& builder) const;
    void addBuildings(OverlayBuilder& builder) const;
    void addSelection(OverlayBuilder& builder) const;

    void rebuildConstraintOverlay();
    void rebuildConstraintLabels(const osg::Vec2d& origin);
    void rebuildBuildingOverlay();
    OverlayBuilder screenBuilder() const;
    void rebuildScreenOverlay();
    void rebuildScreenMarkers();
    void updateScreenOverlayVisibility();

    ConstraintOverlayData m_data;
    std::vector<Polyline> m_footprints;
    std::vector<Polyline> m_walls;
    bool m_buildingResultVisible = true;
    Polyline m_selectionPolygon;
    Polyline m_selectionPreview;
    bool m_selectionClosed = false;

    LocalGeometry m_buildings{"PlanarBuildingExtractionOverlay", "PlanarBuildingFootprints"};
    LocalGeometry m_constraints{"PlanarConstraintLineOverlay", "PlanarConstraintLines"};
    osg::ref_ptr<osg::Geode> m_labels = new osg::Geode;
    std::vector<ConstraintLabel> m_shownLabels; // one for each of its texts
    osg::ref_ptr<osg::Camera> m_screenCamera = new osg::Camera;
    osg::ref_ptr<osg::Geometry> m_screenGeometry = MakeOverlayGeometry();
    osg::ref_ptr<osg::Geometry> m_screenMarkers = MakeOverlayGeometry();
    MapViewport m_viewport;
    bool m_screenStale = true;
    bool m_markersStale = true;
};

} // namespace Terrolan
