#pragma once

#include "view/ConstraintOverlayData.h"

#include <osg/Geode>
#include <osg/Geometry>
#include <osg/MatrixTransform>
#include <osg/Program>

// What the overlays of the planar view share.
namespace Terrolan {

/// Draws vertex colours, and points of the size "uPointSize".
osg::Program* OverlayPointProgram();
/// Coloured points without depth test, over rasters and models.
void ApplyOverlayPointState(osg::StateSet& state, float pointSize);
/// The same for lines and points in a later render bin.
void ApplyOverlayLineState(osg::StateSet& state, int renderBin, float lineWidth, float pointSize);

osg::ref_ptr<osg::Geometry> MakeOverlayGeometry();

/// One geometry whose vertices are offsets from an origin, which its transform holds in double
/// precision: floats have steps of metres at map coordinates.
struct LocalGeometry {
    LocalGeometry(const char* transformName, const char* geodeName);
    void setOrigin(const osg::Vec2d& origin) const;

    const osg::ref_ptr<osg::MatrixTransform> transform = new osg::MatrixTransform;
    const osg::ref_ptr<osg::Geode> geode = new osg::Geode;
    const osg::ref_ptr<osg::Geometry> geometry = MakeOverlayGeometry();
};

/// The middle of the finite points that it was given; (0, 0) without any.
class LocalOrigin {
public:
    void add(const osg::Vec3d& point);
    void add(const Polyline& points);
    void add(const std::vector<Polyline>& lines);
    osg::Vec2d value() const;

private:
    osg::BoundingBoxd m_box;
};

namespace OverlayColor {
inline const osg::Vec4f Selected(1, 0.88f, 0.08f, 1);
inline const osg::Vec4f EditHighlight(1, 0, 0, 1);
inline const osg::Vec4f Cursor(1, 0.55f, 0, 1);

inline osg::Vec4f SelectedVertex(const OverlayCursor& cursor)
{
    return cursor.shown ? osg::Vec4f(1, 0.75f, 0, 1) : osg::Vec4f(0, 0.85f, 1, 1);
}
} // namespace OverlayColor

/// Collects coloured segments and points in runs, which are drawn in the order of their keys.
/// A map point becomes the vertex ((x, y) - origin) * scale at the height `z`; whatever has a
/// coordinate that isn't finite is left out.
class OverlayBuilder {
public:
    OverlayBuilder(const osg::Vec2d& origin, float z, const osg::Vec2d& scale = {1, 1});

    void addPoint(const osg::Vec3d& point, const osg::Vec4f& color);
    void addSegment(const osg::Vec3d& from, const osg::Vec3d& to, const osg::Vec4f& color);
    void addLine(const Polyline& line, const osg::Vec4f& color, bool closed = false);
    /// The radius is in the units of the vertices.
    void addCircle(const osg::Vec3d& centre, float radius, const osg::Vec4f& color);
    /// The segments at one vertex. A ring consists of the line's first `ringSize` vertices; 0 means
    /// an open line.
    void addEditHighlight(const Polyline& line, int vertex, int ringSize);

    /// What was added since the last run becomes one of GL_LINES or GL_POINTS.
    void endRun(GLenum mode, int key = 0);
    /// Replaces the geometry's arrays and primitive sets; neighbouring runs share a set.
    void applyTo(osg::Geometry& geometry);

private:
    struct OverlayPrimitiveRange {
        int key;
        GLenum mode;
        int first;
        int count;
    };

    osg::Vec3f place(const osg::Vec3d& point) const;
    void append(const osg::Vec3f& vertex, const osg::Vec4f& color);

    osg::Vec2d m_origin;
    osg::Vec2d m_scale;
    float m_z;
    osg::ref_ptr<osg::Vec3Array> m_vertices = new osg::Vec3Array;
    osg::ref_ptr<osg::Vec4Array> m_colors = new osg::Vec4Array;
    std::vector<OverlayPrimitiveRange> m_runs;
    int m_runStart = 0;
};

} // namespace Terrolan
