#pragma once

#include "pointcloud/PointDisplayColors.h"

#include <osg/Geode>
#include <osg/Geometry>

#include <memory>
#include <span>

namespace Terrolan {

using JqAlgorithm::PointColoring;
using JqAlgorithm::PointDisplayAttributes;

/// A new array with a colour for each vertex; empty unless each vertex has its attributes.
osg::ref_ptr<osg::Vec3Array>
BuildPointColorArray(const osg::Vec3Array* positions,
                     std::span<const PointDisplayAttributes> attributes,
                     const PointColoring& coloring, double originZ);

/// Points as float offsets from a display origin, with what it takes to colour them.
struct DisplayPoints {
    osg::ref_ptr<osg::Vec3Array> positions = new osg::Vec3Array;
    std::vector<PointDisplayAttributes> attributes;

    void reserve(std::size_t count);
    void add(const JqDomain::PointCloudPackagePoint& point, const osg::Vec3d& origin);
};

/// A scene node of points with one byte a colour channel. Any thread may make it.
class PointBlockNode {
public:
    /// Its bound is computed here, once. The points are black until `paint`.
    explicit PointBlockNode(osg::Vec3Array* positions);

    osg::Geode* node() const { return m_node; }
    osg::Geometry& geometry() const { return *m_geometry; }

    /// Overwrites the colours with `colorAt(index)`; the vertices aren't sent to the card again.
    void paint(const auto& colorAt)
    {
        const auto byte = [](float channel) {
            return std::uint8_t(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f);
        };
        for (std::size_t i = 0; i < m_colors->size(); ++i) {
            const auto [red, green, blue] = colorAt(i);
            (*m_colors)[i].set(byte(red), byte(green), byte(blue), 255);
        }
        m_colors->dirty();
    }

private:
    osg::ref_ptr<osg::Geode> m_node = new osg::Geode;
    osg::ref_ptr<osg::Geometry> m_geometry = new osg::Geometry;
    osg::ref_ptr<osg::Vec4ubArray> m_colors;
};

/// A parent for blocks. They are drawn however small they get, since together they are the cloud.
osg::ref_ptr<osg::Group> MakePointBlockRoot();

/// The centre of the bounds.
osg::Vec3d DisplayOriginOf(const JqDomain::PointCloudBounds& bounds);

/// What both kinds of cloud hand to a view as arrays: an overview, and perhaps finer points of the
/// whole for a view. Views tell arrays apart by their address, so a change makes new ones.
class PointDisplayArrays {
public:
    explicit PointDisplayArrays(int colorMode = JqAlgorithm::TrueColor) : m_colorMode(colorMode) {}
    virtual ~PointDisplayArrays() = default;

    const JqDomain::PointCloudBounds& bounds() const { return m_bounds; }
    osg::Vec3d displayOrigin() const { return DisplayOriginOf(m_bounds); }
    bool hasRgb() const { return m_hasRgb; }

    void setColorMode(int mode);
    PointColoring coloring() const
    {
        return {m_colorMode, m_hasRgb, m_bounds.minZ, m_bounds.maxZ, m_whiteIntensity};
    }

    /// Of the overview.
    std::uint64_t displayedPointCount() const { return m_overview->points.positions->size(); }
    osg::Vec3Array* overviewPositions() const { return m_overview->points.positions; }
    osg::Vec3Array* overviewColors() const { return m_overview->colors; }
    osg::Vec3Array* viewPositions() const { return m_view->points.positions; }
    osg::Vec3Array* viewColors() const { return m_view->colors; }

protected:
    /// Empties the arrays.
    void describeCloud(const JqDomain::PointCloudBounds& bounds, bool hasRgb);
    /// These are the view's points, too, and decide which intensity is white.
    void setOverview(DisplayPoints points);
    void setViewPoints(DisplayPoints points);
    virtual void rebuildColors();

private:
    struct Set {
        DisplayPoints points;
        osg::ref_ptr<osg::Vec3Array> colors;
    };

    void paint(Set& set) const;

    JqDomain::PointCloudBounds m_bounds;
    bool m_hasRgb = false;
    std::uint16_t m_whiteIntensity = UINT16_MAX;
    int m_colorMode;
    std::shared_ptr<Set> m_overview = std::make_shared<Set>();
    std::shared_ptr<Set> m_view = m_overview;
};

} // namespace Terrolan
