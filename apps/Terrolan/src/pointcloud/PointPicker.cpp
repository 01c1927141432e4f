#include "pointcloud/PointPicker.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QSizeF>

namespace Terrolan {

using namespace JqDomain;

namespace {

/// Squared distances on the screen that differ by no more are equal.
constexpr double Tie = 1e-6;

/// So many points, those nearest to the line of sight, tell what is in front.
constexpr std::ptrdiff_t MostForSurface = 64;
/// In pixels, of a point as it is drawn. It covers at least so much around itself.
constexpr double DotRadius = 1;

/// The usual distance between a point and its third neighbour, which is about their spacing. A few
/// of them tell.
template <class Points>
double SpacingOf(const Points& points)
{
    std::vector<double> apart(points.size()), thirds;
    const auto middleOf = [](std::vector<double>& values, std::size_t place) {
        const auto middle = values.begin() + long(std::min(place, values.size() - 1));
        std::ranges::nth_element(values, middle);
        return *middle;
    };
    for (std::size_t i = 0; i < points.size(); i += 4) {
        std::ranges::transform(points, apart.begin(), [&](const auto* other) {
            return (other->place - points[i]->place).length2();
        });
        thirds.push_back(middleOf(apart, 3));
    }
    return std::sqrt(middleOf(thirds, thirds.size() / 2));
}

/// A bit for each direction in which a point lies no farther from the mouse than it covers. Points
/// that have all bits together surround the mouse.
std::uint64_t DirectionsCovered(const osg::Vec2d& offset, double radius)
{
    static const auto directions = [] {
        std::array<osg::Vec2d, 64> all;
        for (std::size_t i = 0; i < all.size(); ++i)
            all[i].set(std::cos(i * osg::PI / 32), std::sin(i * osg::PI / 32));
        return all;
    }();
    std::uint64_t covered = 0;
    for (std::size_t i = 0; i < directions.size(); ++i)
        covered |= std::uint64_t(directions[i] * offset <= radius) << i;
    return covered;
}

} // namespace

PointPicker::PointPicker(const osg::Vec2d& underMouse, const osg::Vec2d& underCorner)
    : m_underMouse(underMouse), m_toCorner(underCorner - underMouse)
{
}

PointPicker::PointPicker(const osg::Matrixd& viewProjection, QSizeF viewSize, QPointF mouse,
                         double reach)
    : m_reach(reach)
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
    m_sources.emplace_back(source.id, source.name);
    const auto volume = JqAlgorithm::PointViewVolume::Of(m_query);
    const auto visit = [&](const PointCloudPackagePoint& point) { consider(volume, point); };
    const auto mayMatter = [&](const PointCloudBounds& box) {
        return !isOverfull() && volume.MayTouch(box);
    };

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
    if (!(distance <= m_reach * m_reach))
        return;
    m_points.push_back(
        {{point.x, point.y, point.z}, offset, distance, depth, m_sources.size() - 1});
}

/// From where on the frontmost surface under the mouse hides everything; without one, nowhere.
/// Each point covers half a spacing around itself, at least what is drawn of it. Those up to two
/// spacings from a place on the line of sight are one surface there when they surround it and one
/// of them is near. So a wire hides no more than itself, and a yard or the gap between two wires
/// stays open.
double PointPicker::depthOfSurface() const
{
    std::vector<const Candidate*> points;
    for (const Candidate& point : m_points)
        points.push_back(&point);
    if (std::ssize(points) > MostForSurface) {
        // The line of sight is nearer to far points than it seems on the screen.
        std::ranges::nth_element(points, points.begin() + MostForSurface, {},
                                 [](auto* p) { return p->distance * p->depth * p->depth; });
        points.resize(MostForSurface);
    }
    std::ranges::sort(points, {}, &Candidate::depth);

    struct Seen {
        double depth;
        double aside; // in metres from the line of sight
        double dot;   // in metres
        std::uint64_t covered;
    };
    std::vector<Seen> fromFront;
    const double spacing = SpacingOf(points);
    for (const Candidate* point : points) {
        const double pixels = m_pixelsPerMetre / point->depth;
        fromFront.push_back(
            {point->depth, std::sqrt(point->distance) / pixels, DotRadius / pixels,
             DirectionsCovered(point->offset, std::max(spacing / 2 * pixels, DotRadius))});
    }
    for (const auto& [depth, aside, dot, _] : fromFront) {
        if (aside > std::max(spacing, dot))
            continue;
        const double reach = std::max(2 * spacing, dot);
        std::uint64_t covered = 0;
        for (const Seen& point : fromFront)
            if (std::hypot(point.aside, point.depth - depth) <= reach)
                covered |= point.covered;
        if (covered == UINT64_MAX)
            return depth + 2 * std::max(reach, 2 * dot); // the rest of the surface is not hidden
    }
    return HUGE_VAL;
}

double PointPicker::reachForSurface() const
{
    constexpr double enough = 128;
    const double count = double(m_points.size());
    return count >= enough ? m_reach
                           : std::clamp(m_reach * std::sqrt(2 * enough / std::max(count, 1.0)),
                                        4 * m_reach, 16 * m_reach);
}

bool PointPicker::isOverfull() const
{
    return m_reach > Radius && m_points.size() > 10'000;
}

std::optional<PointCloudHit> PointPicker::hit() const
{
    const double deepest =
        m_query.useViewFrustum && !m_points.empty() ? depthOfSurface() : HUGE_VAL;
    const Candidate* nearest = nullptr;
    for (const Candidate& point : m_points) {
        const double farther = nearest ? point.distance - nearest->distance : -1;
        if (point.depth <= deepest &&
            (farther < -Tie || (farther <= Tie && point.depth < nearest->depth)))
            nearest = &point;
    }
    if (!nearest || (deepest == HUGE_VAL && nearest->distance > Radius * Radius))
        return {};
    const auto& [id, name] = m_sources[nearest->source];
    const osg::Vec3d& place = nearest->place;
    return PointCloudHit{place.x(), place.y(),         place.z(),     id,
                         name,      nearest->distance, nearest->depth};
}

} // namespace Terrolan
