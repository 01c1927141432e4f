#include "projected/Projected3DManipulator.h"

#include "projected/ViewRay.h"
#include "view/MapBounds.h"
#include "view/WheelZoom.h"

#include <osgViewer/View>

#include <algorithm>
#include <cmath>

namespace Terrolan {

using Event = osgGA::GUIEventAdapter;

namespace {

constexpr double MinDistance = 3;

double LimitedPitch(double pitchRad)
{
    return std::clamp(pitchRad, osg::DegreesToRadians(8.0), osg::DegreesToRadians(172.0));
}

/// The ground size of a pixel for each metre of distance.
double PixelAngle(double viewportHeight, double fieldOfView)
{
    return 2 * std::tan(osg::DegreesToRadians(fieldOfView / 2)) / std::max(viewportHeight, 1.0);
}

} // namespace

double Projected3DManipulator::unitsPerPixel(double viewportHeight, double fieldOfView) const
{
    return m_pose.distance * PixelAngle(viewportHeight, fieldOfView);
}

JqDomain::MapExtent Projected3DManipulator::visibleExtent(double viewportWidth,
                                                          double viewportHeight) const
{
    const double halfWidth = unitsPerPixel(viewportHeight) * std::max(viewportWidth, 1.0) / 2;
    const double halfHeight = unitsPerPixel(viewportHeight) * std::max(viewportHeight, 1.0) / 2;
    const osg::Vec3d& c = m_pose.center;
    return {c.x() - halfWidth, c.x() + halfWidth, c.y() - halfHeight, c.y() + halfHeight};
}

std::optional<JqDomain::MapExtent>
Projected3DManipulator::computeGroundFootprint(const osg::Camera& camera, double height1,
                                               double height2) const
{
    osg::BoundingBoxd box;
    for (const int y : {-1, 0, 1}) {
        for (const int x : {-1, 0, 1}) {
            const auto ray =
                ViewRay::through(camera.getViewMatrix(), camera.getProjectionMatrix(), x, y);
            for (const double height : {m_pose.center.z(), height1, height2})
                if (const auto point = ray.atHeight(height))
                    box.expandBy(*point);
        }
    }
    if (box.xMax() <= box.xMin() || box.yMax() <= box.yMin())
        return {};
    return PlanOf(box);
}

void Projected3DManipulator::lookAtWidth(const osg::Vec3d& center, double unitsPerPixel,
                                         double viewportHeight, double fieldOfView)
{
    const double angle = PixelAngle(viewportHeight, fieldOfView);
    if (!(unitsPerPixel > 0 && angle > 0))
        return;
    m_pose.center = center;
    m_pose.distance = std::max(unitsPerPixel / angle, MinDistance);
}

void Projected3DManipulator::fitDistance(double extentWidth, double pixelWidth,
                                         double viewportHeight, double fieldOfView)
{
    if (!(extentWidth > 0 && pixelWidth > 0 && viewportHeight > 0 && fieldOfView > 0))
        return;
    m_pose.distance = m_home.distance =
        std::max(extentWidth / pixelWidth / PixelAngle(viewportHeight, fieldOfView), MinDistance);
}

void Projected3DManipulator::setHomeFromBounds(const osg::BoundingBoxd& box)
{
    const osg::Vec3d sides = box._max - box._min;
    m_pose = m_home = {box.center(), 2.2 * std::max({sides.x(), sides.y(), sides.z(), 1.0})};
}

void Projected3DManipulator::setGroundHeightCallback(GroundHeightCallback callback)
{
    m_groundHeight = std::move(callback);
}

osg::Matrixd Projected3DManipulator::getMatrix() const
{
    return osg::Matrixd::inverse(getInverseMatrix());
}

osg::Matrixd Projected3DManipulator::getInverseMatrix() const
{
    const double sinH = std::sin(m_pose.headingRad), cosH = std::cos(m_pose.headingRad);
    const double sinP = std::sin(m_pose.pitchRad), cosP = std::cos(m_pose.pitchRad);
    const osg::Vec3d toEye(cosP * sinH, -cosP * cosH, sinP);
    const osg::Vec3d up(-sinH * sinP, cosH * sinP, cosP);
    return osg::Matrixd::translate(-m_pose.center) *
           osg::Matrixd::lookAt(toEye * m_pose.distance, osg::Vec3d(), up);
}

void Projected3DManipulator::setByMatrix(const osg::Matrixd& matrix)
{
    setByInverseMatrix(osg::Matrixd::inverse(matrix));
}

void Projected3DManipulator::setByInverseMatrix(const osg::Matrixd& matrix)
{
    osg::Vec3d eye, up;
    matrix.getLookAt(eye, m_pose.center, up);
    const osg::Vec3d toEye = eye - m_pose.center;
    const double level = std::hypot(toEye.x(), toEye.y());
    m_pose.distance = std::max(toEye.length(), MinDistance);
    // Looking straight down, only the picture's top tells the heading.
    m_pose.headingRad =
        level > 1e-6 ? std::atan2(toEye.x(), -toEye.y()) : std::atan2(-up.x(), up.y());
    m_pose.pitchRad = LimitedPitch(std::atan2(toEye.z(), level));
}

bool Projected3DManipulator::handle(const Event& event, osgGA::GUIActionAdapter& actions)
{
    const osg::Vec2 position(event.getX(), event.getY());
    switch (event.getEventType()) {
    case Event::PUSH:
        m_lastPosition = position;
        return beginDrag(event);
    case Event::RELEASE:
        m_drag = Drag::None;
        return true;
    case Event::DRAG: {
        const osg::Vec2 pixels = position - std::exchange(m_lastPosition, position);
        if (m_drag == Drag::None)
            return false;
        if (m_drag == Drag::Rotate)
            rotate(pixels);
        else
            pan(pixels, event.getWindowHeight());
        break;
    }
    case Event::SCROLL:
        followGround(event, actions);
        zoom(event);
        break;
    default:
        return false;
    }
    actions.requestRedraw();
    return true;
}

bool Projected3DManipulator::beginDrag(const Event& event)
{
    if (event.getButtonMask() & Event::LEFT_MOUSE_BUTTON)
        m_drag = Drag::Pan;
    else if (event.getButtonMask() & Event::MIDDLE_MOUSE_BUTTON)
        m_drag = Drag::Rotate;
    else
        return false;
    return true;
}

void Projected3DManipulator::rotate(osg::Vec2 pixels)
{
    const double gain = 0.6 + 0.4 * std::clamp((m_pose.distance - MinDistance) / 7, 0.0, 1.0);
    m_pose.headingRad -= osg::DegreesToRadians(pixels.x() * 0.22 * gain);
    m_pose.pitchRad =
        LimitedPitch(m_pose.pitchRad - osg::DegreesToRadians(pixels.y() * 0.18 * gain));
}

void Projected3DManipulator::pan(osg::Vec2 pixels, double viewportHeight)
{
    const double scale = std::max(unitsPerPixel(viewportHeight), 0.005);
    const double sinH = std::sin(m_pose.headingRad), cosH = std::cos(m_pose.headingRad);
    m_pose.center.x() -= (sinH * pixels.y() + cosH * pixels.x()) * scale;
    m_pose.center.y() += (cosH * pixels.y() - sinH * pixels.x()) * scale;
}

void Projected3DManipulator::followGround(const Event& event, osgGA::GUIActionAdapter& actions)
{
    auto* view = dynamic_cast<osgViewer::View*>(&actions);
    if (!view)
        return;
    const double x = event.getX(), y = event.getWindowHeight() - event.getY();
    const auto ray =
        ViewRay::through(getInverseMatrix(), view->getCamera()->getProjectionMatrix(),
                         2 * x / event.getWindowWidth() - 1, 2 * y / event.getWindowHeight() - 1);
    if (const auto hit = view->getSceneData() ? ray.firstHit(*view->getSceneData()) : std::nullopt)
        m_pose.center.z() = hit->z();
    else if (m_groundHeight)
        m_pose.center.z() = m_groundHeight(x, y);
}

void Projected3DManipulator::zoom(const Event& event)
{
    m_pose.distance =
        std::max(m_pose.distance * WheelZoomFactor(event.getScrollingDeltaY()), MinDistance);
}

} // namespace Terrolan
