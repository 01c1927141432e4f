#include "pointcloud/PointPicker.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QSizeF>

namespace Terrolan {

using namespace JqDomain;

namespace {

/// Squared distances on the screen that differ by no more are equal.
constexpr double Tie = 1e-6;

} // namespace

PointPicker::PointPicker(const osg::Vec2d& underMouse, const osg::Vec2d& underCorner)
    : m_underMouse(underMouse), m_toCorner(underCorner - underMouse)
{
}

PointPicker::PointPicker(const osg::Matrixd& viewProjection, QSizeF viewSize, QPointF mouse)
{
    const double width = viewSize.width(), height = viewSize.height();
    const osg::Matrixd square =
        viewProjection *
        osg::Matrixd::translate(1 - 2 * mouse.x() / width, 2 * mouse.y() / height - 1, 0) *
        osg::Matrixd::scale(width / (2 * Radius), height / (2 * Radius), 1);
    std::copy_n(square.ptr(), 16, m_query.viewProjection.begin());
    m_query.useViewFrustum = true;
    m_query.clipExtent = 1;
}

void PointPicker::search(const PointCloudSource& source, const MapExtent& range)
{
    m_query = m_query.Over(range);
    const auto volume = JqAlgorithm::PointViewVolume::Of(m_query);
    const auto visit = [&](const PointCloudPackagePoint& point) {
        consider(source, volume, point);
    };
    const auto mayMatter = [&](const PointCloudBounds& box) { return volume.MayTouch(box); };

    if (source.visitShownPoints) {
        source.visitShownPoints(range, visit, mayMatter);
    } else if (source.store && source.store->IsLoaded()) {
        source.store->VisitPointsInRange(range, visit, mayMatter);
    } else if (!source.packagePath.isEmpty()) {
        m_query.packagePath = ToUtf8StdString(source.packagePath);
        m_query.finestLevelOnly = true;
        if (const auto result = DeVozWorkflow::PointCloudPackageWorkflow::Query(m_query);
            result.success)
            std::ranges::for_each(result.points, visit);
    }
}

void PointPicker::consider(const PointCloudSource& source,
                           const JqAlgorithm::PointViewVolume& volume,
                           const PointCloudPackagePoint& point)
{
    osg::Vec2d offset; // from the mouse, in radii
    double depth = -point.z;
    if (m_query.useViewFrustum) {
        const auto clip = volume.Project(point.x, point.y, point.z);
        if (clip.w <= 0)
            return;
        offset = {clip.x / clip.w, clip.y / clip.w};
        depth = clip.w;
    } else {
        offset = osg::componentDivide(osg::Vec2d(point.x, point.y) - m_underMouse, m_toCorner);
    }
    const double distance = offset.length2() * Radius * Radius;
    if (!(distance <= Radius * Radius))
        return;
    if (m_hit) {
        const double farther = distance - m_hit->screenDistance;
        if (farther > Tie || (farther >= -Tie && depth >= m_hit->depth))
            return;
    }
    m_hit = {point.x, point.y, point.z, source.id, source.name, distance, depth};
}

} // namespace Terrolan
