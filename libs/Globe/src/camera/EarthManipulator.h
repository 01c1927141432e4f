#pragma once

#include "geo/Geodesy.h"
#include "tiles/Terrain.h"

#include <QString>
#include <osg/observer_ptr>
#include <osgGA/CameraManipulator>

namespace Globe {

struct Viewpoint {
    QString name;
    /// What is looked at. A height of 0 means on the ground, wherever that turns out to be.
    GeoPoint focalPoint;
    /// Degrees clockwise from north.
    double heading = 0;
    /// Degrees: -90 looks straight down, 0 is level.
    double pitch = -90;
    /// Metres from the eye to the focal point.
    double range = 1e7;
};

/// The globe's camera. The left button pans, the middle one rotates and the space bar goes home.
/// The focal point rises onto the terrain as that loads, and the eye stays above it.
class EarthManipulator : public osgGA::CameraManipulator {
public:
    void setTerrain(const Terrain* terrain) { m_terrain = terrain; }

    const Viewpoint& viewpoint() const { return m_now; }
    /// A flight begins with the next frame, and any input ends it. A viewpoint that isn't valid is
    /// ignored.
    void setViewpoint(const Viewpoint& viewpoint, double seconds = 0);
    bool isFlying() const { return m_flight.has_value(); }
    void setHomeViewpoint(const Viewpoint& viewpoint) { m_home = viewpoint; }

    void setPitchLimits(double lowest, double highest);
    double highestPitch() const { return m_highestPitch; }
    /// A camera that is outside them already stays where it is.
    void setDistanceLimits(double nearest, double farthest);
    double nearestDistance() const { return m_nearest; }

    /// Moves the ground by so many metres to the right and up in the picture.
    void pan(double right, double up);
    /// Radians, added to heading and pitch.
    virtual void rotate(double dx, double dy);
    /// Multiplies the distance. The wheel calls this, and so ends a flight.
    void zoom(double factor);
    /// Puts the focal point onto the ground, and steepens the view until the eye is above it.
    void collisionDetect();
    /// What each frame does, with the viewer's time in seconds.
    void advance(double time);

    osg::Matrixd getMatrix() const override;
    osg::Matrixd getInverseMatrix() const override { return osg::Matrixd::inverse(getMatrix()); }
    void setByMatrix(const osg::Matrixd& matrix) override;
    void setByInverseMatrix(const osg::Matrixd& matrix) override;
    void home(double) override { setViewpoint(m_home); }
    void home(const osgGA::GUIEventAdapter&, osgGA::GUIActionAdapter&) override { home(0); }
    using CameraManipulator::handle;
    bool handle(const osgGA::GUIEventAdapter& event, osgGA::GUIActionAdapter& view) override;

private:
    struct Flight {
        Viewpoint from;
        Viewpoint to;
        double seconds;
        std::optional<double> start;
    };

    void drag(const osgGA::GUIEventAdapter& event, const osg::Vec2d& pixels,
              const osg::Camera* camera);
    double groundAt(const GeoPoint& point) const;

    osg::observer_ptr<const Terrain> m_terrain;
    Viewpoint m_now;
    Viewpoint m_home;
    /// The focal point stays at least this high, as for a model that floats above the ground.
    std::optional<double> m_heldHeight;
    std::optional<Flight> m_flight;
    double m_lowestPitch = -90;
    double m_highestPitch = 0;
    double m_nearest = 1;
    double m_farthest = 1e8;
    osg::Vec2d m_pointer;
};

} // namespace Globe
