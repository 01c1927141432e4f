#include "selftest/CloudChecks.h"

#include "planar/OsgPlanarWidget.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "projected/Projected3DWidget.h"
#include "workbench/Controllers.h"

#include <QCoreApplication>
#include <QFile>

namespace Terrolan {

namespace {

constexpr int LoadLimitMs = 600'000;

void ScheduleCloudUpdate(const SelfTestRun& run, ViewKind view)
{
    if (view == ViewKind::Planar)
        run.controllers.pointClouds.schedulePlanarPointCloudUpdate();
    else
        run.controllers.pointClouds.scheduleProjectedPointCloudUpdate();
}

osg::Matrixd ViewProjectionOf(const ViewArea& views, ViewKind view)
{
    if (view == ViewKind::Projected)
        return views.view<Projected3DWidget>().viewProjectionMatrix();
    const auto [west, east, south, north] = views.view<OsgPlanarWidget>().visibleExtent();
    return osg::Matrixd::ortho(west, east, south, north, -1e8, 1e8);
}

} // namespace

void PackCloud(const QString& sample, const QString& package)
{
    if (DeVozIO::IsJlasPath(sample.toStdString()))
        return Require(QFile::copy(sample, package), "无法复制 JLAS 样例");
    const auto result = DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
        {{sample.toStdString()}, package.toStdString()});
    Require(result.success, result.message);
}

bool StartCloudLoad(const SelfTestRun& run, ViewKind view)
{
    run.requireSample();
    return run.controllers.pointClouds.load(run.samples, view);
}

bool WaitForPointCloudLoadIdle(const SelfTestRun& run)
{
    return ProcessEventsUntil([&] { return !run.controllers.pointClouds.isLoading(); },
                              LoadLimitMs);
}

PointCloudLayer* LoadedCloud(const SelfTestRun& run, ViewKind view)
{
    const auto layers = run.controllers.pointClouds.visibleLayers(view);
    return layers.empty() ? nullptr : layers.front().get();
}

void ShowOnly(const SelfTestRun& run, const PointCloudLayer& layer)
{
    for (const auto& [id, other] : run.controllers.pointClouds.projectedPointClouds())
        run.context.layers.setLayerVisible(id, id == layer.id);
}

void AimAt(const SelfTestRun& run, ViewKind view, const osg::Vec3d& centre, double span)
{
    const double x = centre.x(), y = centre.y(), half = span / 2;
    AimAt(run, view, {x - half, x + half, y - half, y + half, centre.z(), centre.z()});
}

void AimAt(const SelfTestRun& run, ViewKind view, const JqDomain::PointCloudBounds& box,
           double pixels)
{
    const ViewArea& views = run.context.views;
    if (view == ViewKind::Planar)
        views.view<OsgPlanarWidget>().zoomToExtent({box.minX, box.maxX, box.minY, box.maxY});
    else
        views.view<Projected3DWidget>().zoomToBounds(
            {box.minX, box.minY, box.minZ, box.maxX, box.maxY, box.maxZ}, pixels);
    ScheduleCloudUpdate(run, view);
}

void AimAtPoint(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer,
                const osg::Vec3d& point)
{
    const double x = point.x(), y = point.y();
    const JqDomain::PointCloudBounds box{
        x - 10, x + 10, y - 10, y + 10, layer.bounds().minZ, layer.bounds().maxZ};
    AimAt(run, view, box);
    SettleCloud(run, view, layer);
}

void SendMouseEvent(const SelfTestRun& run, ViewKind view, QEvent::Type type, QPointF position,
                    Qt::MouseButton button, Qt::MouseButtons held)
{
    QMouseEvent event(type, position, position, button, held, Qt::NoModifier);
    QCoreApplication::sendEvent(run.context.views.window(view), &event);
}

Sight::Sight(const SelfTestRun& run, ViewKind view)
    : m_matrix(ViewProjectionOf(run.context.views, view)),
      m_size(run.context.views.window(view)->size())
{
}

bool Sight::contains(const osg::Vec3d& point) const
{
    const osg::Vec4d clip = osg::Vec4d(point, 1) * m_matrix;
    return clip.w() > 0 && std::abs(clip.x()) <= clip.w() && std::abs(clip.y()) <= clip.w() &&
           std::abs(clip.z()) <= clip.w();
}

QPointF Sight::pixelOf(const osg::Vec3d& point) const
{
    const osg::Vec3d at = point * m_matrix;
    return {m_size.width() * (1 + at.x()) / 2, m_size.height() * (1 - at.y()) / 2};
}

bool SettleCloud(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer, int limitMs)
{
    const JqcBlockStream* stream = layer.blockStream.get();
    run.capture(view);
    ScheduleCloudUpdate(run, view);
    const bool rests = ProcessEventsUntil([&] { return !stream || stream->isIdle(); }, limitMs);
    run.capture(view);
    return rests && (!stream || (stream->lastError().isEmpty() && IsCacheWithinCap(*stream)));
}

void RequireOnScreen(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer)
{
    osg::Group& cloud = *layer.rootNode()->getParent(0);
    std::vector<std::pair<osg::Node*, osg::Node::NodeMask>> masks;
    for (unsigned i = 0; i < cloud.getNumChildren(); ++i)
        masks.emplace_back(cloud.getChild(i), cloud.getChild(i)->getNodeMask());

    // The overview beside the blocks would fill the picture in their place.
    for (const auto& [node, mask] : masks)
        if (node != layer.rootNode())
            node->setNodeMask(0);
    const QImage blocks = run.capture(view);
    layer.rootNode()->setNodeMask(0);
    const QImage empty = run.capture(view);

    for (const auto& [node, mask] : masks)
        node->setNodeMask(mask);
    Require(!blocks.isNull() && blocks != empty, "画面上没有点云");
}

bool IsCacheWithinCap(const JqcBlockStream& stream)
{
    return stream.cacheBytes() <= 384 << 20;
}

bool IsShownResident(const PointCloudLayer& layer)
{
    const DirectLasPointCloudData* data = layer.directData.get();
    return data && data->residentRoot() && data->residentRoot()->getNumParents() > 0 &&
           data->viewPositions() == data->overviewPositions();
}

std::vector<const osg::Geometry*> BlockGeometries(const PointCloudLayer& layer)
{
    std::vector<const osg::Geometry*> geometries;
    const osg::Group& root = *layer.rootNode();
    for (unsigned i = 0; i < root.getNumChildren(); ++i) {
        const osg::Geode* block = root.getChild(i)->asGeode();
        const osg::Drawable* first =
            block && block->getNumDrawables() > 0 ? block->getDrawable(0) : nullptr;
        geometries.push_back(first ? first->asGeometry() : nullptr);
    }
    return geometries;
}

std::uint64_t CountDrawnPoints(const PointCloudLayer& layer,
                               const std::function<bool(const osg::Vec3d&)>& counts)
{
    const osg::Vec3d origin = layer.origin();
    std::uint64_t count = 0;
    for (const osg::Geometry* block : BlockGeometries(layer)) {
        const auto* vertices =
            block ? dynamic_cast<const osg::Vec3Array*>(block->getVertexArray()) : nullptr;
        if (!vertices || block->getNumPrimitiveSets() == 0)
            continue;
        const unsigned drawn =
            std::min(block->getPrimitiveSet(0)->getNumIndices(), vertices->getNumElements());
        for (unsigned i = 0; i < drawn; ++i)
            count += counts(osg::Vec3d((*vertices)[i]) + origin);
    }
    return count;
}

} // namespace Terrolan
