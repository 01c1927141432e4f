#include "PackedCloud.h"
#include "SelfTestProgram.h"
#include "pointcloud/TestCloud.h"

#include <QDir>
#include <QImage>

namespace JqTest {
namespace {

using testing::ContainsRegex;
using testing::IsEmpty;

class LayerScenariosTest : public SelfTestProgram {
protected:
    /// Moved up by `lift`, so that two files can have their points exactly above one another.
    QString cloud(const QString& name, const TestCloud& shape = {.count = 30'000}, double lift = 0)
    {
        WriteCloudPoints(folder.utf8Path(name), shape.count, [&](std::uint64_t i) {
            auto point = shape.Point(i);
            point.z += lift;
            return point;
        });
        return folder.path(name);
    }

    /// Its header leaves out the northern half of its points.
    QString cloudWithWrongHeader()
    {
        const QString path = cloud("wrong.las");
        SetHeaderExtent(path.toStdString(), {500'000, 500'100, 3'380'000, 3'380'050});
        return path;
    }

    QStringList leftFolders() const { return QDir(folder.path("")).entryList({"jqc-test-*"}); }
};

TEST_F(LayerScenariosTest, TwoCloudsAboveOneAnotherPass)
{
    const QStringList samples{cloud("1 地面 & 道路.las"),
                              cloud("2 屋顶.laz", {.count = 30'000}, 4)};
    EXPECT_EQ(selfTest({}, samples), "PASS\n");
    EXPECT_EQ(QImage(folder.path("report.png")).size(), QSize(1000, 400));
    EXPECT_FALSE(QFile::exists(home.path("system/LastDirectory.ini"))); // no folder is remembered
    EXPECT_THAT(leftFolders(), IsEmpty());
}

TEST_F(LayerScenariosTest, CloudsInMemoryAndAPackagePass)
{
    const QStringList samples{cloudWithWrongHeader(),
                              cloud("b.las", {.count = 500, .east = 500'050}),
                              PackCloud(cloud("c.las", {.count = 30'000, .seed = 2}))};
    EXPECT_EQ(selfTest({}, samples), "PASS\n");
}

TEST_F(LayerScenariosTest, BadSamplesFailWithTheirCheck)
{
    const QString good = cloud("good.las", {.count = 500});
    const struct {
        const char* what;
        QStringList samples;
        const char* report;
    } cases[] = {
        {"none", {}, "至少需要两个点云样例"},
        {"missing", {good, folder.path("missing.las")}, "加载超时或失败"},
        {"the same twice", {good, good}, "追加点云后已有图层丢失"},
        {"package first", {PackCloud(cloud("c.las")), good}, "平面捕捉样例加载失败"},
    };
    for (const auto& [what, samples, report] : cases) {
        EXPECT_EQ(selfTest({}, samples), report) << what;
        EXPECT_THAT(leftFolders(), IsEmpty()) << what;
    }
}

TEST_F(LayerScenariosTest, ThePointPickPassesAndLeavesItsMeasurements)
{
    const QString sample = cloud("测区.las");
    EXPECT_EQ(selfTest({"JQ_POINT_PICK_TEST", "JQ_PROFILE_INDEX_TEST"}, {sample}), "PASS\n");
    EXPECT_THAT(sideFile(),
                ContainsRegex("\npick_ms=[0-9]+ exact=1 layer=projected_las:.*测区.las\n$"));
    EXPECT_FALSE(QImage(folder.path("report.pick.png")).isNull());
}

TEST_F(LayerScenariosTest, TheProfileIndexPassesAndLeavesItsMeasurements)
{
    EXPECT_EQ(selfTest({"JQ_PROFILE_INDEX_TEST"}, {cloud("测区.laz")}), "PASS\n");
    EXPECT_THAT(sideFile(),
                ContainsRegex("\nindexed_ms=[0-9]+ scan_ms=[0-9]+ indexed_inspected=[0-9]+ "
                              "scan_inspected=30000 selected=[1-9][0-9]+ exact_equal=1\n"
                              "twenty_width_queries_ms=[0-9]+\nui_profile_ms=[0-9]+\n$"));
}

} // namespace
} // namespace JqTest
