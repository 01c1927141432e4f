#include "planar/OsgPlanarManipulator.h"

#include "app/Log.h"
#include "view/WheelZoom.h"

#include <algorithm>

namespace Terrolan {

using Event = osgGA::GUIEventAdapter;

namespace {

double LimitedWidth(double width)
{
    return std::clamp(width, 0.1, 1e7);
}

} // namespace

QString DescribeExtent(const MapExtent& extent)
{
    return QString::asprintf("E[%.1f,%.1f] N[%.1f,%.1f]", extent.minX, extent.maxX, extent.minY,
                             extent.maxY);
}

MapExtent OsgPlanarManipulator::visibleExtent() const
{
    const double halfWidth = m_viewWidth / 2;
    const double halfHeight = halfWidth / m_aspectRatio;
    return {m_centre.x() - halfWidth, m_centre.x() + halfWidth, m_centre.y() - halfHeight,
            m_centre.y() + halfHeight};
}

osg::Matrixd OsgPlanarManipulator::computeProjectionMatrix() const
{
    const MapExtent seen = visibleExtent();
    return osg::Matrixd::ortho(seen.minX, seen.maxX, seen.minY, seen.maxY, -20000, 20000);
}

void OsgPlanarManipulator::setAspectRatio(double ratio)
{
    if (ratio > 0)
        m_aspectRatio = ratio;
}

void OsgPlanarManipulator::setExtent(const MapExtent& extent)
{
    const double width = extent.Width();
    const double height = extent.Height();
    if (!(width > 0 && height > 0 && std::isfinite(width + height)))
        return;
    lookAt({extent.minX + width / 2, extent.minY + height / 2},
           std::max(width, height * m_aspectRatio) * 1.1);
    JqShared::Log::WriteLog(QString("setExtent 收到 %1 aspectRatio=%2 viewWidth=%3")
                                .arg(DescribeExtent(extent))
                                .arg(m_aspectRatio, 0, 'f', 3)
                                .arg(m_viewWidth, 0, 'f', 1));
}

void OsgPlanarManipulator::lookAt(const osg::Vec2d& centre, double viewWidth)
{
    m_centre = centre;
    m_viewWidth = LimitedWidth(viewWidth);
}

bool OsgPlanarManipulator::handle(const Event& event, osgGA::GUIActionAdapter&)
{
    switch (event.getEventType()) {
    case Event::PUSH:
    case Event::RELEASE:
        if (event.getButton() != Event::MIDDLE_MOUSE_BUTTON)
            return false;
        m_dragging = event.getEventType() == Event::PUSH;
        m_lastPosition = {event.getX(), event.getY()};
        return true;
    case Event::DRAG:
        if (m_dragging)
            pan(event);
        return m_dragging;
    case Event::SCROLL:
        return zoom(event);
    default:
        return false;
    }
}

void OsgPlanarManipulator::pan(const Event& event)
{
    const osg::Vec2d position(event.getX(), event.getY());
    const osg::Vec2d moved = (position - m_lastPosition) * (m_viewWidth / event.getWindowWidth());
    m_centre += {-moved.x(), moved.y()};
    m_lastPosition = position;
}

bool OsgPlanarManipulator::zoom(const Event& event)
{
    const double delta = event.getScrollingDeltaY();
    if (delta == 0)
        return false;
    const double width = LimitedWidth(m_viewWidth * WheelZoomFactor(delta));
    const double narrowing = m_viewWidth - width;
    m_centre +=
        {(double(event.getX()) / event.getWindowWidth() - 0.5) * narrowing,
         (0.5 - double(event.getY()) / event.getWindowHeight()) * narrowing / m_aspectRatio};
    m_viewWidth = width;
    return true;
}

void OsgPlanarManipulator::home(double)
{
    m_centre = {};
    m_viewWidth = HomeViewWidth;
}

void OsgPlanarManipulator::setByMatrix(const osg::Matrixd& matrix)
{
    m_centre = {matrix.getTrans().x(), matrix.getTrans().y()};
}

void OsgPlanarManipulator::setByInverseMatrix(const osg::Matrixd& matrix)
{
    setByMatrix(osg::Matrixd::inverse(matrix));
}

} // namespace Terrolan
