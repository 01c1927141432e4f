#include "PackedCloud.h"
#include "SelfTestProgram.h"
#include "pointcloud/RegressionCloud.h"

#include <QImage>
#include <QRegularExpression>

using namespace JqTest;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const QString PlanarStream = "JQ_PLANAR_STREAM_TEST";
const QString Density = "JQ_DENSITY_TEST";

// Each scenario draws hundreds of frames in software, so the samples are small.
const RegressionCloud Site = {.patchSide = 110, .basePoints = 4000};
/// Packs into a row of eight tiles, with a seam through the near views. From afar the tiles are
/// small enough to be shown at a coarser level.
const RegressionCloud Corridor = {.patchSide = 130,
                                  .basePoints = 2000,
                                  .baseEast = 525'325,
                                  .baseWidth = 30'000,
                                  .baseHeight = 3000};

class CloudScenarios : public SelfTestProgram {
protected:
    QString site(const RegressionCloud& cloud = Site, const QString& name = "测区.las")
    {
        WriteRegressionCloud(folder.path(name).toStdString(), cloud);
        return folder.path(name);
    }

    /// The values of one field of the metrics, from top to bottom.
    std::vector<double> measured(const QString& field) const
    {
        std::vector<double> values;
        const QRegularExpression pattern("\\b" + field + "=(\\S+)");
        for (const auto& match : pattern.globalMatch(QString::fromStdString(sideFile())))
            values.push_back(match.captured(1).toDouble());
        return values;
    }

    QImage frame(const QString& name) const
    {
        const QImage image(folder.path("report." + name + ".png"));
        EXPECT_FALSE(image.isNull()) << name.toStdString();
        return image;
    }

    /// The checks on points in sight mean something only if these are the patch's.
    void expectThreeNearViews(const QString& field) const
    {
        const auto counts = measured(field);
        ASSERT_EQ(counts.size(), 3);
        EXPECT_GT(counts[0], 2 * 100 * 100);
        EXPECT_LT(counts[1], counts[0] / 5);
        EXPECT_LT(counts[2], counts[1] / 5);
        EXPECT_GT(counts[2], 2 * 10 * 10);
    }
};

TEST_F(CloudScenarios, ThePlanarViewShowsALasFile)
{
    ASSERT_EQ(selfTest({PlanarStream}, {site()}), "PASS\n");
    EXPECT_THAT(sideFile(), HasSubstr("mode=LAS\n"));
    expectThreeNearViews("submitted");
    EXPECT_THAT(measured("pan_span"), ElementsAre(20'000, 2000, 100));
    EXPECT_NE(frame("near-100"), frame("empty"));
    EXPECT_EQ(frame("cleared"), frame("empty"));
}

TEST_F(CloudScenarios, ThePlanarViewStreamsAPackage)
{
    ASSERT_EQ(selfTest({PlanarStream}, {PackCloud(site(Corridor))}), "PASS\n");
    EXPECT_THAT(sideFile(), HasSubstr("mode=JQC\n"));
    expectThreeNearViews("cached");
    EXPECT_THAT(measured("revisit_new_queries"), ElementsAre(0));
    EXPECT_EQ(frame("cleared"), frame("empty"));
}

TEST_F(CloudScenarios, TheProjectedViewStreamsAPackage)
{
    ASSERT_EQ(selfTest({}, {PackCloud(site(Corridor))}), "PASS\n");
    EXPECT_THAT(measured("original_points"), ElementsAre(Corridor.Count()));
    expectThreeNearViews("submitted_visible");
    EXPECT_THAT(measured("rotation_span"), ElementsAre(20'000, 2000, 100));
    EXPECT_NE(frame("rotation-100-0"), frame("rotation-100-59"));
}

TEST_F(CloudScenarios, NearViewsDrawEveryPoint)
{
    const QString sample = site(RegressionCloud(), "测区.laz");
    std::vector<std::vector<double>> drawn;
    // The pick's switch gives way to the density's.
    for (const char* second : {"JQ_POINT_PICK_TEST", "JQ_DENSITY_WHEEL_TEST"}) {
        SCOPED_TRACE(second);
        ASSERT_EQ(selfTest({Density, second}, {sample}), "PASS\n");
        EXPECT_THAT(measured("resident_total"), Each(RegressionCloud().Count()));
        expectThreeNearViews("submitted_visible");
        drawn.push_back(measured("submitted_visible"));
    }
    EXPECT_NE(drawn[0], drawn[1]); // the wheel looks at the other patch
}

TEST_F(CloudScenarios, ACloudInMemoryIsBrowsedAndTurned)
{
    ASSERT_EQ(selfTest({}, {site()}), "PASS\n");
    EXPECT_THAT(measured("updates_during_motion"), ElementsAre(0));
    EXPECT_THAT(measured("rotation_span"), ElementsAre(20'000, 2000, 100));
    EXPECT_NE(frame("0"), frame("60"));
    EXPECT_NE(frame("rotation-2000"), frame("rotation-100"));
}

TEST_F(CloudScenarios, ABadSampleFailsWithTheCheckThatItBreaks)
{
    const QString missing = folder.path("missing.las");
    const QString brokenLas = folder.write("broken.las", "no cloud");
    const QString brokenPackage = folder.write("broken.jlas", "no package");
    const QString elsewhere = folder.path("elsewhere.las");
    WriteCloud(elsewhere.toStdString(), TestCloud());
    const QString crowded = site({.patchSide = 120, .patchDensity = 20}, "crowded.las");
    // The first block is the south-western tile of the finest level: an overview of so many
    // points does without it, so only the stream meets the damage.
    const QString damaged = PackCloud(site({.patchSide = 180}, "damaged.las"));
    QByteArray bytes = folder.read("damaged.jlas");
    folder.write("damaged.jlas", bytes.replace(bytes.indexOf("\x28\xB5\x2F\xFD"), 4, "????"));

    const struct {
        QStringList switches;
        QString sample;
        const char* report;
    } cases[] = {
        {{}, brokenLas, "真实点云加载失败"},
        {{Density}, elsewhere, "近景原始点未全部进入显示：0 / 0"},
        {{}, brokenPackage, "JLAS 加载失败"},
        {{}, damaged, "JLAS 流加载失败、超时或缓存超限"},
        {{}, PackCloud(elsewhere), "JLAS 近景原始点与缓存/绘制不一致"},
        {{PlanarStream}, missing, "二维加载未启动"},
        {{PlanarStream}, brokenPackage, "二维加载失败"},
        {{PlanarStream}, elsewhere, "二维近景显示缺点"},
        {{PlanarStream}, crowded, "二维点云背景不是黑色"},
    };
    for (const auto& [switches, sample, report] : cases)
        EXPECT_EQ(selfTest(switches, {sample}), report) << sample.toStdString();
}

} // namespace
