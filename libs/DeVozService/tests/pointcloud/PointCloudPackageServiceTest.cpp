#include "pointcloud/PointCloudPackageService.h"

#include "TestFiles.h"
#include "pointcloud/TestCloud.h"

#include <gtest/gtest.h>

namespace {

TEST(PointCloudPackageService, OpensOnePackageOrPacksLasFiles)
{
    const JqTest::TempFolder folder;
    const std::string las = folder.utf8Path("a.LAS"), package = folder.utf8Path("a.jlas");
    JqTest::WriteCloud(las, {.count = 300});
    const auto load = [&](std::vector<std::string> sources, const std::string& output) {
        return DeVozService::PointCloudPackageService::OpenOrBuildPackage(
            {sources, output, folder.utf8Path("scratch")}, {}, {});
    };
    EXPECT_EQ(load({las}, package).info.pointCount, 300u);
    EXPECT_EQ(load({package + " "}, "").info.pointCount, 300u);

    const std::string link = folder.utf8Path("link.jlas");
    QFile::link(folder.path("a.LAS"), folder.path("link.jlas"));
    const struct {
        std::vector<std::string> sources;
        std::string output;
        std::string message;
    } cases[] = {
        {{}, package, "请至少选择一个 LAS、LAZ 或 JLAS 文件。"},
        {{las + "x"}, package, "点云文件不存在：" + las + "x"},
        {{las, package}, package, "多文件合包只能选择 LAS/LAZ，已有 JLAS 请单独打开：" + package},
        {{las}, " ", "请选择合并后的 JLAS 输出文件。"},
        {{las}, las, "点云集合输出文件必须使用 .jlas后缀。"},
        {{las}, link, "JLAS 输出文件不能覆盖源点云：" + las},
        {{link}, "", "JLAS 文件标识、版本或点记录尺寸无效。"},
    };
    for (const auto& [sources, output, message] : cases) {
        const auto result = load(sources, output);
        EXPECT_FALSE(result.success);
        EXPECT_EQ(result.message, message);
    }
}

} // namespace
