#include "pointcloud/PointPicker.h"

#include <QSizeF>

#include <ranges>

namespace Terrolan {

using namespace JqDomain;

namespace {

/// Squared distances on the screen that differ by no more are equal.
constexpr double Tie = 1e-6;

/// In pixels, from where a click on a drawn point may be.
constexpr double DotRadius = 1.5;

/// Of so many points, the nearer half tells as much.
constexpr std::size_t MostPoints = 1024;

void VisitPoints(const PointCloudSource& source, const PointCloudPackageQueryRequest& query,
                 const PointCloudVisitor& visit, const PointCloudBoxFilter& mayMatter = {})
{
    if (source.visitShownPoints)
        source.visitShownPoints(query.Range(), visit, mayMatter);
    else
        VisitAllPoints(source, query, visit, mayMatter);
}

} // namespace

PointPicker::PointPicker(const osg::Vec2d& underMouse, const osg::Vec2d& underCorner)
    : m_underMouse(underMouse), m_toCorner(underCorner - underMouse)
{
}

PointPicker::PointPicker(const osg::Matrixd& viewProjection, QSizeF viewSize, QPointF mouse,
                         double reach)
    : m_reach(reach), m_farthest(reach * reach)
{
    const double width = viewSize.width(), height = viewSize.height();
    const osg::Vec3d upwards(viewProjection(0, 1), viewProjection(1, 1), viewProjection(2, 1));
    m_pixelsPerMetre = upwards.length() * height / 2;
    const osg::Matrixd square =
        viewProjection *
        osg::Matrixd::translate(1 - 2 * mouse.x() / width, 2 * mouse.y() / height - 1, 0) *
        osg::Matrixd::scale(width / (2 * reach), height / (2 * reach), 1);
    std::copy_n(square.ptr(), 16, m_query.viewProjection.begin());
    m_query.useViewFrustum = true;
    m_query.clipExtent = 1;
}

void PointPicker::search(const PointCloudSource& source, const MapExtent& range)
{
    m_query = m_query.Over(range);
    m_sources.push_back(source);
    const auto volume = JqAlgorithm::PointViewVolume::Of(m_query);
    const auto visit = [&](const PointCloudPackagePoint& point) { consider(volume, point); };
    const auto mayMatter = [&](const PointCloudBounds& box) { return volume.MayTouch(box); };
    VisitPoints(source, m_query, visit, mayMatter);
}

void PointPicker::consider(const JqAlgorithm::PointViewVolume& volume,
                           const PointCloudPackagePoint& point)
{
    osg::Vec2d offset; // as a share of the reach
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
    offset *= m_reach;
    const double distance = offset.length2();
    if (!(distance <= m_farthest))
        return;
    m_points.push_back(
        {{point.x, point.y, point.z}, offset, distance, depth, m_sources.size() - 1});
    if (!m_query.useViewFrustum) {
        m_farthest = std::min(m_farthest, distance + Tie);
    } else if (m_points.size() == MostPoints) {
        const auto middle = m_points.begin() + MostPoints / 2;
        std::ranges::nth_element(m_points, middle, {}, &Candidate::distance);
        m_farthest = middle->distance;
        m_points.erase(middle, m_points.end());
    }
}

/// The nearest to the mouse of the points before that depth.
const PointPicker::Candidate* PointPicker::nearestBefore(double depth) const
{
    const Candidate* nearest = nullptr;
    for (const Candidate& point : m_points) {
        const double farther = nearest ? point.distance - nearest->distance : -1;
        if (point.depth < depth &&
            (farther < -Tie || (farther <= Tie && point.depth < nearest->depth)))
            nearest = &point;
    }
    return nearest;
}

SightLine PointPicker::sightThrough(const osg::Vec2d& offset) const
{
    std::vector<SightLine::Point> points;
    for (const Candidate& point : m_points)
        points.push_back({(point.offset - offset) * (point.depth / m_pixelsPerMetre), point.depth,
                          point.place.z()});
    return SightLine(std::move(points));
}

/// Whether the cloud reaches up to the line of sight where that is so high. On the screen a sparse
/// roof and a gap look the same; but where something was measured from above, no roof is over it.
bool PointPicker::isClosedAt(double height) const
{
    // The mouse is the middle of the frustum.
    const auto& m = m_query.viewProjection;
    const double x = m[8] * height + m[12], y = m[9] * height + m[13];
    const double whole = m[0] * m[5] - m[1] * m[4];
    const osg::Vec2d place((m[4] * y - m[5] * x) / whole, (m[1] * x - m[0] * y) / whole);

    const MapExtent around{place.x(), place.x(), place.y(), place.y()};
    double nearest = HUGE_VAL, top = HUGE_VAL;
    for (double reach = 0.5; reach < 10 && nearest > reach; reach *= 2) {
        const auto query = PointCloudPackageQueryRequest().Over(around.Widened(reach, reach));
        for (const PointCloudSource& source : m_sources)
            VisitPoints(source, query, [&](const PointCloudPackagePoint& point) {
                const double distance = (osg::Vec2d(point.x, point.y) - place).length();
                if (distance < nearest)
                    nearest = distance, top = point.z;
            });
    }
    return top > height - SightLine::LeastGap;
}

/// A dot right under the mouse that no other covers may be seen between leaves. Those are open at
/// about half of their points, a roof only at its edge.
bool PointPicker::isHidden(const Candidate& dot, const SightLine& sight) const
{
    const bool isCovered = std::ranges::any_of(m_points, [&](const Candidate& point) {
        return point.isWithin(2 * DotRadius) && point.depth < dot.depth - SightLine::LeastGap;
    });
    const auto isClosed = [&](double height) { return isClosedAt(height); };
    const double lowest = dot.place.z() + SightLine::LeastGap;
    auto heights = sight.heightsBefore(dot.depth);
    std::erase_if(heights, [=](double height) { return height < lowest; });
    return std::ranges::any_of(heights | std::views::take(3), isClosed) &&
           (isCovered || !dot.isWithin(DotRadius) ||
            2 * std::ranges::count_if(heights, isClosed) > std::ssize(heights));
}

/// The nearest point that no surface hides, or the wire that is drawn over it.
const PointPicker::Candidate* PointPicker::seenByCamera() const
{
    const SightLine sight = sightThrough({});
    const Candidate* seen = nearestBefore(HUGE_VAL);
    while (seen && isHidden(*seen, sight))
        seen = nearestBefore(seen->depth);
    if (!seen)
        return nullptr;

    const Candidate* front = nullptr;
    double before = seen->depth - SightLine::LeastGap;
    for (const Candidate& point : m_points)
        if (point.isWithin(DotRadius) && point.depth < before)
            front = &point, before = point.depth;
    if (front && sightThrough(front->offset).isThinAt(front->depth))
        return front;
    return seen->isWithin(Radius) || !sight.heightsBefore(HUGE_VAL).empty() ? seen : nullptr;
}

double PointPicker::reachForSurface() const
{
    const double found = double(std::max<std::size_t>(m_points.size(), 1));
    return found >= SightLine::Enough ? m_reach
                                      : m_reach * std::sqrt(3 * SightLine::Enough / found);
}

std::optional<PointCloudHit> PointPicker::hit() const
{
    const Candidate* point = m_query.useViewFrustum ? seenByCamera() : nearestBefore(HUGE_VAL);
    if (!point)
        return {};
    const PointCloudSource& source = m_sources[point->source];
    const osg::Vec3d& place = point->place;
    return PointCloudHit{place.x(),   place.y(),       place.z(),   source.id,
                         source.name, point->distance, point->depth};
}

} // namespace Terrolan
