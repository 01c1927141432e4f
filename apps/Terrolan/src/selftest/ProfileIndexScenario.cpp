#include "selftest/ProfileIndexScenario.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "profile/PointCloudProfilePanel.h"
#include "selftest/RawPoints.h"
#include "selftest/Scenarios.h"
#include "selftest/SingleSample.h"
#include "workbench/Controllers.h"

#include <QDoubleSpinBox>
#include <QElapsedTimer>

#include <tuple>

namespace Terrolan {

using namespace JqDomain;
using DeVozWorkflow::PointCloudPackageWorkflow;

namespace {

void SortPoints(PointCloudProfileResult& profile)
{
    std::ranges::sort(profile.points, {}, [](const PointCloudProfilePoint& p) {
        return std::tie(p.distance, p.z, p.red, p.green, p.blue, p.intensity, p.sourceIndex,
                        p.classification, p.returnNumber);
    });
}

/// Leaves the line at the last width.
void TimeTwentyWidths(const DeVozIO::DirectLasLodStore& store, PointCloudProfileRequest& line,
                      MetricsFile& metrics)
{
    QElapsedTimer timer;
    timer.start();
    for (int i = 0; i < 20; ++i) {
        line.totalWidth = 1 + i * 0.1;
        Require(store.ExtractProfile(line, {}, {}).success, "连续改宽度查询失败");
    }
    metrics.write(QString("twenty_width_queries_ms=%1").arg(timer.elapsed()));
}

} // namespace

void CompareIndexedProfile(const DeVozIO::DirectLasLodStore& store, PointCloudProfileRequest line,
                           MetricsFile* metrics)
{
    line.lasFiles = store.Sources();
    QElapsedTimer timer;
    timer.start();
    auto indexed = store.ExtractProfile(line);
    const qint64 indexedMs = timer.restart();
    auto scanned = PointCloudPackageWorkflow::ExtractProfile(line);
    const qint64 scanMs = timer.elapsed();

    SortPoints(indexed);
    SortPoints(scanned);
    const bool identical = indexed.success && scanned.success && indexed.points == scanned.points;
    if (metrics)
        metrics->write(QString("indexed_ms=%1 scan_ms=%2 indexed_inspected=%3 scan_inspected=%4 "
                               "selected=%5 exact_equal=%6")
                           .arg(indexedMs)
                           .arg(scanMs)
                           .arg(indexed.inspectedPoints)
                           .arg(scanned.inspectedPoints)
                           .arg(indexed.points.size())
                           .arg(int(identical)));
    Require(identical, QString("索引剖面与原文件扫描结果不一致：%1 / %2")
                           .arg(indexed.points.size())
                           .arg(scanned.points.size()));
}

bool ExtractProfileInWindow(const SelfTestRun& run, const PointCloudProfileRequest& line,
                            int limitMs)
{
    PointCloudProfileController& profile = run.controllers.profile;
    run.context.views.setCurrentView(ViewKind::Projected);
    profile.startPointCloudProfileSelection();
    profile.panel().widthBox().setValue(line.totalWidth);
    profile.acceptProfilePoint({line.startX, line.startY, 0});
    profile.acceptProfilePoint({line.endX, line.endY, 0});
    return ProcessEventsUntil([&] { return !profile.isExtracting(); }, limitMs);
}

bool ChartShowsWholeBand(const SelfTestRun& run)
{
    const PointCloudProfileController& profile = run.controllers.profile;
    std::size_t inBand = 0;
    for (const ProfileSource& source : profile.profileSources(ViewKind::Projected)) {
        const auto part = source.store ? source.store->ExtractProfile(source.request)
                                       : PointCloudPackageWorkflow::ExtractProfile(source.request);
        if (!part.success)
            return false;
        inBand += part.points.size();
    }
    return std::size_t(profile.panel().chart().points().count()) == inBand;
}

void RunProfileIndexScenario(const SelfTestRun& run, SingleSample& sample)
{
    const DeVozIO::DirectLasLodStore& store = *sample.layer->directStore;
    const osg::Vec3d middle = MiddlePointOf(store);
    PointCloudProfileRequest line{middle.x() - 50, middle.y() - 10, middle.x() + 50,
                                  middle.y() + 10, 2};
    CompareIndexedProfile(store, line, &sample.metrics);
    TimeTwentyWidths(store, line, sample.metrics);

    QElapsedTimer timer;
    timer.start();
    const bool finished = ExtractProfileInWindow(run, line, 10'000);
    sample.metrics.write(QString("ui_profile_ms=%1").arg(timer.elapsed()));
    Require(finished, "界面剖面查询超时");
    Require(ChartShowsWholeBand(run), "界面剖面未显示剖面带内全部点");
}

} // namespace Terrolan
