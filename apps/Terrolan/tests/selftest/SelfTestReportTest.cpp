#include "selftest/SelfTestReport.h"

#include "TestFiles.h"

#include <gmock/gmock.h>

using namespace Terrolan;

TEST(SelfTestReport, TakesWhatFollowsTheOptionAndAnswersInAFile)
{
    EXPECT_FALSE(SelfTestSamples({"Terrolan", "a.las"}));
    EXPECT_EQ(SelfTestSamples({"Terrolan", "a", "--pointcloud-layer-test"}), QStringList());
    EXPECT_EQ(SelfTestSamples({"Terrolan", "--pointcloud-layer-test", "a", "b"}),
              QStringList({"a", "b"}));

    const JqTest::TempFolder folder;
    qputenv("TERROLAN_TEST_REPORT", folder.path("report").toUtf8());
    EXPECT_EQ(ReportSelfTest(false, "图层数量不对"), 1);
    EXPECT_EQ(folder.read("report"), "图层数量不对");
    EXPECT_EQ(ReportSelfTest(true, {}), 0);
    EXPECT_EQ(folder.read("report"), "PASS\n");
    qunsetenv("TERROLAN_TEST_REPORT");
}
