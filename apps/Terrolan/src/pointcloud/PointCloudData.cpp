#include "pointcloud/PointCloudData.h"

#include "FailWith.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <cmath>

namespace Terrolan {

using namespace JqDomain;
using DeVozWorkflow::PointCloudPackageWorkflow;

namespace {

constexpr std::uint64_t OverviewBudget = 100'000;
constexpr std::uint64_t ViewBudget = 1'200'000;

double AreaOf(const MapExtent& box)
{
    return std::max(box.Width(), 1.0) * std::max(box.Height(), 1.0);
}

} // namespace

bool PointCloudData::openOrBuildPackage(const QStringList& sources, const QString& outputPath,
                                        const JqShared::ProgressCallback& progress,
                                        QString* errorText,
                                        const JqShared::CancelCallback& canceled)
{
    PointCloudPackageBuildRequest request;
    QStringList cleaned;
    for (const QString& source : sources) {
        cleaned << CleanPackagePath(source);
        request.sourceFiles.push_back(cleaned.back().toStdString());
    }
    request.outputPath = outputPath.toStdString();
    const auto result = PointCloudPackageWorkflow::OpenOrBuildPackage(
        request,
        [&](const PointCloudPackageProgress& report) {
            JqShared::ReportProgress(progress, report.percent, report.message);
        },
        canceled);
    if (!result.success)
        return FailWith(errorText, ToQString(result.message));
    m_sourceFiles = cleaned;
    return loadPackageOverview(result.info, errorText, progress);
}

bool PointCloudData::loadPackageOverview(const PointCloudPackageInfo& info, QString* errorText,
                                         const JqShared::ProgressCallback& progress)
{
    if (!info.valid || info.levels.empty())
        return FailWith(errorText, ToQString(info.message));
    m_info = info.finestTiles.empty() ? PointCloudPackageWorkflow::InspectPackage(info.path) : info;
    if (!m_info.valid)
        return FailWith(errorText, ToQString(m_info.message));
    m_packagePath = ToQString(m_info.path);
    describeCloud(m_info.Bounds(), m_info.hasRgb);

    JqShared::ReportProgress(progress, 97, "正在读取 JLAS 根层总览...");
    PointCloudVisibleSnapshot overview = snapshotOf(bounds().Range(), -1, OverviewBudget);
    m_isColourEmpty = m_info.hasRgb && std::ranges::none_of(overview.query.points, [](auto& p) {
                          return p.red || p.green || p.blue;
                      });
    if (m_isColourEmpty) {
        m_info.hasRgb = false;
        describeCloud(m_info.Bounds(), false);
    }
    if (!applySnapshot(overview))
        return FailWith(errorText, overview.message);
    m_rootPoints = std::move(overview.query.points);
    promoteViewToOverview();
    JqShared::ReportProgress(progress, 100, "JLAS 点云集合加载完成。");
    return true;
}

bool PointCloudData::queryLevel(const MapExtent& box, int level, std::uint64_t budget,
                                QString* errorText)
{
    const PointCloudVisibleSnapshot snapshot = snapshotOf(box, level, budget);
    return applySnapshot(snapshot) || FailWith(errorText, snapshot.message);
}

bool PointCloudData::applySnapshot(const PointCloudVisibleSnapshot& snapshot)
{
    if (!snapshot.success || !snapshot.positions || snapshot.positions->empty() ||
        CleanPackagePath(snapshot.packagePath) != CleanPackagePath(m_packagePath))
        return false;
    setViewPoints({snapshot.positions, snapshot.attributes});
    m_viewLevel = snapshot.centerLevel;
    m_viewBox = snapshot.viewBox;
    return true;
}

osg::Vec3Array* PointCloudData::queryView(const MapExtent& box)
{
    const int level = levelFor(box);
    if (level == m_viewLevel && box.IsNear(m_viewBox, 0.5) && !viewPositions()->empty())
        return viewPositions();
    if (!queryLevel(box, level, ViewBudget, nullptr))
        showOverviewAsView();
    m_viewBox = box;
    return viewPositions();
}

PointCloudVisibleSnapshot PointCloudData::snapshotOf(const MapExtent& box, int level,
                                                     std::uint64_t budget) const
{
    PointCloudViewRequest request;
    request.packagePath = m_packagePath;
    request.dataBounds = request.viewBox = box;
    request.origin = displayOrigin();
    request.pointBudget = budget;
    request.level = level;
    return BuildVisibleSnapshot(request);
}

int PointCloudData::levelFor(const MapExtent& box) const
{
    const double share = std::min(AreaOf(box) / AreaOf(bounds().Range()), 1.0);
    for (const JlasLevelRecord& level : m_info.levels)
        if (double(level.pointCount) * share <= ViewBudget)
            return level.level;
    return m_info.levels.empty() ? -1 : m_info.levels.back().level;
}

} // namespace Terrolan
