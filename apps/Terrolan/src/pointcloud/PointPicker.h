#pragma once

#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointCloudSource.h"
#include "pointcloud/PointViewVolume.h"
#include "pointcloud/SightLine.h"
#include "shell/InputRouter.h"

#include <osg/Matrixd>

namespace Terrolan {

/// One search for the cloud point that is seen under the mouse, over any number of sources.
/// On a map that is the point nearest to the mouse; of equally near ones the highest, then the one
/// found first. A camera also shows points behind a roof, a tree or a wire; of those it takes none.
/// It needs no window and reports no errors: a source that can't be read has no points.
class PointPicker {
public:
    /// In logical pixels. A point at just this distance is still found.
    static constexpr double Radius = 8;

    /// For a map: what lies under the mouse, and what lies `Radius` to the right and below it.
    PointPicker(const osg::Vec2d& underMouse, const osg::Vec2d& underCorner);
    /// For a camera, whose matrix takes map coordinates to clip space. It looks `reach` pixels
    /// around.
    PointPicker(const osg::Matrixd& viewProjection, QSizeF viewSize, QPointF mouse,
                double reach = Radius);

    /// `range` must hold all of the source that can be near the mouse.
    void search(const PointCloudSource& source, const JqDomain::MapExtent& range);
    /// Farther away than `Radius` only on a surface under the mouse.
    std::optional<PointCloudHit> hit() const;
    /// How far around a new search must look for a surface whose points lie farther apart.
    double reachForSurface() const;

private:
    struct Candidate {
        osg::Vec3d place;
        osg::Vec2d offset;   // from the mouse, in pixels
        double distance = 0; // its square
        double depth = 0;
        std::size_t source = 0;

        bool isWithin(double pixels) const { return distance <= pixels * pixels; }
    };

    void consider(const JqAlgorithm::PointViewVolume& volume,
                  const JqDomain::PointCloudPackagePoint& point);
    const Candidate* nearestBefore(double depth) const;
    const Candidate* seenByCamera() const;
    bool isHidden(const Candidate& dot, const SightLine& sight) const;
    SightLine sightThrough(const osg::Vec2d& offset) const;
    bool isClosedAt(double height) const;

    double m_reach = Radius;
    double m_farthest = Radius * Radius; // squared, at which a point still matters
    double m_pixelsPerMetre = 0;         // at the depth 1
    /// With a camera, its frustum is the square around the mouse.
    JqDomain::PointCloudPackageQueryRequest m_query;
    osg::Vec2d m_underMouse;
    osg::Vec2d m_toCorner;
    std::vector<PointCloudSource> m_sources;
    std::vector<Candidate> m_points;
};

} // namespace Terrolan
