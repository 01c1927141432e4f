#pragma once

#include <osg/Vec2d>

#include <vector>

namespace Terrolan {

/// What a line of sight meets in a cloud, told by the points nearest to it.
class SightLine {
public:
    /// So many points tell.
    static constexpr std::size_t Enough = 48;
    /// What is less in front of a place doesn't hide it.
    static constexpr double LeastGap = 0.5;

    struct Point {
        osg::Vec2d aside; // from the line, in metres
        double depth;
        double height;
    };

    explicit SightLine(std::vector<Point> points);

    /// How high a surface may be that hides what is at that depth, by up to 12 points in front, the
    /// nearest to the line first. Nothing can when they leave a broad strip free.
    std::vector<double> heightsBefore(double depth) const;
    /// Whether what it meets at that depth is as thin as a wire.
    bool isThinAt(double depth) const;

private:
    std::vector<Point> m_points; // the nearest first
    double m_radius = 0;         // within which they lie
};

} // namespace Terrolan
