#include "MergeFixture.h"

using JqTest::MadeUpFlight;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class SourceDiscovery : public MergeFixture {
protected:
    void Fly(const QString& cloud, double cloudStart, const QString& sbet, double sbetStart) const
    {
        MadeUpFlight{{{0, 0}, {200, 0}}, cloudStart}.WriteCloud(folder.utf8Path(cloud), {0, 0},
                                                                {20, 20});
        MadeUpFlight{{{0, 0}, {200, 0}}, sbetStart}.WriteSbet(folder.utf8Path(sbet));
    }
};

} // namespace

TEST_F(SourceDiscovery, NamesDecideAndADateInAParentFolderDoesNot)
{
    for (const char* name :
         {"Area_Strip01.las", "Area_Strip02.LAZ", "area_strip01_sbet.out", "02/x_SBET.out"})
        folder.write(QString("2024-05-01/") + name, "never read");
    const auto found = Discover();
    ASSERT_EQ(found.message,
              "已从列表自动匹配 2 个点云和 2 个 SBET 航迹文件，其中 GPS 时间兜底匹配 0 个。");
    EXPECT_EQ(found.sources[1].sourceId, "02");
    EXPECT_THAT(found.sources[1].sbetPaths,
                ElementsAre(folder.utf8Path("2024-05-01/02/x_SBET.out")));
}

TEST_F(SourceDiscovery, FlightsMayHaveTheSameNamesInFoldersOfTheirOwn)
{
    for (const char* flight : {"架次一", "架次二"})
        for (const char* name : {"/lidars/cloud_merged.las", "/nav/trajectory_sbet.out"})
            folder.write(QString(flight) + name, "never read");
    const auto found = Discover();
    ASSERT_TRUE(found.success) << found.message;
    EXPECT_EQ(found.sources[0].sourceId, "架次一");
    EXPECT_EQ(found.sources[1].sourceId, "架次二");
    EXPECT_THAT(found.sources[1].sbetPaths,
                ElementsAre(folder.utf8Path("架次二/nav/trajectory_sbet.out")));
}

TEST_F(SourceDiscovery, GpsTimeDecidesWhereNamesDoNot)
{
    const double adjustedWithoutItsBit = 2300 * 604800.0 + 5000 - 1e9;
    const struct {
        double cloudStart, sbetStart;
        bool matches;
    } cases[] = {{5000, 5000 - 20 - 170, true},
                 {5000, 5000 - 20 - 190, false},
                 {604795, 604790, true},
                 {adjustedWithoutItsBit, 5000, true}};
    Fly("b.laz", 90000, "x_sbet.out", 90000);
    for (const auto& [cloudStart, sbetStart, matches] : cases) {
        Fly("a.las", cloudStart, "y_sbet.out", sbetStart);
        const auto found = Discover();
        ASSERT_EQ(found.success, matches) << sbetStart << found.message;
        if (matches)
            EXPECT_THAT(found.sources[0].sbetPaths, ElementsAre(folder.utf8Path("y_sbet.out")));
        else
            EXPECT_THAT(found.message, StartsWith("航迹文件无法通过名称或 GPS 时间唯一匹配点云："));
    }
}

TEST_F(SourceDiscovery, GpsTimeCorrectsNamesThatLeaveACloudWithout)
{
    Fly("001.las", 5000, "DJI_202405010900_001_sbet.out", 5000);
    Fly("002.las", 90000, "DJI_202405020900_001_sbet.out", 90000);
    const auto found = Discover();
    ASSERT_TRUE(found.success) << found.message;
    EXPECT_THAT(found.sources[1].sbetPaths,
                ElementsAre(folder.utf8Path("DJI_202405020900_001_sbet.out")));
}

TEST_F(SourceDiscovery, BlocksOfOneFlightAreToBeJoinedFirst)
{
    for (const QString sbet : {"trajectory_sbet.out", "block01_sbet.out"}) {
        Fly("block01.las", 5000, sbet, 5000);
        Fly("block02.las", 5010, sbet, 5000);
        EXPECT_THAT(Discover().message, HasSubstr("同一架次分块导出的点云，请先合成一个"));
        QFile::remove(folder.path(sbet));
    }
}

TEST_F(SourceDiscovery, MissingAndCutFilesAreNamed)
{
    Fly("a.las", 1000, "x_sbet.out", 1000);
    EXPECT_EQ(Discover().message, "阶梯接边至少需要两个点云文件。");
    Fly("b.las", 9000, "x_sbet.out", 1000);
    EXPECT_THAT(Discover().message,
                StartsWith("点云没有匹配到航迹：" + folder.utf8Path("b.las") + "。"));
    folder.write("b.las", folder.read("b.las").chopped(3));
    EXPECT_EQ(Discover().message,
              "自动匹配失败：点云 GPS 时间读取中断：" + folder.utf8Path("b.las"));
    folder.write("x_sbet.out", QByteArray(100, 0));
    EXPECT_EQ(Discover().message,
              "自动匹配失败：SBET 文件大小无效：" + folder.utf8Path("x_sbet.out"));
}
