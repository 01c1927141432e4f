#pragma once

#include "raster/RasterGeometry.h"

#include <osg/BoundingBox>
#include <osgGA/CameraManipulator>

#include <functional>
#include <optional>

namespace Terrolan {

/// A camera that orbits a centre in projected coordinates (east, north, height). The left button
/// pans, the middle one turns, and the wheel zooms while the centre takes the height of the ground
/// under the cursor. It starts 1000 m above (0, 0, 0), north up.
///
/// Events must arrive with y counted from the top. The viewer flips y once, so a window queues
/// them with y counted from the bottom.
class Projected3DManipulator : public osgGA::CameraManipulator {
public:
    static constexpr double FieldOfView = 30;

    /// Takes a point in device pixels, y from the bottom.
    using GroundHeightCallback = std::function<double(double x, double y)>;

    osg::Vec3d center() const { return m_pose.center; }
    osg::Vec2d centerXY() const { return {m_pose.center.x(), m_pose.center.y()}; }
    double distance() const { return m_pose.distance; }

    /// The ground size of one pixel at the centre.
    double unitsPerPixel(double viewportHeight, double fieldOfView = FieldOfView) const;
    /// What the camera would see looking straight down, north up.
    JqDomain::MapExtent visibleExtent(double viewportWidth, double viewportHeight) const;
    /// The box around all that a perspective camera sees at the centre's height and at two more.
    std::optional<JqDomain::MapExtent> computeGroundFootprint(const osg::Camera& camera,
                                                              double height1, double height2) const;

    /// Moves the centre and takes that scale, unless it isn't positive.
    void lookAtWidth(const osg::Vec3d& center, double unitsPerPixel, double viewportHeight,
                     double fieldOfView = FieldOfView);
    /// Takes, also for `home`, the distance at which `extentWidth` spans `pixelWidth` pixels.
    void fitDistance(double extentWidth, double pixelWidth, double viewportHeight,
                     double fieldOfView = FieldOfView);
    /// Looks straight down on the whole box, and makes that the home.
    void setHomeFromBounds(const osg::BoundingBoxd& box);

    /// Asked when the wheel turns over no geometry.
    void setGroundHeightCallback(GroundHeightCallback callback);

    bool handle(const osgGA::GUIEventAdapter& event, osgGA::GUIActionAdapter& actions) override;
    void setByMatrix(const osg::Matrixd& matrix) override;
    void setByInverseMatrix(const osg::Matrixd& matrix) override;
    osg::Matrixd getMatrix() const override;
    osg::Matrixd getInverseMatrix() const override;
    void setNode(osg::Node* node) override { m_node = node; }
    const osg::Node* getNode() const override { return m_node; }
    osg::Node* getNode() override { return m_node; }
    void home(double) override { m_pose = m_home; }
    void home(const osgGA::GUIEventAdapter&, osgGA::GUIActionAdapter&) override { home(0); }

protected:
    using CameraManipulator::handle;

private:
    struct Pose {
        osg::Vec3d center;
        double distance = 1000;
        double headingRad = 0;       // 0: the eye is south of the centre
        double pitchRad = osg::PI_2; // of the eye above the centre's level
    };
    enum class Drag { None, Rotate, Pan };

    bool beginDrag(const osgGA::GUIEventAdapter& event);
    void rotate(osg::Vec2 pixels);
    void pan(osg::Vec2 pixels, double viewportHeight);
    void followGround(const osgGA::GUIEventAdapter& event, osgGA::GUIActionAdapter& actions);
    void zoom(const osgGA::GUIEventAdapter& event);

    Pose m_pose;
    Pose m_home;
    osg::ref_ptr<osg::Node> m_node;
    GroundHeightCallback m_groundHeight;
    Drag m_drag = Drag::None;
    osg::Vec2 m_lastPosition;
};

} // namespace Terrolan
