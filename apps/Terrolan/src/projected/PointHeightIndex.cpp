#include "projected/PointHeightIndex.h"

#include <osg/BoundingBox>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Terrolan {

namespace {

constexpr int MaxPointsSearched = 32768;
/// In metres. Even in a dense cloud a point counts so far around: it has small gaps.
constexpr double LeastReach = 0.5;

bool HasPlace(const osg::Vec3& vertex)
{
    return std::isfinite(vertex.x()) && std::isfinite(vertex.y());
}

} // namespace

PointHeightIndex::PointHeightIndex(osg::ref_ptr<const osg::Vec3Array> vertices,
                                   const osg::Vec3d& origin)
    : m_vertices(std::move(vertices)), m_origin(origin), m_cellStarts(Side * Side + 1)
{
    osg::BoundingBox box;
    for (const osg::Vec3& vertex : *m_vertices)
        if (HasPlace(vertex))
            box.expandBy(vertex.x(), vertex.y(), 0);
    if (!box.valid())
        return;
    m_corner.set(box.xMin(), box.yMin());
    m_cellSize = std::max({box.xMax() - m_corner.x(), box.yMax() - m_corner.y(), 1.0}) / Side;

    for (const osg::Vec3& vertex : *m_vertices)
        if (HasPlace(vertex))
            ++m_cellStarts[cellOf(vertex) + 1];
    std::partial_sum(m_cellStarts.begin(), m_cellStarts.end(), m_cellStarts.begin());
    m_points.resize(m_cellStarts.back());
    auto next = m_cellStarts;
    for (std::uint32_t i = 0; i < m_vertices->size(); ++i)
        if (const osg::Vec3& vertex = (*m_vertices)[i]; HasPlace(vertex))
            m_points[next[cellOf(vertex)]++] = i;
}

int PointHeightIndex::cellAlong(double fromCorner) const
{
    return int(std::clamp(fromCorner / m_cellSize, 0.0, Side - 1.0));
}

int PointHeightIndex::cellOf(const osg::Vec3& vertex) const
{
    return cellAlong(vertex.y() - m_corner.y()) * Side + cellAlong(vertex.x() - m_corner.x());
}

/// How far apart the points are around there.
double PointHeightIndex::spacingAt(int column, int row) const
{
    for (int reach = 0; reach < Side; reach = 2 * reach + 1) {
        const int west = std::max(column - reach, 0), east = std::min(column + reach, Side - 1);
        const int south = std::max(row - reach, 0), north = std::min(row + reach, Side - 1);
        std::uint32_t count = 0;
        for (int i = south; i <= north; ++i)
            count += m_cellStarts[i * Side + east + 1] - m_cellStarts[i * Side + west];
        if (count >= 4)
            return m_cellSize * std::sqrt((east - west + 1.0) * (north - south + 1) / count);
    }
    return Side * m_cellSize;
}

template <class Visit>
void PointHeightIndex::visitCell(int column, int row, std::uint32_t& budget,
                                 const Visit& visit) const
{
    if (column < 0 || column >= Side || row < 0 || row >= Side)
        return;
    const std::uint32_t first = m_cellStarts[row * Side + column];
    const std::uint32_t count = std::min(m_cellStarts[row * Side + column + 1] - first, budget);
    budget -= count;
    for (std::uint32_t i = first; i < first + count; ++i)
        visit((*m_vertices)[m_points[i]]);
}

std::optional<double> PointHeightIndex::heightOver(double east, double north,
                                                   std::optional<double> surface) const
{
    const osg::Vec2d place(east - m_origin.x(), north - m_origin.y());
    if (m_points.empty() || !place.valid())
        return surface;
    const double fromWest = place.x() - m_corner.x(), fromSouth = place.y() - m_corner.y();
    // Points that lie at random leave no quarter of this circle empty, nor all of one half as wide.
    const double radius =
        std::max(4 * spacingAt(cellAlong(fromWest), cellAlong(fromSouth)), 2 * LeastReach);
    struct Point {
        double distance2 = HUGE_VAL;
        double height = 0;
    } quarters[4]; // the nearest in each
    std::uint32_t budget = MaxPointsSearched;
    const auto look = [&](const osg::Vec3& vertex) {
        const osg::Vec2d away = osg::Vec2d(vertex.x(), vertex.y()) - place;
        Point& nearest = quarters[(away.x() < 0) + 2 * (away.y() < 0)];
        if (away.length2() <= radius * radius && away.length2() < nearest.distance2)
            nearest = {away.length2(), vertex.z() + m_origin.z()};
    };
    for (int row = cellAlong(fromSouth - radius); row <= cellAlong(fromSouth + radius); ++row)
        for (int i = cellAlong(fromWest - radius); i <= cellAlong(fromWest + radius); ++i)
            visitCell(i, row, budget, look);

    const Point& nearest = *std::ranges::min_element(quarters, {}, &Point::distance2);
    const auto isAbove = [&](const Point& point) {
        return point.distance2 < HUGE_VAL && point.height > *surface;
    };
    const bool counts =
        surface ? std::ranges::all_of(quarters, isAbove)
                : nearest.distance2 <= radius * radius / 4 && std::isfinite(nearest.height);
    return counts ? std::optional(nearest.height) : surface;
}

std::optional<double> PointHeightIndex::heightNear(double east, double north, double radius) const
{
    const osg::Vec2d place(east - m_origin.x(), north - m_origin.y());
    if (m_points.empty() || !place.valid() || !std::isfinite(radius) || radius <= 0)
        return {};

    const osg::Vec3* nearest = nullptr;
    double reach2 = radius * radius;
    std::uint32_t budget = MaxPointsSearched;
    const auto searchCell = [&](int column, int row) {
        visitCell(column, row, budget, [&](const osg::Vec3& vertex) {
            const double distance2 = (osg::Vec2d(vertex.x(), vertex.y()) - place).length2();
            if (nearest ? distance2 < reach2 : distance2 <= reach2) {
                reach2 = distance2;
                nearest = &vertex;
            }
        });
    };

    const int column = cellAlong(place.x() - m_corner.x());
    const int row = cellAlong(place.y() - m_corner.y());
    searchCell(column, row);
    // No point of a ring is nearer than the width of the rings inside it.
    for (int ring = 1; ring < Side && budget && (ring - 1) * m_cellSize <= std::sqrt(reach2);
         ++ring) {
        for (int i = -ring; i <= ring; ++i) {
            searchCell(column + i, row - ring);
            searchCell(column + i, row + ring);
        }
        for (int i = 1 - ring; i < ring; ++i) {
            searchCell(column - ring, row + i);
            searchCell(column + ring, row + i);
        }
    }
    if (!nearest || !std::isfinite(nearest->z()))
        return {};
    return nearest->z() + m_origin.z();
}

} // namespace Terrolan
