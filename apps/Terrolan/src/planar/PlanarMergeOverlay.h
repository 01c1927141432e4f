#pragma once

#include "planar/OverlayGeometry.h"

namespace Terrolan {

/// The flight trajectories and the editable polygons of a point-cloud merge in the planar view.
class PlanarMergeOverlay {
public:
    /// Names that aren't one for each line are ignored.
    struct NamedLines {
        std::vector<Polyline> lines;
        std::vector<std::string> names;

        bool isNamed(std::size_t index, const std::string& name) const;
    };

    /// Appends its node to the parent.
    explicit PlanarMergeOverlay(osg::Group& parent);

    void setMergeTrajectories(NamedLines trajectories);
    /// -1 selects nothing. Cheap enough for every step of a drag.
    void setMergeBoundaries(NamedLines polygons, int selectedPolygon, int selectedPolygonVertex);
    void setMergeHighlightName(std::string name, bool byPolygon, bool byTrajectory);
    /// These two show with the next boundaries or highlight.
    void setMergeDragging(bool dragging);
    void setMergeCursor(const osg::Vec3d& position, bool shown);

private:
    void rebuildTrajectories() const;
    void rebuildMergeBoundaryOverlay();
    void rebuildLines(OverlayBuilder builder) const;
    void rebuildMarkers(OverlayBuilder builder) const;

    NamedLines m_trajectories;
    NamedLines m_polygons;
    std::string m_highlightedTrajectory;
    std::string m_highlightedPolygon;
    int m_selectedPolygon = -1;
    int m_selectedVertex = -1;
    bool m_dragging = false;
    OverlayCursor m_cursor;

    LocalGeometry m_flown{"PlanarMergeTrajectoryOverlay", "PlanarMergeTrajectory"};
    LocalGeometry m_boundaries{"PlanarMergeBoundaryOverlay", "PlanarMergeBoundary"};
    osg::ref_ptr<osg::Geometry> m_markers = MakeOverlayGeometry();
};

} // namespace Terrolan
