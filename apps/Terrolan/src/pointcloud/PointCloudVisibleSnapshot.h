#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointDisplayArrays.h"

#include <QString>

namespace Terrolan {

/// What a view wants of a package.
struct PointCloudViewRequest {
    QString packagePath;
    bool buildDisplay = true; // else only the query's own result
    JqDomain::MapExtent dataBounds;
    osg::Vec3d origin;
    JqDomain::MapExtent viewBox;
    // These four go into the package query as they are.
    bool useViewFrustum = false;
    JqDomain::PointCloudViewProjection viewProjection = {};
    double focusNdcX = 0;
    double focusNdcY = 0;
    /// The focus box gets a finer level than the rest, if one fits the budget.
    bool focusValid = false;
    JqDomain::MapExtent focusBox;
    double marginFactor = 0.15; // added on each side by JqcLodQueryController
    std::uint64_t pointBudget = 1'200'000;
    int level = -1;            // negative: the finest that fits
    std::uint64_t viewKey = 0; // the caller's own; it comes back in the snapshot
};

/// The answer. One without points is no success.
struct [[nodiscard]] PointCloudVisibleSnapshot {
    bool success = false;
    bool canceled = false;
    QString packagePath;
    QString message;
    int centerLevel = -1;
    int outerLevel = -1;
    int focusLevel = -1;
    bool focusApplied = false;
    JqDomain::MapExtent viewBox;
    std::uint64_t viewKey = 0;
    JqDomain::PointCloudPackageQueryResult query; // of the view box
    osg::ref_ptr<osg::Vec3Array> positions;       // null without `buildDisplay`
    std::vector<PointDisplayAttributes> attributes;
};

/// Any thread may call it. Nothing is thrown.
PointCloudVisibleSnapshot BuildVisibleSnapshot(const PointCloudViewRequest& request,
                                               const JqShared::CancelCallback& canceled = {});

/// Finite, with a width and a height.
bool IsValidBox(const JqDomain::MapExtent& box);

/// Trimmed, with forward slashes and without "." and "..".
QString CleanPackagePath(const QString& path);

} // namespace Terrolan
