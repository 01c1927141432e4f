#include "pointcloud/SightLine.h"

#include <osg/Math>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace Terrolan {

namespace {

/// Whether any strip around the line of sight is free, given the direction across it.
bool AnyStrip(const auto& isFree)
{
    constexpr int directions = 32;
    for (int i = 0; i < directions; ++i) {
        const double angle = i * osg::PI / directions;
        if (isFree(osg::Vec2d(std::cos(angle), std::sin(angle))))
            return true;
    }
    return false;
}

} // namespace

SightLine::SightLine(std::vector<Point> points) : m_points(std::move(points))
{
    std::ranges::sort(m_points, {}, [](const Point& point) { return point.aside.length2(); });
    m_points.resize(std::min(m_points.size(), Enough));
    if (!m_points.empty())
        m_radius = m_points.back().aside.length();
}

std::vector<double> SightLine::heightsBefore(double depth) const
{
    std::vector<Point> inFront;
    for (const Point& point : m_points) // the nearer part of a slope isn't in front of the rest
        if (depth - point.depth >= std::max(LeastGap, point.aside.length()))
            inFront.push_back(point);
    const bool isOpen = AnyStrip([&](const osg::Vec2d& across) {
        double left = -m_radius, right = m_radius;
        for (const Point& point : inFront) {
            const double place = point.aside * across;
            if (place < 0)
                left = std::max(left, place);
            else
                right = std::min(right, place);
        }
        return right - left >= m_radius;
    });
    if (isOpen)
        return {};
    std::vector<double> heights;
    for (const Point& point : inFront | std::views::take(12))
        heights.push_back(point.height);
    return heights;
}

/// A strip that has nothing beside it.
bool SightLine::isThinAt(double depth) const
{
    return AnyStrip([&](const osg::Vec2d& across) {
        return std::ranges::none_of(m_points, [&](const Point& point) {
            const double place = std::abs(point.aside * across);
            return std::abs(point.depth - depth) < m_radius && place > m_radius / 5 &&
                   place < m_radius / 2;
        });
    });
}

} // namespace Terrolan
