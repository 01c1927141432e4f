#include "DialogDriver.h"
#include "ErrorOf.h"
#include "SelfTestProgram.h"
#include "pointcloud/TestCloud.h"
#include "selftest/Scenarios.h"

#include <QThread>
#include <sys/stat.h>

using namespace JqTest;

using SelfTestEntry = SelfTestProgram;

// Without a sound sample each scenario stops at once, and its message tells which one ran.
TEST_F(SelfTestEntry, TheFirstSwitchThatAppliesChoosesTheScenario)
{
    const QString coverage = "JQ_SCREEN_COVERAGE_TEST=0", raster = "JQ_RASTER_PATH_TEST",
                  format = "JQ_FORMAT_EXTENSION_TEST", split = "JQ_SPLIT_DENSITY_TEST",
                  planar = "JQ_PLANAR_STREAM_TEST", density = "JQ_DENSITY_TEST";
    const QString las = folder.path("missing.las"), package = folder.path("missing.JLAS");
    const struct {
        QStringList switches;
        QStringList samples;
        const char* report;
    } cases[] = {
        {{coverage, raster, format, split, planar}, {}, "此自检需要一个样本文件"},
        {{raster, format, split, planar}, {}, "缺少 TIFF 路径"},
        {{format, split, planar}, {}, "缺少后缀测试目录或 LAS 样例"},
        {{split, planar}, {las}, "同屏测试加载未启动"},
        {{split}, {}, "此自检需要一个样本文件"},
        {{planar, density}, {package}, "二维加载未启动"},
        {{density}, {package}, "JLAS 加载失败"},
        {{density, "JQ_RASTER_REFINEMENT_TEST"}, {}, "至少需要两个点云样例"},
    };
    for (const auto& [switches, samples, report] : cases)
        EXPECT_EQ(selfTest(switches, samples), report) << switches.join(' ').toStdString();
}

TEST_F(SelfTestEntry, ARunThatIsKilledLeavesNoEarlierPass)
{
    const QString report = folder.write("report", "PASS\n");
    // Nobody reads this pipe, so the run can't get past opening its metrics.
    ASSERT_EQ(mkfifo(folder.utf8Path("report.metrics.txt").c_str(), 0600), 0);
    WriteCloud(folder.utf8Path("site.las"), {.count = 100});

    QProcess program;
    start(program, {"JQ_SCREEN_COVERAGE_TEST"}, {folder.path("site.las")});
    EXPECT_TRUE(waitUntil([&] { return QFile::exists(folder.path("site.las.jlas")); }));
    program.kill();
    ASSERT_TRUE(program.waitForFinished(-1));
    EXPECT_FALSE(QFile::exists(report));
}

TEST_F(SelfTestEntry, WithoutAReportTheExitCodeTellsAndSideFilesLandInTheWorkingFolder)
{
    WriteCloud(folder.utf8Path("site.las"), {.count = 100});
    const TempFolder working;
    QProcess program;
    program.setWorkingDirectory(working.path());
    start(program, {"JQ_SCREEN_COVERAGE_TEST", "TERROLAN_TEST_REPORT="}, {folder.path("site.las")});
    ASSERT_TRUE(program.waitForFinished(-1));
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 1);
    EXPECT_EQ(working.files(), QStringList{".metrics.txt"});
}

TEST(SelfTestWait, AStallDoesNotUseTheLimitUpButALimitDoesEndTheWait)
{
    int passes = 0;
    const auto doneAtTheFifthPass = [&] {
        QThread::msleep(passes == 0 ? 200 : 0);
        return ++passes == 5;
    };
    EXPECT_TRUE(Terrolan::ProcessEventsUntil(doneAtTheFifthPass, 100));
    EXPECT_FALSE(Terrolan::ProcessEventsUntil([] { return false; }, 100));
}

TEST(MiddleButtonCheck, TheProjectedViewsCameraPasses)
{
    EXPECT_EQ(ErrorOf(Terrolan::CheckMiddleButtonCamera), "");
}
