#include "pointcloud/PointCloudData.h"

#include "pointcloud/PointCloudPackageWorkflow.h"

#include <cmath>

namespace Terrolan {

using namespace JqDomain;
using DeVozWorkflow::PointCloudPackageWorkflow;

namespace {

constexpr std::uint64_t OverviewBudget = 100'000;
constexpr std::uint64_t ViewBudget = 1'200'000;

bool fail(QString* errorText, const QString& message)
{
    if (errorText)
        *errorText = message;
    return false;
}

double areaOf(const PointCloudRange& box)
{
    return std::max(box.maxX - box.minX, 1.0) * std::max(box.maxY - box.minY, 1.0);
}

bool isNearlyTheSame(const PointCloudRange& a, const PointCloudRange& b)
{
    return std::max({std::abs(a.minX - b.minX), std::abs(a.maxX - b.maxX),
                     std::abs(a.minY - b.minY), std::abs(a.maxY - b.maxY)}) <= 0.5;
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
    const auto result = PointCloudPackageWorkflow().OpenOrBuildPackage(
        request,
        [&](const PointCloudPackageProgress& report) {
            JqShared::ReportProgress(progress, report.percent, report.message);
        },
        canceled);
    if (!result.success)
        return fail(errorText, QString::fromStdString(result.message));
    m_sourceFiles = cleaned;
    return loadPackageOverview(result.info, errorText, progress);
}

bool PointCloudData::loadPackageOverview(const PointCloudPackageInfo& info, QString* errorText,
                                         const JqShared::ProgressCallback& progress)
{
    if (!info.valid || info.levels.empty())
        return fail(errorText, QString::fromStdString(info.message));
    m_info =
        info.finestTiles.empty() ? PointCloudPackageWorkflow().InspectPackage(info.path) : info;
    if (!m_info.valid)
        return fail(errorText, QString::fromStdString(m_info.message));
    m_packagePath = QString::fromStdString(m_info.path);
    describeCloud(m_info.Bounds(), m_info.hasRgb);

    JqShared::ReportProgress(progress, 97, "正在读取 JLAS 根层总览...");
    PointCloudVisibleSnapshot overview = snapshotOf(bounds().Range(), -1, OverviewBudget);
    if (!applySnapshot(overview))
        return fail(errorText, overview.message);
    m_rootPoints = std::move(overview.query.points);
    promoteViewToOverview();
    JqShared::ReportProgress(progress, 100, "JLAS 点云集合加载完成。");
    return true;
}

bool PointCloudData::queryLevel(const PointCloudRange& box, int level, std::uint64_t budget,
                                QString* errorText)
{
    const PointCloudVisibleSnapshot snapshot = snapshotOf(box, level, budget);
    return applySnapshot(snapshot) || fail(errorText, snapshot.message);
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

osg::Vec3Array* PointCloudData::queryView(const PointCloudRange& box)
{
    const int level = levelFor(box);
    if (level == m_viewLevel && isNearlyTheSame(box, m_viewBox) && !viewPositions()->empty())
        return viewPositions();
    if (!queryLevel(box, level, ViewBudget, nullptr))
        showOverviewAsView();
    m_viewBox = box;
    return viewPositions();
}

PointCloudVisibleSnapshot PointCloudData::snapshotOf(const PointCloudRange& box, int level,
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

int PointCloudData::levelFor(const PointCloudRange& box) const
{
    const double share = std::min(areaOf(box) / areaOf(bounds().Range()), 1.0);
    for (const JlasLevelRecord& level : m_info.levels)
        if (double(level.pointCount) * share <= ViewBudget)
            return level.level;
    return m_info.levels.empty() ? -1 : m_info.levels.back().level;
}

} // namespace Terrolan
