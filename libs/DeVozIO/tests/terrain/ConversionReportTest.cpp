#include "terrain/ConversionReport.h"

#include "TestFiles.h"

#include <gmock/gmock.h>

using namespace DeVozIO;
using namespace JqDomain;

TEST(ConversionReport, IsNamedAfterTheTarget)
{
    const JqTest::TempFolder folder;
    TifToJqtConversionResult result;
    std::string error;
    ASSERT_TRUE(PrepareConversionWorkspace("", folder.utf8Path("out/a.b.jdem"), result, error));
    EXPECT_EQ(result.reportPath, folder.utf8Path("out/a.b_conversion_report.txt"));
    ASSERT_TRUE(PrepareConversionWorkspace(folder.utf8Path("work"), "/x/.jdem", result, error));
    EXPECT_EQ(result.reportPath, folder.utf8Path("work/terrain_conversion_report.txt"));

    folder.write("file", "");
    EXPECT_FALSE(PrepareConversionWorkspace("", folder.utf8Path("file/a.jdem"), result, error));
    EXPECT_EQ(error, "转换工作目录创建失败");
    EXPECT_EQ(result.workspaceDirectory, folder.utf8Path("work"));
}

TEST(ConversionReport, CountsAsWrittenOnlyWhenItIsOnDisk)
{
    const JqTest::TempFolder folder;
    TifToJqtConversionResult result{
        .sourceInspection = {.extent = {1, 2, 3, 4.5}, .metadataIssue = "无投影"},
        .reportPath = folder.utf8Path("report.txt"),
        .stageResults = {{TerrainConversionStage::PackageWriting, true, false, "中断"}},
        .message = "失败"};
    {
        const JqTest::FullDisk full(50);
        EXPECT_FALSE(WriteConversionReport({}, result));
    }
    EXPECT_FALSE(result.reportWritten);
    ASSERT_TRUE(WriteConversionReport({}, result));
    EXPECT_THAT(folder.read("report.txt").toStdString(),
                testing::EndsWith("skeletonOnly=true\n\nmetadataIssue=无投影\nextent=1,3,2,4.5\n\n"
                                  "阶段结果:\n- jqt 写包 | ready=true | completed=false | 中断\n\n"
                                  "summary=失败\n"));
}
