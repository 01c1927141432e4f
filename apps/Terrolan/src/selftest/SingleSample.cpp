#include "selftest/SingleSample.h"

#include "selftest/CloudChecks.h"
#include "workbench/Controllers.h"

namespace Terrolan {

namespace {

std::shared_ptr<PointCloudLayer> LoadOnlyLayer(const SelfTestRun& run)
{
    if (StartCloudLoad(run, ViewKind::Projected))
        WaitForPointCloudLoadIdle(run);
    const auto& layers = run.controllers.pointClouds.projectedPointClouds();
    Require(layers.size() == 1, "真实点云加载失败");
    Require(layers.begin()->second->directStore, "样本未作为内存点云加载");
    return layers.begin()->second;
}

bool HasColorPerVertex(const osg::Geometry* block)
{
    if (!block)
        return false;
    const osg::Array* vertices = block->getVertexArray();
    const osg::Array* colors = block->getColorArray();
    return vertices && colors && colors->getNormalize() &&
           colors->getNumElements() == vertices->getNumElements();
}

} // namespace

SingleSample::SingleSample(const SelfTestRun& run)
{
    run.show(ViewKind::Projected);
    QElapsedTimer timer;
    timer.start();
    layer = LoadOnlyLayer(run);
    const std::uint64_t points = layer->directStore->PointCount();
    metrics.write(QString("load_ms=%1 points=%2").arg(timer.elapsed()).arg(points));

    Require(IsShownResident(*layer), "LAS 仍使用视口补点任务");
    const auto blocks = BlockGeometries(*layer);
    for (const osg::Geometry* block : blocks) {
        Require(HasColorPerVertex(block), "常驻块顶点颜色不匹配");
        residentPoints += block->getVertexArray()->getNumElements();
    }
    metrics.write(
        QString("resident_points=%1 resident_blocks=%2").arg(residentPoints).arg(blocks.size()));
    Require(residentPoints == points, "完整内存显示丢点");
}

} // namespace Terrolan
