#pragma once

#include <osg/Matrixd>
#include <osg/Node>

#include <optional>

namespace Terrolan {

/// Picks pass through nodes whose mask lacks this bit: labels, lines, markers and points.
inline constexpr osg::Node::NodeMask GroundBit = 1;
inline constexpr osg::Node::NodeMask ShownButNotGround = ~GroundBit;

/// Which ground a question is about.
enum class Ground { Shown, Loaded };

/// What a click means.
struct PickedPoint : osg::Vec3d {
    /// Else the line of sight met nothing, and the point is as high as the view's centre.
    bool isOnSurface = false;
};

/// A line of sight in map coordinates.
struct ViewRay {
    osg::Vec3d origin;
    osg::Vec3d step; ///< for one metre of depth

    /// From the eye through a point of a perspective picture; x and y run from -1 to 1, y upwards.
    /// It doesn't depend on the clipping planes, which move with every frame.
    static ViewRay through(const osg::Matrixd& view, const osg::Matrixd& projection, double x,
                           double y);

    osg::Vec3d at(double depth) const { return origin + step * depth; }
    /// Nothing when that level lies behind the eye or is never reached.
    std::optional<osg::Vec3d> atHeight(double height) const;
    /// The nearest point of a surface or model.
    std::optional<osg::Vec3d> firstHit(osg::Node& scene, Ground ground = Ground::Shown) const;
};

} // namespace Terrolan
