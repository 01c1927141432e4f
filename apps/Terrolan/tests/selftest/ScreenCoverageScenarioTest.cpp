#include "SelfTestProgram.h"
#include "pointcloud/TestCloud.h"

#include <QImage>

using namespace JqTest;
using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

class ScreenCoverageScenario : public SelfTestProgram {
protected:
    /// A square under the scenario's cameras. It needs no display.
    std::string reportOn(std::uint64_t points, double side)
    {
        WriteCloud(folder.utf8Path("测区.las"), {.count = points,
                                                 .east = 500'000 - side / 2,
                                                 .north = 3'000'000 - side / 2,
                                                 .width = side,
                                                 .height = side});
        return selfTest({"JQ_SCREEN_COVERAGE_TEST", "QT_QPA_PLATFORM=offscreen"},
                        {folder.path("测区.las")});
    }
};

} // namespace

TEST_F(ScreenCoverageScenario, PassesOnADenseCloudAndRecordsFourStages)
{
    ASSERT_EQ(reportOn(200'000, 400), "PASS\n") << sideFile();
    EXPECT_THAT(sideFile(),
                ContainsRegex("^(old_depth_cut_empty_quadrants=[1-9][0-9]*\n"
                              "stage=[0-3] raw=200000 sampled=[0-9]+ checked_quadrants=[0-9]+ "
                              "empty_quadrants=0 repeat_equal=1 pan_overlap=[0-9.]+\n){4}$"));
    EXPECT_THAT(sideFile(), ContainsRegex("stage=1 [^\n]* pan_overlap=0\\.[89]"));
    EXPECT_EQ(QImage(folder.path("report.3.png")).size(), QSize(960, 540));
}

TEST_F(ScreenCoverageScenario, FailsOnASampleThatProvesNothing)
{
    EXPECT_EQ(reportOn(80'000, 400), "覆盖测试未正确触发超预算查询");
    EXPECT_EQ(reportOn(80'001, 20), "超预算区域覆盖或稳定性回归失败"); // too few quadrants
    EXPECT_THAT(sideFile(), HasSubstr("stage=0 raw=80001"));
}
