#pragma once

#include <osg/Array>

#include <cstdint>
#include <optional>
#include <vector>

namespace Terrolan {

/// Finds the height of a point cloud at a place, through a grid of 128 x 128 cells. A search looks
/// at no more than 32768 points, however dense the cloud is.
class PointHeightIndex {
public:
    /// The vertices are offsets from `origin`. They are kept, and must not change.
    PointHeightIndex(osg::ref_ptr<const osg::Vec3Array> vertices, const osg::Vec3d& origin);

    /// The height of the point that is nearest in plan, if one lies within the radius.
    std::optional<double> heightNear(double east, double north, double radius) const;
    /// The height of the ground at a place where a surface may lie, too. The cloud counts above it
    /// only where its nearest points are higher all around: not beside a wall or beside the cloud.
    std::optional<double> heightOver(double east, double north,
                                     std::optional<double> surface) const;

private:
    static constexpr int Side = 128;

    int cellAlong(double fromCorner) const;
    int cellOf(const osg::Vec3& vertex) const;
    double spacingAt(int column, int row) const;
    template <class Visit>
    void visitCell(int column, int row, std::uint32_t& budget, const Visit& visit) const;

    osg::ref_ptr<const osg::Vec3Array> m_vertices;
    osg::Vec3d m_origin;
    osg::Vec2d m_corner;
    double m_cellSize = 1;
    std::vector<std::uint32_t> m_cellStarts; // into m_points, and its end
    std::vector<std::uint32_t> m_points;
};

} // namespace Terrolan
