// Several clouds in the projected view: whatever happens to one leaves the others as they are.
#include "files/AtomicFile.h"
#include "profile/PointCloudProfilePanel.h"
#include "selftest/CloudChecks.h"
#include "selftest/PointPickScenario.h"
#include "selftest/ProfileIndexScenario.h"
#include "selftest/RawPoints.h"
#include "selftest/Scenarios.h"
#include "selftest/StoreChecks.h"
#include "workbench/Controllers.h"

#include <QFileInfo>
#include <QLabel>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTextDocumentFragment>

namespace Terrolan {

using enum ViewKind;

namespace {

const PointCloudController::Layers& LayersOf(const SelfTestRun& run)
{
    return run.controllers.pointClouds.projectedPointClouds();
}

qsizetype LayerCount(const SelfTestRun& run)
{
    return std::ssize(LayersOf(run));
}

bool IsRegistered(const SelfTestRun& run, const PointCloudLayer& layer)
{
    const auto found = LayersOf(run).find(layer.id);
    return found != LayersOf(run).end() && found->second.get() == &layer;
}

/// True once the load has ended, well or not.
bool Load(const SelfTestRun& run, const QString& path)
{
    return run.controllers.pointClouds.load({path}, Projected) && WaitForPointCloudLoadIdle(run);
}

void AppendSamples(const SelfTestRun& run)
{
    for (qsizetype i = 0; i < run.samples.size(); ++i) {
        Require(Load(run, run.samples[i]), "加载超时或失败");
        Require(LayerCount(run) == i + 1, "追加点云后已有图层丢失");
        for (const auto& [id, layer] : LayersOf(run))
            if (layer->directData)
                CheckResidentPoints(*layer);
    }
}

void CheckHidingAndShowing(const SelfTestRun& run, const PointCloudLayer& first,
                           const PointCloudLayer& last)
{
    LayerRegistry& registry = run.context.layers;
    const osg::ref_ptr<osg::Vec3Array> overview = first.data().overviewPositions();
    Require(registry.setLayerVisible(first.id, false) && !first.visible &&
                IsRegistered(run, last) && last.visible,
            "隐藏首层影响其他图层");
    Require(registry.setLayerVisible(first.id, true) && registry.zoomToLayer(first.id, first.name),
            "恢复或定位失败");

    SettleCloud(run, Projected, first);
    ProcessEventsFor(1500); // for whatever a timer would still do
    Require(IsRegistered(run, first) && (first.directData || first.blockStream) &&
                first.data().overviewPositions() == overview && !overview->empty(),
            "后台查询后首层数据丢失");
}

void CheckRepeatedAndFailedLoad(const SelfTestRun& run)
{
    Require(Load(run, run.firstSample()) && LayerCount(run) == run.samples.size(),
            "重复加载改变图层数量");
    Require(!Load(run, run.firstSample() + ".missing") && LayerCount(run) == run.samples.size(),
            "失败加载破坏已有图层");
}

void CheckProfileOfAllLayers(const SelfTestRun& run, const PointCloudLayer& first,
                             const PointCloudLayer& last)
{
    const PointCloudProfileController& profile = run.controllers.profile;
    Require(std::ssize(profile.profileSources(Projected)) == run.samples.size(),
            "剖面未包含全部可见点云");

    const JqDomain::PointCloudBounds& box = first.bounds();
    const bool finished =
        ExtractProfileInWindow(run, {box.minX, box.minY, box.maxX, box.maxY, 10}, 30'000);
    const QString legend =
        QTextDocumentFragment::fromHtml(profile.panel().legend().text()).toPlainText();
    Require(finished && legend.contains(first.name) && legend.contains(last.name) &&
                ChartShowsWholeBand(run),
            "剖面查询或图例失败");
    Require(run.controllers.pointClouds.colorMode() == JqAlgorithm::TrueColor,
            "剖面分色改变了主视图着色");

    if (!SideFilePath().isEmpty()) {
        ProcessEventsFor(1); // lays the panel out
        profile.panel().resize(1000, 400);
        profile.panel().grab().save(SideFilePath(".png"));
    }
}

void AppendPackages(const SelfTestRun& run, const QTemporaryDir& folder)
{
    const qsizetype before = LayerCount(run);
    const QString names[] = {"regression-%1.JLAS", "regression-%1.jlas"};
    for (const int k : {0, 1}) {
        const QString package = folder.filePath(names[k].arg(k));
        PackCloud(run.samples[k], package);
        Require(Load(run, package) && LayerCount(run) == before + k + 1,
                "LAS 与多个 JLAS 混合追加失败");
    }
}

void CheckCorruptPackage(const SelfTestRun& run, const QTemporaryDir& folder)
{
    const PointCloudController::Layers before = LayersOf(run);
    const QString path = folder.filePath("invalid.jlas");
    Require(JqIO::SaveFile(path, "invalid package") == JqIO::SaveOutcome::Saved,
            "无法创建无效包样例");
    Require(Load(run, path) && LayersOf(run) == before, "坏包加载破坏已有图层");
}

/// A pick finds only what is shown, so the stream first brings the point's block.
void CheckPackagePick(const SelfTestRun& run, const PointCloudLayer& layer)
{
    ShowOnly(run, layer);
    const auto points = RawPoints(layer, layer.bounds().Range().Widened(1, 1));
    Require(points && !points->empty(), "JLAS 真实点查询失败");
    const osg::Vec3d& point = points->back(); // no other lies above it
    AimAtPoint(run, Projected, layer, point);
    Require(IsPicked(run, Projected, point, layer.id), "JLAS 点选坐标或图层错误");
    RequireOnScreen(run, Projected, layer);
}

void CheckPlanarHeights(const SelfTestRun& run)
{
    PointCloudController& clouds = run.controllers.pointClouds;
    Require(clouds.load({run.firstSample()}, Planar) && WaitForPointCloudLoadIdle(run) &&
                clouds.planarCloud() && clouds.planarCloud()->directStore,
            "平面捕捉样例加载失败");
    run.show(Planar);
    const PointCloudLayer& layer = *clouds.planarCloud();
    const osg::Vec3d point = PositionOf(OverviewOf(*layer.directStore).front());
    AimAtPoint(run, Planar, layer, point);
    Require(IsPicked(run, Planar, point, layer.id), "平面点选丢失真实高程");
    Require(IsDrawnExactly(run, Planar, point), "平面画线捕捉丢失高程");
}

} // namespace

void RunMultiLayerScenario(const SelfTestRun& run)
{
    Require(run.samples.size() >= 2, "至少需要两个点云样例");
    run.show(Projected);
    AppendSamples(run);
    const auto first = LayersOf(run).begin()->second, last = LayersOf(run).rbegin()->second;
    CheckProjectedPointPick(run, *first);
    if (first->directStore)
        CheckStoreQueries(first->directStore);
    Require(first->colorIndex != last->colorIndex, "不同图层剖面颜色相同");
    CheckHidingAndShowing(run, *first, *last);
    CheckRepeatedAndFailedLoad(run);
    CheckProfileOfAllLayers(run, *first, *last);
    Require(run.context.layers.removeLayerById(last->id) &&
                LayerCount(run) == run.samples.size() - 1 && IsRegistered(run, *first),
            "删除末层影响首层");

    const QTemporaryDir folder(QFileInfo(run.firstSample()).absolutePath() + "/jqc-test-XXXXXX");
    Require(folder.isValid(), "无法创建隔离的 JLAS 测试目录");
    // No stream may still be reading when the folder goes.
    const QScopeGuard stopStreams(
        [&] { run.controllers.pointClouds.stopProjectedPointCloudStreams(); });
    AppendPackages(run, folder);
    CheckCorruptPackage(run, folder);
    // Packages sort before the layers in memory.
    CheckPackagePick(run, *LayersOf(run).begin()->second);
    CheckPlanarHeights(run);
    run.context.input.clearPointCloudHover();
}

} // namespace Terrolan
