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

    /// Resident blocks grow with the extent, which one far point widens. Smaller blocks draw their
    /// least or all of their points, and a view that thins out with its width would pass.
    void writeSite() const
    {
        const RegressionCloud site = {.patchDensity = 0.8, .basePoints = 2000};
        WriteCloudPoints(las.toStdString(), site.Count(), [&](std::uint64_t i) {
            auto point = site.Point(i);
            point.x += i == 0 ? 16'000 : 0;
            return point;
        });
    }

    void expectBothViewsPass(const QString& sample)
    {
        QList<QImage> frames;
        for (const char* view : {"planar", "projected"}) {
            SCOPED_TRACE(view);
            EXPECT_EQ(reportOn(view, sample), "PASS\n") << sideFile();
            // The view did shrink to a half and to a third.
            EXPECT_THAT(sideFile(), ContainsRegex("^(span=[0-9]+ layout=0 [^\n]* scale=1 [^\n]*\n"
                                                  "[^\n]* layout=1 [^\n]* scale=2\\.0[^\n]*\n"
                                                  "[^\n]* layout=2 [^\n]* scale=3\\.0[^\n]*\n"
                                                  "[^\n]* layout=3 [^\n]* scale=1 [^\n]*\n){3}$"));
            frames << QImage(folder.path("report.100-3.png"));
            EXPECT_FALSE(frames.last().isNull());
        }
        EXPECT_NE(frames[0], frames[1]); // the switch's value did choose the view
    }

    const QString las = folder.path("site.las");
};

} // namespace

TEST_F(SplitDensityScenario, PassesOnACloudInMemory)
{
    writeSite();
    expectBothViewsPass(las);
}

TEST_F(SplitDensityScenario, PassesOnAPackage)
{
    writeSite();
    expectBothViewsPass(PackCloud(las));
}

TEST_F(SplitDensityScenario, FailsOnABrokenFileAndOnACloudElsewhere)
{
    EXPECT_EQ(reportOn("planar", folder.write("text.las", "no cloud")), "同屏测试加载失败");

    WriteCloud(las.toStdString(), {.count = 100});
    EXPECT_EQ(reportOn("planar", las), "同屏或恢复单屏后的点数超出稳定显示容差");
    EXPECT_THAT(sideFile(), HasSubstr("submitted_core=0 "));
}

TEST_F(SplitDensityScenario, FailsOnAPackageWithADamagedBlock)
{
    writeSite();
    QFile package(PackCloud(las));
    ASSERT_TRUE(package.open(QIODevice::ReadWrite));
    package.seek(package.size() / 10); // the finest level comes first, and the overview is whole
    package.write(QByteArray(package.size() / 2, 0));
    package.close();
    EXPECT_EQ(reportOn("planar", package.fileName()), "同屏流加载失败或超出缓存上限");
}
