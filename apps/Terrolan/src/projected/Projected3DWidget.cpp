#include "projected/Projected3DWidget.h"

#include "app/Log.h"
#include "projected/ProjectedConstraintLines.h"
#include "projected/ProjectedImageLayers.h"
#include "projected/ProjectedPicking.h"
#include "projected/ProjectedPrograms.h"
#include "text/Utf8.h"
#include "view/MapBounds.h"
#include "view/SceneState.h"

#include <QMouseEvent>
#include <osg/PositionAttitudeTransform>

namespace Terrolan {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using JqShared::Log;

namespace {

const osg::Vec4 Sky(0.23f, 0.23f, 0.45f, 1);
const osg::Vec4 BehindPointClouds(0, 0, 0, 1);
constexpr auto RestBeforeHover = 120ms;
constexpr unsigned ModelsPerGroup = 32;
/// In metres. A cloud and a surface that was made of it lie no farther apart.
constexpr double LeastGap = 0.5;

osg::ref_ptr<osg::MatrixTransform> MakePickMarker()
{
    const osg::ref_ptr point = new osg::Geometry;
    UseBufferObjects(*point);
    point->setVertexArray(new osg::Vec3Array(1));
    const osg::Vec3 amber(1, 0.8f, 0);
    point->setColorArray(new osg::Vec3Array(1, &amber), osg::Array::BIND_PER_VERTEX);
    point->addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, 1));
    osg::StateSet& state = *point->getOrCreateStateSet();
    ApplyPointState(state, 9);
    state.setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF);
    state.setRenderBinDetails(100, "RenderBin");

    const osg::ref_ptr marker = new osg::MatrixTransform;
    WidenBoundForMapCoordinates(*marker);
    marker->addChild(point);
    marker->setNodeMask(0);
    return marker;
}

} // namespace

struct Projected3DWidget::Impl {
    osg::ref_ptr<Projected3DManipulator> manipulator = new Projected3DManipulator;
    osg::ref_ptr<osg::Group> root = new osg::Group;
    osg::ref_ptr<osg::Group> models = new osg::Group;
    osg::ref_ptr<osg::MatrixTransform> pickMarker = MakePickMarker();
    ProjectedPointClouds clouds;
    ProjectedConstraintLines lines;
    ProjectedImageLayers images;

    std::function<void(double, double, double)> hoverCallback;
    CloudQueries askClouds;
    std::function<void()> viewChangedCallback;
    std::optional<QPointF> hoverPosition;
    bool hoverPending = true;

    Qt::MouseButtons heldButtons;
    bool movedWhileHeld = false;
    bool interactionEnded = false;
    Clock::time_point lastInteraction;
    osg::Matrixd viewBeforeFrame;

    std::string zoomedLayer;
    osg::Matrixd zoomedView;

    ProjectedPicking picking(QSizeF size) { return {*manipulator, size, *models, images, clouds}; }
};

Projected3DWidget::Projected3DWidget(QWindow* parent)
    : ViewWindow(parent), m(std::make_unique<Impl>())
{
    m->models->setName("ProjectedOsgbGroup");
    m->root->addChild(m->models);
    m->root->addChild(m->images.node());
    m->root->addChild(m->clouds.node());
    m->root->addChild(m->pickMarker);
    m->root->addChild(m->lines.node());
    m->root->getOrCreateStateSet()->setMode(GL_DEPTH_TEST, osg::StateAttribute::ON);

    usePerspective();
    viewer()->setSceneData(m->root);
    viewer()->setCameraManipulator(m->manipulator);
    m->manipulator->setGroundHeightCallback([this](double x, double y) {
        return m->picking(deviceSize()).pivotHeightAt({x, deviceSize().height() - y});
    });

    using Images = ProjectedImageLayers;
    connect(&m->images, &Images::changed, this, &Projected3DWidget::onSceneOrCameraChanged);
    // A camera that was fitted to the height 0 may stand below the ground.
    connect(&m->images, &Images::heightsMeasured, this, [this] {
        if (m->manipulator->getInverseMatrix() == m->zoomedView)
            zoomToImageLayer(m->zoomedLayer);
    });
}

Projected3DWidget::~Projected3DWidget()
{
    shutdown();
}

void Projected3DWidget::aboutToShutDown()
{
    Log::WriteLog("投影三维窗口关闭：开始");
    m->images.shutdown();
    Log::WriteLog("投影三维窗口关闭：标记 Viewer done");
}

void Projected3DWidget::afterShutDown()
{
    m->models->removeChildren(0, m->models->getNumChildren());
    m->root->removeChild(m->images.node());
    Log::WriteLog("投影三维窗口关闭：完成");
}

void Projected3DWidget::setHoverCallback(std::function<void(double, double, double)> callback)
{
    m->hoverCallback = std::move(callback);
}

void Projected3DWidget::setCloudQueries(CloudQueries queries)
{
    m->askClouds = std::move(queries);
}

void Projected3DWidget::setViewChangedCallback(std::function<void()> callback)
{
    m->viewChangedCallback = std::move(callback);
}

