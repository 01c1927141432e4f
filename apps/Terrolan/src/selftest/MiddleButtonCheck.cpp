// The middle button turns the projected view's camera about a fixed centre and never makes it jump.
#include "selftest/Scenarios.h"

#include "projected/Projected3DManipulator.h"

#include <osgViewer/View>

namespace Terrolan {

namespace {

using Event = osgGA::GUIEventAdapter;

/// A manipulator of its own that looks north and down at 45°, in a window of 800 x 600.
struct TestCamera {
    TestCamera()
    {
        manipulator->setHomeFromBounds({500000, 3000000, 100, 500100, 3000100, 120});
        manipulator->setByInverseMatrix(osg::Matrixd::lookAt(osg::Vec3d{500050, 2999950, 210},
                                                             {500050, 3000050, 110}, {0, 0, 1}));
        manipulator->setGroundHeightCallback([this](double x, double) {
            ++heightRequests;
            return x * 0.1 + 100;
        });
    }

    void sendMiddleButtonEvent(Event::EventType type, float x, float y) const
    {
        const osg::ref_ptr event = new Event;
        event->setEventType(type);
        event->setWindowRectangle(0, 0, 800, 600);
        event->setX(x);
        event->setY(y);
        event->setButtonMask(type == Event::RELEASE ? 0 : Event::MIDDLE_MOUSE_BUTTON);
        manipulator->handle(*event, *view);
    }

    osg::Matrixd viewMatrix() const { return manipulator->getInverseMatrix(); }

    int heightRequests = 0;
    const osg::ref_ptr<Projected3DManipulator> manipulator = new Projected3DManipulator;
    const osg::ref_ptr<osgViewer::View> view = new osgViewer::View;
};

} // namespace

void CheckMiddleButtonCamera()
{
    TestCamera camera;
    const osg::Matrixd start = camera.viewMatrix();
    const osg::Vec3d center = camera.manipulator->center();
    const double distance = camera.manipulator->distance();

    for (const float x : {100, 100, 500, 250}) {
        camera.sendMiddleButtonEvent(Event::PUSH, x, 300);
        Require(camera.viewMatrix() == start, "中键按下使相机跳动");
        camera.sendMiddleButtonEvent(Event::RELEASE, x, 300);
        Require(camera.viewMatrix() == start, "中键释放使相机跳动");
    }

    camera.sendMiddleButtonEvent(Event::PUSH, 250, 300);
    camera.sendMiddleButtonEvent(Event::DRAG, 250, 300);
    Require(camera.viewMatrix() == start, "零位移中键拖动改变相机");

    camera.sendMiddleButtonEvent(Event::DRAG, 280, 320);
    const osg::Matrixd turned = camera.viewMatrix();
    Require(turned != start && camera.manipulator->center() == center &&
                camera.manipulator->distance() == distance && camera.heightRequests == 0,
            "中键旋转未生效或意外改变旋转中心/尺度");

    camera.sendMiddleButtonEvent(Event::RELEASE, 280, 320);
    camera.sendMiddleButtonEvent(Event::PUSH, 600, 400);
    camera.sendMiddleButtonEvent(Event::RELEASE, 600, 400);
    Require(camera.viewMatrix() == turned, "旋转后换位置中键点击跳动");
}

} // namespace Terrolan
