#pragma once

#include "view/ConstraintOverlayData.h"

#include <osg/Geode>
#include <osg/Geometry>
#include <osg/MatrixTransform>

namespace Terrolan {

/// The vector overlay of the projected view, drawn over everything else and ignored by picks. What
/// follows the mouse has a small geometry of its own, so a cursor move doesn't rebuild the lines.
class ProjectedConstraintLines {
public:
    ProjectedConstraintLines();

    osg::Node* node() const { return m_transform; }
    const ConstraintOverlayData& constraintOverlay() const { return m_data; }

    void setConstraintLines(std::vector<Polyline> polylines, std::vector<osg::Vec3d> points,
                            std::vector<ConstraintLabel> labels, Polyline drawingPath,
                            int selectedLine, int selectedVertex);
    void setConstraintLineColor(const osg::Vec4f& color);
    void setConstraintLinesVisible(bool visible);
    void setConstraintCursor(const osg::Vec3d& position, bool shown);
    /// The cursor's cross keeps its size on the screen.
    void setUnitsPerPixel(double unitsPerPixel);

private:
    bool updateConstraintOrigin(const osg::Vec3d& position);
    const Polyline* selectedLine() const;
    void rebuildLines();
    void rebuildLabels();
    void rebuildOverlay();

    ConstraintOverlayData m_data;
    osg::Vec3d m_origin;
    double m_unitsPerPixel = 0;
    osg::ref_ptr<osg::MatrixTransform> m_transform = new osg::MatrixTransform;
    osg::ref_ptr<osg::Geometry> m_lines = new osg::Geometry;
    osg::ref_ptr<osg::Geometry> m_overlay = new osg::Geometry;
    osg::ref_ptr<osg::Geode> m_labels = new osg::Geode;
};

} // namespace Terrolan
