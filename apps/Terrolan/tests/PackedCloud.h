#pragma once

#include "pointcloud/PointCloudPackageWorkflow.h"

#include <QString>
#include <gtest/gtest.h>

namespace JqTest {

/// Packs "site.las" into "site.jlas" beside it, and gives that path. Small tiles give even a small
/// cloud several blocks and levels.
inline QString PackCloud(const QString& las, std::uint64_t tilePoints = 10'000)
{
    const QString package = las.section('.', 0, -2) + ".jlas";
    const auto result = DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
        {{las.toStdString()}, package.toStdString(), {}, tilePoints, tilePoints, tilePoints});
    EXPECT_TRUE(result.success) << result.message;
    return package;
}

} // namespace JqTest