void Projected3DWidget::onSceneOrCameraChanged()
{
    m->hoverPending = true;
    update();
}

// The frame

void Projected3DWidget::beforeFrame()
{
    viewer()->getCamera()->setClearColor(m->clouds.isEmpty() ? Sky : BehindPointClouds);
    m->lines.setUnitsPerPixel(viewCenterAndScale().unitsPerPixel);
    m->viewBeforeFrame = m->manipulator->getInverseMatrix();
}

void Projected3DWidget::afterFrame()
{
    requestSurfaceRefinement();
    // Input reaches the camera only inside a frame, commands only outside.
    const bool moved = m->manipulator->getInverseMatrix() != m->viewBeforeFrame;
    if (!std::exchange(m->interactionEnded, false) && !moved)
        return;
    m->hoverPending = true;
    QTimer::singleShot(0, this, [this] {
        if (!isShutDown() && m->viewChangedCallback)
            m->viewChangedCallback();
    });
}

bool Projected3DWidget::requestSurfaceRefinement()
{
    if (!m->images.bounds(RasterRole::Dsm).valid())
        return false;
    const auto seen = m->images.groundInSight(m->picking(size()).raysOverView());
    const MapExtent below = m->manipulator->visibleExtent(width(), height());
    return m->images.requestSurfaceRefinement({seen.value_or(below), deviceSize(),
                                               m->manipulator->unitsPerPixel(deviceSize().height()),
                                               bool(m->heldButtons), m->lastInteraction});
}

// The mouse

void Projected3DWidget::mousePressEvent(QMouseEvent* event)
{
    releaseButtons(event->buttons(), event->position());
    m->heldButtons |= event->button();
    m->lastInteraction = Clock::now();
    forwardMouseEvent(event->type(), event->position(), event->button());
}

void Projected3DWidget::mouseReleaseEvent(QMouseEvent* event)
{
    releaseButtons(event->buttons(), event->position());
}

/// Also makes up for releases that a tool has kept to itself.
void Projected3DWidget::releaseButtons(Qt::MouseButtons stillHeld, QPointF position)
{
    const Qt::MouseButtons released = m->heldButtons & ~stillHeld;
    if (!released)
        return;
    for (const Qt::MouseButton button : {Qt::LeftButton, Qt::MiddleButton})
        if (released & button)
            forwardMouseEvent(QEvent::MouseButtonRelease, position, button);
    m->heldButtons &= stillHeld;
    m->interactionEnded |= std::exchange(m->movedWhileHeld, false);
    m->lastInteraction = Clock::now();
    onSceneOrCameraChanged();
}

void Projected3DWidget::mouseMoveEvent(QMouseEvent* event)
{
    releaseButtons(event->buttons(), event->position());
    m->hoverPosition = event->position();
    m->hoverPending = true;
    // A mouse that only hovers changes nothing in the picture, so it costs no frame.
    if (!m->heldButtons)
        return;
    m->movedWhileHeld = true;
    m->lastInteraction = Clock::now();
    forwardMouseEvent(QEvent::MouseMove, event->position());
}

void Projected3DWidget::wheelEvent(QWheelEvent* event)
{
    m->lastInteraction = Clock::now();
    m->interactionEnded = true;
    forwardWheelEvent(*event);
}

// The camera

void Projected3DWidget::centerOnExtent(const MapExtent& extent, double pixels)
{
    osg::Vec3d center = CenterOf(extent);
    center.z() = groundHeight(center.x(), center.y()).value_or(m->manipulator->center().z());
    m->manipulator->lookAtWidth(center, std::max(extent.Width(), 1.0) / std::max(pixels, 1.0),
                                height());
    onSceneOrCameraChanged();
}

void Projected3DWidget::zoomToBounds(const osg::BoundingBoxd& box, double pixels)
{
    m->manipulator->setHomeFromBounds(box);
    m->manipulator->fitDistance(std::max(box.xMax() - box.xMin(), 1.0), pixels, height());
    onSceneOrCameraChanged();
}

bool Projected3DWidget::zoomToImageLayer(const std::string& name)
{
    const ImageLayerEntry* layer = m->images.find(name);
    if (!layer)
        return false;
    zoomToBounds(m->images.boundsOf(*layer));
    m->zoomedLayer = name;
    m->zoomedView = m->manipulator->getInverseMatrix();
    return true;
}

Projected3DWidget::CenterAndScale Projected3DWidget::viewCenterAndScale() const
{
    const osg::Vec2d center = m->manipulator->centerXY();
    return {center.x(), center.y(), m->manipulator->unitsPerPixel(height())};
}

MapExtent Projected3DWidget::visibleExtent() const
{
    const MapExtent extent = m->manipulator->visibleExtent(width(), height());
    // The ground at a slant may hide the camera's centre, or lie far below it.
    const auto middle = m->picking(size()).pick(QRectF({}, size()).center(), bool(m->heldButtons));
    if (!middle)
        return extent;
    const osg::Vec3d aside = *middle - m->manipulator->center();
    return {extent.minX + aside.x(), extent.maxX + aside.x(), extent.minY + aside.y(),
            extent.maxY + aside.y()};
}

