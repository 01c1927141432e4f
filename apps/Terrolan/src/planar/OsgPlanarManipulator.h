#pragma once

#include "planar/MapViewport.h"

#include <QString>
#include <osgGA/CameraManipulator>

namespace Terrolan {

/// "E[min,max] N[min,max]", for the log.
QString DescribeExtent(const MapExtent& extent);

/// The camera of the planar view: a centre and a width on the map. Dragging with the middle button
/// pans and the wheel zooms about the cursor; events count y from the top. The view matrix stays
/// the identity, so the projection alone decides what is seen.
class OsgPlanarManipulator : public osgGA::CameraManipulator {
public:
    MapExtent visibleExtent() const;
    osg::Matrixd computeProjectionMatrix() const;
    double viewWidth() const { return m_viewWidth; }

    /// The window's width divided by its height.
    void setAspectRatio(double ratio);
    /// Shows all of it, with a margin. An extent without area is ignored.
    void setExtent(const MapExtent& extent);
    /// Keeps to the limits of the wheel.
    void lookAt(const osg::Vec2d& centre, double viewWidth);

    using CameraManipulator::handle;
    using CameraManipulator::home;
    bool handle(const osgGA::GUIEventAdapter& event, osgGA::GUIActionAdapter&) override;
    void home(double) override;
    void setByMatrix(const osg::Matrixd& matrix) override;
    void setByInverseMatrix(const osg::Matrixd& matrix) override;
    osg::Matrixd getMatrix() const override { return {}; }
    osg::Matrixd getInverseMatrix() const override { return {}; }

private:
    static constexpr double HomeViewWidth = 1000;

    void pan(const osgGA::GUIEventAdapter& event);
    bool zoom(const osgGA::GUIEventAdapter& event);

    osg::Vec2d m_centre;
    double m_viewWidth = HomeViewWidth;
    double m_aspectRatio = 1;
    bool m_dragging = false;
    osg::Vec2d m_lastPosition;
};

} // namespace Terrolan
