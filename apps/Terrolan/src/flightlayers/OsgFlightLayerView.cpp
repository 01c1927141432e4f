#include "flightlayers/OsgFlightLayerView.h"

#include "pointcloud/PointCloudBulk.h"
#include "projected/ProjectedPrograms.h"
#include "projected/ViewRay.h"
#include "view/MapBounds.h"

#include <QMouseEvent>

namespace Terrolan {

using namespace JqDomain;

namespace {

std::vector<osg::Vec3d> PlacesOf(const auto& points)
{
    std::vector<osg::Vec3d> places;
    for (const auto& point : points)
        places.emplace_back(point.x, point.y, point.z);
    return places;
}

} // namespace

OsgFlightLayerView::OsgFlightLayerView()
{
    for (int part = 0; part < PartCount; ++part)
        m_scene->addChild(new osg::Group);
    ApplyPointState(*m_scene->getOrCreateStateSet(), 2.5f);
    SetHasPerVertexColor(*m_scene->getStateSet(), true);
    m_scene->getStateSet()->setMode(GL_DEPTH_TEST, osg::StateAttribute::ON);
    WidenBoundForMapCoordinates(*m_scene);
    usePerspective();
    viewer()->setSceneData(m_scene);
    viewer()->setCameraManipulator(m_manipulator);
    viewer()->getCamera()->setClearColor({0.055f, 0.07f, 0.09f, 1});
    viewer()->getCamera()->setSmallFeatureCullingPixelSize(-1);
}

void OsgFlightLayerView::clearScene()
{
    m_packageBounds.reset();
    showPart(Context, nullptr);
    setProjectTracks({});
}

void OsgFlightLayerView::setProjectTracks(std::vector<FlightLayerTrackPoint> tracks)
{
    m_result.reset();
    m_tracks = std::move(tracks);
    if (!m_packageBounds && !m_tracks.empty()) {
        m_origin = {m_tracks.front().x, m_tracks.front().y, m_tracks.front().z};
        m_scene->setMatrix(osg::Matrixd::translate(m_origin));
    }
    startOver();
}

void OsgFlightLayerView::setAnalysisResult(std::shared_ptr<const FlightLayerAnalysisResult> result)
{
    m_result = std::move(result);
    m_tracks = m_result->trackPoints;
    startOver();
}

void OsgFlightLayerView::setPackagePreview(const PointCloudBounds& bounds,
                                           const std::vector<PointCloudPackagePoint>& points)
{
    showPart(Context, MakeContextPoints(points, m_origin));
    if (m_packageBounds)
        return;
    m_packageBounds = BulkOf(PlacesOf(points), bounds);
    fitCamera();
}

void OsgFlightLayerView::setLook(const FlightLayerLook& look)
{
    if (std::exchange(m_look, look) != look)
        rebuildSortie();
}

void OsgFlightLayerView::setPointSize(float pixels)
{
    SetPointSizeUniform(*m_scene->getStateSet(), std::clamp(pixels, 1.0f, 12.0f));
    update();
}

void OsgFlightLayerView::setProfilePickMode(bool on)
{
    if (on || m_picking)
        m_profileStart.reset();
    m_picking = on;
    setCursor(on ? Qt::CrossCursor : Qt::ArrowCursor);
    rebuildProfileOutline();
}

void OsgFlightLayerView::setProfileWidth(double metres)
{
    m_profileWidth = std::clamp(metres, 0.01, 100.0);
    rebuildProfileOutline();
}

void OsgFlightLayerView::showPart(Part part, osg::Node* node)
{
    m_scene->setChild(part, node ? node : new osg::Group);
    update();
}

void OsgFlightLayerView::rebuildSortie()
{
    showPart(AnalysisPoints, m_result ? MakeAnalysisPoints(*m_result, m_look, m_origin) : nullptr);
    showPart(TrackLines, MakeTrackLines(m_tracks, m_look, m_origin));
}

void OsgFlightLayerView::rebuildProfileOutline()
{
    showPart(ProfileOutline, m_profileStart
                                 ? MakeProfileOutline(*m_profileStart - m_origin,
                                                      m_profileEnd - m_origin, m_profileWidth)
                                 : nullptr);
}

void OsgFlightLayerView::startOver()
{
    m_profileStart.reset();
    setProfilePickMode(false);
    rebuildSortie();
    fitCamera();
}

PointCloudBounds OsgFlightLayerView::dataBounds() const
{
    if (m_result)
        return BulkOf(PlacesOf(m_result->previewPoints), m_result->bounds);
    if (m_packageBounds)
        return *m_packageBounds;
    auto flown = PointCloudBounds::Empty();
    for (const FlightLayerTrackPoint& point : m_tracks)
        flown.Include(point.x, point.y, point.z);
    return flown;
}

void OsgFlightLayerView::fitCamera()
{
    const PointCloudBounds all = dataBounds();
    if (const osg::BoundingBoxd box(all.minX, all.minY, all.minZ, all.maxX, all.maxY, all.maxZ);
        box.valid()) {
        m_manipulator->setHomeFromBounds(box);
        m_manipulator->home(0);
    }
    m_reportedExtent.reset();
}

void OsgFlightLayerView::afterFrame()
{
    if (!m_packageBounds)
        return;
    const MapExtent seen =
        m_manipulator
            ->computeGroundFootprint(*viewer()->getCamera(), m_packageBounds->minZ,
                                     m_packageBounds->maxZ)
            .value_or(m_manipulator->visibleExtent(width(), height()));
    if (m_reportedExtent && seen.IsNear(*m_reportedExtent, 0.5))
        return;
    m_reportedExtent = seen;
    emit visibleExtentChanged(*m_reportedExtent);
}

/// Points have no surface to hit, so this is the level of the camera's centre.
std::optional<osg::Vec3d> OsgFlightLayerView::pick(QPointF position) const
{
    return ViewRay::through(m_manipulator->getInverseMatrix(),
                            viewer()->getCamera()->getProjectionMatrix(),
                            2 * position.x() / width() - 1, 1 - 2 * position.y() / height())
        .atHeight(m_manipulator->center().z());
}

void OsgFlightLayerView::mousePressEvent(QMouseEvent* event)
{
    const auto point =
        m_picking && event->button() == Qt::LeftButton ? pick(event->position()) : std::nullopt;
    if (!point)
        return forwardMouseEvent(event->type(), event->position(), event->button());
    const osg::Vec3d start = m_profileStart.value_or(*point);
    m_profileStart = start;
    m_profileEnd = *point;
    m_picking = std::hypot(point->x() - start.x(), point->y() - start.y()) < 0.01;
    rebuildProfileOutline();
    if (!m_picking) {
        unsetCursor();
        emit profileSelected({start.x(), start.y(), point->x(), point->y(), m_profileWidth});
    }
}

void OsgFlightLayerView::mouseReleaseEvent(QMouseEvent* event)
{
    forwardMouseEvent(event->type(), event->position(), event->button());
}

void OsgFlightLayerView::mouseMoveEvent(QMouseEvent* event)
{
    if (m_picking && m_profileStart) {
        m_profileEnd = pick(event->position()).value_or(m_profileEnd);
        rebuildProfileOutline();
    }
    forwardMouseEvent(event->type(), event->position());
}

void OsgFlightLayerView::wheelEvent(QWheelEvent* event)
{
    forwardWheelEvent(*event);
}

} // namespace Terrolan
