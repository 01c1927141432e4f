#pragma once

#include "projected/Projected3DManipulator.h"
#include "projected/ProjectedImageLayers.h"
#include "projected/ProjectedPointClouds.h"
#include "projected/ViewRay.h"

#include <QPointF>
#include <QSizeF>

namespace Terrolan {

/// Where things are in the projected view, for one moment of its camera. Positions are pixels of a
/// window of `size`, y from the top. `Projected3DWidget` describes the operations.
class ProjectedPicking {
public:
    ProjectedPicking(const Projected3DManipulator& manipulator, QSizeF size, osg::Node& models,
                     ProjectedImageLayers& images, ProjectedPointClouds& clouds);

    osg::Matrixd viewProjection() const { return m_view * m_projection; }
    /// Evenly spread, the edges included.
    std::vector<ViewRay> raysOverView() const;

    /// While `dragging`, a point cloud that would first need a new index is left out.
    std::optional<PickedPoint> pick(QPointF position, bool dragging) const;
    /// Of surfaces and models alone.
    std::optional<osg::Vec3d> firstHit(QPointF position) const;
    /// Where the line of sight comes down to that height.
    std::optional<osg::Vec3d> atHeight(QPointF position, double height) const;
    std::optional<double> groundHeight(double east, double north, Ground ground) const;
    /// Of surfaces and models alone.
    std::optional<double> surfaceHeight(double east, double north, Ground ground) const;
    /// Of the point cloud under that position, else of the camera's centre.
    double pivotHeightAt(QPointF position) const;
    std::optional<JqDomain::MapExtent> squareGroundBounds(QPointF center, double halfSize,
                                                          double minHeight, double maxHeight) const;
    std::optional<JqDomain::MapExtent> footprint(double height1, double height2) const;

private:
    ViewRay rayThrough(QPointF position) const;
    std::optional<PickedPoint> onCenterLevel(QPointF position, bool snapToClouds) const;

    const Projected3DManipulator& m_manipulator;
    QSizeF m_size;
    osg::Node& m_models;
    ProjectedImageLayers& m_images;
    ProjectedPointClouds& m_clouds;
    osg::Matrixd m_view;
    osg::Matrixd m_projection;
};

} // namespace Terrolan
