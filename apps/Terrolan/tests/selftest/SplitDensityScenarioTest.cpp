#include "PackedCloud.h"
#include "SelfTestProgram.h"
#include "pointcloud/RegressionCloud.h"

#include <QImage>

using namespace JqTest;
using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

class SplitDensityScenario : public SelfTestProgram {
protected:
    std::string reportOn(const QString& view, const QString& sample)
    {
        return selfTest({"JQ_SPLIT_DENSITY_TEST=" + view}, {sample});
    }

    void expectBothViewsPass(const QString& sample)
    {
        for (const char* view : {"planar", "projected"}) {
            SCOPED_TRACE(view);
            EXPECT_EQ(reportOn(view, sample), "PASS\n") << sideFile();
            // The view did shrink to a half and to a third.
            EXPECT_THAT(sideFile(), ContainsRegex("^(span=[0-9]+ layout=0 [^\n]* scale=1 [^\n]*\n"
                                                  "[^\n]* layout=1 [^\n]* scale=2\\.0[^\n]*\n"
                                                  "[^\n]* layout=2 [^\n]* scale=3\\.0[^\n]*\n"
                                                  "[^\n]* layout=3 [^\n]* scale=1 [^\n]*\n){3}$"));
            EXPECT_FALSE(QImage(folder.path("report.100-3.png")).isNull());
        }
    }

    const QString las = folder.path("site.las");
};

} // namespace

TEST_F(SplitDensityScenario, PassesOnACloudInMemory)
{
    WriteRegressionCloud(las.toStdString());
    expectBothViewsPass(las);
}

TEST_F(SplitDensityScenario, PassesOnAPackage)
{
    WriteRegressionCloud(las.toStdString());
    expectBothViewsPass(PackCloud(las));
}

TEST_F(SplitDensityScenario, FailsOnABrokenFileAndOnACloudElsewhere)
{
    EXPECT_EQ(reportOn("planar", folder.write("text.las", "no cloud")), "同屏测试加载失败");

    WriteCloud(las.toStdString(), {.count = 100});
    EXPECT_EQ(reportOn("planar", las), "同屏或恢复单屏后的点数超出稳定显示容差");
    EXPECT_THAT(sideFile(), HasSubstr("submitted_core=0 "));
}
