#include "pointcloud/PointCloudVisibleSnapshot.h"

#include "layers/LayerPaths.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QDir>

#include <cmath>

namespace Terrolan {

using namespace JqDomain;
using JqShared::CancelCallback;

namespace {

constexpr std::size_t PointsBetweenCancelChecks = 16'384;

PointCloudPackageQueryResult Query(const PointCloudViewRequest& request, const MapExtent& box,
                                   int level, const CancelCallback& canceled)
{
    const PointCloudPackageQueryRequest wanted{
        .packagePath = CleanPackagePath(request.packagePath).toStdString(),
        .level = level,
        .maxPoints = request.pointBudget,
        .useViewFrustum = request.useViewFrustum,
        .viewProjection = request.viewProjection,
        .focusNdcX = request.focusNdcX,
        .focusNdcY = request.focusNdcY};
    return DeVozWorkflow::PointCloudPackageWorkflow::Query(wanted.Over(box), {}, canceled);
}

/// The points of the focus box, if it can have finer ones than the rest.
std::vector<PointCloudPackagePoint> QueryFocus(const PointCloudViewRequest& request,
                                               const CancelCallback& canceled,
                                               PointCloudVisibleSnapshot& snapshot)
{
    if (!request.focusValid || snapshot.outerLevel <= 0 || !IsValidBox(request.focusBox))
        return {};
    auto focus = Query(request, request.focusBox, -1, canceled);
    if (focus.canceled)
        throw JqShared::Canceled("JLAS 焦点细节查询已取消。");
    if (!focus.success || focus.points.empty() || focus.level < 0 ||
        focus.level >= snapshot.outerLevel)
        return {};
    snapshot.focusApplied = true;
    snapshot.focusLevel = snapshot.centerLevel = focus.level;
    return std::move(focus.points);
}

void BuildDisplay(const PointCloudViewRequest& request, const CancelCallback& canceled,
                  PointCloudVisibleSnapshot& snapshot)
{
    const auto focusPoints = QueryFocus(request, canceled, snapshot);
    DisplayPoints display;
    display.reserve(snapshot.query.points.size() + focusPoints.size());
    const auto add = [&](const PointCloudPackagePoint& point) {
        if (display.attributes.size() % PointsBetweenCancelChecks == 0)
            JqShared::ThrowIfCanceled(canceled, "JLAS 显示快照生成已取消。");
        display.add(point, request.origin);
    };
    for (const auto& point : snapshot.query.points)
        if (!snapshot.focusApplied || !request.focusBox.Contains(point.x, point.y))
            add(point);
    std::ranges::for_each(focusPoints, add);
    snapshot.positions = display.positions;
    snapshot.attributes = std::move(display.attributes);
}

} // namespace

PointCloudVisibleSnapshot BuildVisibleSnapshot(const PointCloudViewRequest& request,
                                               const CancelCallback& canceled)
{
    PointCloudVisibleSnapshot snapshot;
    snapshot.packagePath = CleanPackagePath(request.packagePath);
    snapshot.viewBox = request.viewBox;
    snapshot.viewKey = request.viewKey;
    try {
        snapshot.query = Query(request, request.viewBox, request.level, canceled);
        snapshot.canceled = snapshot.query.canceled;
        snapshot.centerLevel = snapshot.outerLevel = snapshot.query.level;
        snapshot.message = ToQString(snapshot.query.message);
        if (!snapshot.query.success || snapshot.query.points.empty())
            return snapshot;
        if (request.buildDisplay)
            BuildDisplay(request, canceled, snapshot);
        snapshot.success = true;
    } catch (const JqShared::Canceled& stop) {
        snapshot.canceled = snapshot.query.canceled = true;
        snapshot.query.success = false;
        snapshot.message = stop.what();
    } catch (...) {
        snapshot.message = ToQString(JqShared::CurrentErrorText());
    }
    return snapshot;
}

bool IsValidBox(const MapExtent& box)
{
    return box.IsFinite() && box.HasArea();
}

QString CleanPackagePath(const QString& path)
{
    return QDir::cleanPath(CleanLayerPath(path));
}

} // namespace Terrolan