std::optional<MapExtent> Projected3DWidget::visibleGroundBounds(double height1,
                                                                double height2) const
{
    return m->picking(size()).footprint(height1, height2);
}

std::optional<MapExtent> Projected3DWidget::screenSquareGroundBounds(QPointF center,
                                                                     double halfSize,
                                                                     double minHeight,
                                                                     double maxHeight) const
{
    if (size().isEmpty())
        return {};
    return m->picking(size()).squareGroundBounds(center, halfSize, minHeight, maxHeight);
}

osg::Matrixd Projected3DWidget::viewProjectionMatrix() const
{
    return m->picking(size()).viewProjection();
}

// Picks

std::optional<PickedPoint> Projected3DWidget::pickSurfacePoint(QPointF position) const
{
    if (isShutDown())
        return {};
    const ProjectedPicking picking = m->picking(size());
    const auto height = m->askClouds.heightAt ? m->askClouds.heightAt(position) : std::nullopt;
    const auto cloud = height ? picking.atHeight(position, *height) : std::nullopt;
    if (const auto solid = cloud ? picking.firstHit(position) : std::nullopt;
        cloud && (!solid || cloud->z() > solid->z() + LeastGap))
        return PickedPoint{*cloud, true};
    return picking.pick(position, bool(m->heldButtons));
}

bool Projected3DWidget::isHidden(QPointF position, double height) const
{
    const auto solid = m->picking(size()).firstHit(position);
    return solid && solid->z() > height + LeastGap;
}

std::optional<double> Projected3DWidget::groundHeight(double east, double north,
                                                      Ground ground) const
{
    return m->picking(size()).groundHeight(east, north, ground);
}

std::optional<double> Projected3DWidget::exactGroundHeight(double east, double north) const
{
    const auto surface = m->picking(size()).surfaceHeight(east, north, Ground::Shown);
    return m->askClouds.pointsNear
               ? m->askClouds.pointsNear(east, north).heightOver(east, north, surface)
               : surface;
}

double Projected3DWidget::groundLevel() const
{
    osg::BoundingBoxd all = m->images.bounds(RasterRole::Dsm, Ground::Loaded);
    for (const osg::Node* others : {static_cast<osg::Node*>(m->models), m->clouds.node()})
        if (const osg::BoundingSphere& bound = others->getBound(); bound.valid())
            all.expandBy(osg::Vec3d(bound.center()));
    if (!all.valid())
        return 0;
    const osg::Vec3d middle = all.center(); // whose height may not have been measured yet
    return groundHeight(middle.x(), middle.y(), Ground::Loaded).value_or(middle.z());
}

void Projected3DWidget::updateHoverPick()
{
    if (!m->hoverPending || !m->hoverCallback || !m->hoverPosition || m->heldButtons ||
        Clock::now() < m->lastInteraction + RestBeforeHover)
        return;
    m->hoverPending = false;
    auto point = m->askClouds.pointAt ? m->askClouds.pointAt(*m->hoverPosition) : std::nullopt;
    if (!point)
        point = pickSurfacePoint(*m->hoverPosition);
    if (point)
        m->hoverCallback(point->x(), point->y(), point->z());
}

void Projected3DWidget::setPickMarker(const osg::Vec3d& position, bool shown)
{
    if (!shown && !m->pickMarker->getNodeMask())
        return;
    m->pickMarker->setMatrix(osg::Matrixd::translate(position));
    m->pickMarker->setNodeMask(shown ? ShownButNotGround : 0);
    update();
}

// The parts of the scene

ProjectedPointClouds& Projected3DWidget::clouds()
{
    return m->clouds;
}

ProjectedConstraintLines& Projected3DWidget::lines()
{
    return m->lines;
}

ProjectedImageLayers& Projected3DWidget::images()
{
    return m->images;
}

osg::ref_ptr<osg::Node> Projected3DWidget::addOsgbModel(osg::Node& tile, const osg::Vec3d& position)
{
    const osg::ref_ptr model = new osg::PositionAttitudeTransform;
    model->setPosition(position);
    WidenBoundForMapCoordinates(*model);
    model->addChild(&tile);
    // Neighbours come one after the other. In groups, a search passes most of thousands quickly.
    const unsigned groups = m->models->getNumChildren();
    osg::Group* last = groups ? m->models->getChild(groups - 1)->asGroup() : nullptr;
    if (!last || last->getNumChildren() >= ModelsPerGroup)
        m->models->addChild(last = new osg::Group);
    last->addChild(model);
    onSceneOrCameraChanged();
    return model;
}

bool Projected3DWidget::removeOsgbModel(osg::Node* model)
{
    if (!model || model->getNumParents() == 0)
        return false;
    onSceneOrCameraChanged();
    osg::Group* group = model->getParent(0);
    group->removeChild(model);
    if (group->getNumChildren() == 0)
        m->models->removeChild(group);
    return true;
}

} // namespace Terrolan
