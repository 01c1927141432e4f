#include "pointcloud/PointCloudData.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/PointCloudVisibleSnapshot.h"
#include "text/Utf8.h"

#include <algorithm>

namespace Terrolan {

namespace {

constexpr std::uint64_t OverviewBudget = 100'000;
constexpr std::uint64_t ViewBudget = 1'200'000;

} // namespace

PointCloudData::PointCloudData(const QString& path, int colorMode,
                               const JqShared::ProgressCallback& progress,
                               const JqShared::CancelCallback& canceled)
    : PointDisplayArrays(colorMode)
{
    JqShared::ReportProgress(progress, 10, "正在检查 JLAS 文件头和空间索引...");
    m_info = DeVozWorkflow::PointCloudPackageWorkflow::InspectPackage(
        CleanPackagePath(path).toStdString());
    Require(m_info.valid, m_info.message);
    describeCloud(m_info.Bounds(), m_info.hasRgb);

    JqShared::ReportProgress(progress, 97, "正在读取 JLAS 根层总览...");
    PointCloudVisibleSnapshot overview = finestWithin(OverviewBudget, canceled);
    Require(overview.success, overview.message);
    m_isColourEmpty = m_info.hasRgb && std::ranges::none_of(overview.query.points, [](auto& p) {
                          return p.red || p.green || p.blue;
                      });
    if (m_isColourEmpty) {
        m_info.hasRgb = false;
        describeCloud(m_info.Bounds(), false);
    }
    m_rootPoints = std::move(overview.query.points);
    setOverview({overview.positions, std::move(overview.attributes)});
    JqShared::ReportProgress(progress, 100, "JLAS 点云集合加载完成。");
}

void PointCloudData::loadWholeView(const JqShared::CancelCallback& canceled)
{
    PointCloudVisibleSnapshot view = finestWithin(ViewBudget, canceled);
    JqShared::ThrowIfCanceled(canceled);
    if (view.success)
        setViewPoints({view.positions, std::move(view.attributes)});
}

QString PointCloudData::sourcePath() const
{
    return ToQString(m_info.path);
}

PointCloudVisibleSnapshot
PointCloudData::finestWithin(std::uint64_t budget, const JqShared::CancelCallback& canceled) const
{
    PointCloudViewRequest request;
    request.packagePath = sourcePath();
    request.viewBox = bounds().Range();
    request.origin = displayOrigin();
    request.pointBudget = budget;
    return BuildVisibleSnapshot(request, canceled);
}

} // namespace Terrolan
