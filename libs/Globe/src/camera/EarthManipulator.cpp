#include "camera/EarthManipulator.h"

#include <osg/View>

namespace Globe {

namespace {

using Event = osgGA::GUIEventAdapter;

constexpr double EyeClearance = 2;
constexpr double HighestLatitude = 89.9;

double MixAngles(double from, double to, double share)
{
    return std::remainder(from + std::remainder(to - from, 360) * share, 360);
}

Viewpoint Mix(const Viewpoint& from, const Viewpoint& to, double share)
{
    const double range = from.range * std::pow(to.range / from.range, share);
    // The ground is covered while the camera is high, so the goal stays in sight on the way down.
    const double way = std::abs(to.range - from.range) > 1e-3 * from.range
                           ? (range - from.range) / (to.range - from.range)
                           : share;
    const GeoPoint& start = from.focalPoint;
    const GeoPoint& goal = to.focalPoint;
    return {to.name,
            {MixAngles(start.longitude, goal.longitude, way),
             std::lerp(start.latitude, goal.latitude, way),
             std::lerp(start.height, goal.height, way)},
            MixAngles(from.heading, to.heading, share),
            std::lerp(from.pitch, to.pitch, share),
            range};
}

} // namespace

void EarthManipulator::setViewpoint(const Viewpoint& viewpoint, double seconds)
{
    Viewpoint goal = viewpoint;
    goal.focalPoint.longitude = std::remainder(goal.focalPoint.longitude, 360);
    if (!goal.focalPoint.isValid() || !std::isfinite(goal.heading + goal.pitch + goal.range))
        return;
    goal.pitch = std::clamp(goal.pitch, m_lowestPitch, m_highestPitch);
    goal.range = std::clamp(goal.range, m_nearest, m_farthest);
    if (seconds > 0) {
        m_flight = {m_now, goal, seconds};
        return;
    }
    m_flight.reset();
    m_now = goal;
    m_heldHeight =
        goal.focalPoint.height != 0 ? std::optional(goal.focalPoint.height) : std::nullopt;
    collisionDetect();
}

void EarthManipulator::setPitchLimits(double lowest, double highest)
{
    m_lowestPitch = lowest;
    m_highestPitch = std::max(lowest, highest);
}

void EarthManipulator::setDistanceLimits(double nearest, double farthest)
{
    m_nearest = nearest;
    m_farthest = std::max(nearest, farthest);
}

void EarthManipulator::pan(double right, double up)
{
    // At a slant the ground is foreshortened, so the same way in the picture is a longer one there.
    const double forward = -up / std::max(-std::sin(osg::DegreesToRadians(m_now.pitch)), 0.25);
    const double headingRad = osg::DegreesToRadians(m_now.heading);
    const double east = -right * std::cos(headingRad) + forward * std::sin(headingRad);
    const double north = right * std::sin(headingRad) + forward * std::cos(headingRad);

    GeoPoint& focus = m_now.focalPoint;
    const double parallelRadius =
        EquatorRadius * std::max(std::cos(osg::DegreesToRadians(focus.latitude)), 0.02);
    focus.longitude =
        std::remainder(focus.longitude + osg::RadiansToDegrees(east / parallelRadius), 360);
    focus.latitude = std::clamp(focus.latitude + osg::RadiansToDegrees(north / EquatorRadius),
                                -HighestLatitude, HighestLatitude);
    // From far away nobody sees the focal point sink back to the ground.
    if (m_heldHeight && m_now.range > 50 * (*m_heldHeight - groundAt(focus)))
        m_heldHeight.reset();
    collisionDetect();
}

void EarthManipulator::rotate(double dx, double dy)
{
    m_now.heading = std::remainder(m_now.heading + osg::RadiansToDegrees(dx), 360);
    m_now.pitch =
        std::clamp(m_now.pitch + osg::RadiansToDegrees(dy), m_lowestPitch, m_highestPitch);
    collisionDetect();
}

void EarthManipulator::zoom(double factor)
{
    m_flight.reset();
    m_now.range = std::clamp(m_now.range * factor, std::min(m_nearest, m_now.range),
                             std::max(m_farthest, m_now.range));
    collisionDetect();
}

double EarthManipulator::groundAt(const GeoPoint& point) const
{
    return m_terrain.valid() ? m_terrain->heightAt(point.longitude, point.latitude) : 0;
}

void EarthManipulator::collisionDetect()
{
    const double ground = groundAt(m_now.focalPoint);
    m_now.focalPoint.height = std::max(ground, m_heldHeight.value_or(ground));

    const auto isEyeClear = [this] {
        const auto eye = ToGeographic(getMatrix().getTrans());
        return eye && eye->height >= groundAt(*eye) + EyeClearance;
    };
    while (m_now.pitch > -90 && !isEyeClear())
        m_now.pitch = std::max(-90.0, m_now.pitch - 0.25);
}

void EarthManipulator::advance(double time)
{
    if (m_flight) {
        if (!m_flight->start)
            m_flight->start = time;
        const double share = (time - *m_flight->start) / m_flight->seconds;
        if (share >= 1)
            return setViewpoint(m_flight->to);
        m_now = Mix(m_flight->from, m_flight->to, share * share * (3 - 2 * share));
        m_heldHeight = m_now.focalPoint.height;
    }
    collisionDetect();
}

osg::Matrixd EarthManipulator::getMatrix() const
{
    return osg::Matrixd::translate(0, 0, m_now.range) *
           osg::Matrixd::rotate(osg::DegreesToRadians(90 + m_now.pitch), 1, 0, 0) *
           osg::Matrixd::rotate(osg::DegreesToRadians(-m_now.heading), 0, 0, 1) *
           EastNorthUp(m_now.focalPoint);
}

/// Keeps the range, and so looks at what lies that far ahead.
void EarthManipulator::setByMatrix(const osg::Matrixd& matrix)
{
    const auto focus = ToGeographic(osg::Vec3d(0, 0, -m_now.range) * matrix);
    if (!focus)
        return;
    const osg::Matrixd local = matrix * osg::Matrixd::inverse(EastNorthUp(*focus));
    setViewpoint({.focalPoint = *focus,
                  .heading = osg::RadiansToDegrees(std::atan2(-local(0, 1), local(0, 0))),
                  .pitch = -osg::RadiansToDegrees(std::atan2(local(2, 2), local(1, 2))),
                  .range = m_now.range});
}

void EarthManipulator::setByInverseMatrix(const osg::Matrixd& matrix)
{
    setByMatrix(osg::Matrixd::inverse(matrix));
}

bool EarthManipulator::handle(const Event& event, osgGA::GUIActionAdapter& view)
{
    const bool upwards = event.getMouseYOrientation() == Event::Y_INCREASING_UPWARDS;
    const osg::Vec2d pointer(event.getX(), upwards ? event.getY() : -event.getY());
    switch (event.getEventType()) {
    case Event::FRAME:
        advance(event.getTime());
        return false;
    case Event::PUSH:
        m_pointer = pointer;
        return true;
    case Event::DRAG:
        m_flight.reset();
        drag(event, pointer - m_pointer, view.asView() ? view.asView()->getCamera() : nullptr);
        m_pointer = pointer;
        return true;
    case Event::KEYDOWN:
        if (event.getKey() == Event::KEY_Space)
            home(0);
        return event.getKey() == Event::KEY_Space;
    default:
        return false;
    }
}

void EarthManipulator::drag(const Event& event, const osg::Vec2d& pixels, const osg::Camera* camera)
{
    if (!camera || !camera->getViewport())
        return;
    const osg::Vec2d heights = pixels / camera->getViewport()->height();
    if (event.getButtonMask() == Event::LEFT_MOUSE_BUTTON) {
        const osg::Vec2d metres = heights * (2 * m_now.range / camera->getProjectionMatrix()(1, 1));
        pan(metres.x(), metres.y());
    } else if (event.getButtonMask() == Event::MIDDLE_MOUSE_BUTTON) {
        rotate(heights.x() * osg::PI, heights.y() * osg::PI_2);
    }
}

} // namespace Globe
