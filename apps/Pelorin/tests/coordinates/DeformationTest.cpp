#include "PelorinFixture.h"

#include "coordinates/DeformationFields.h"
#include "coordinates/ProjectionDeformPage.h"
#include "coordinates/ProjectionPointDelegate.h"
#include "text/Utf8.h"

#include <QHeaderView>

using namespace JqDomain;
using namespace JqTest;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class Deformation : public PelorinFixture {
protected:
    Pelorin::ProjectionDeformPage& tab() const
    {
        return *window->findChild<Pelorin::ProjectionDeformPage*>();
    }
    PointTable& table() const { return tab().table(); }
    PointTable& segments() const { return tab().segmentTable(); }
    QLineEdit& field(const QString& label) const { return *editor<QLineEdit>(tab(), label); }
    bool isOverLimit(int row) const
    {
        return table().item(row, 6)->background() == RoVuzizUi::OverLimitColor;
    }

    std::string visibleNames() const
    {
        std::string names;
        for (int row = 0; row < table().rowCount(); ++row)
            names += table().isRowHidden(row) ? "" : table().text(row, 0) + ' ';
        return names;
    }

    /// Nine plane points of the 117° zone, each 200 m above the last: four segments.
    void segmentAClimb()
    {
        meridian().setText("117:00:00.00000E");
        QByteArray file;
        for (int i = 0; i < 9; ++i)
            file += QString("P%1,%2,%3,%4\n")
                        .arg(i + 1)
                        .arg(3500000 + 900 * i)
                        .arg(550000 + 2100 * i)
                        .arg(200 * i)
                        .toUtf8();
        import("导入", file);
        run("投影自动分段");
    }
};

TEST_F(Deformation, ValuesFollowEveryEdit)
{
    import("导入", "P10,3500000,550000,500\nP9,3500000,600000,800\nnote,x,y");
    EXPECT_THAT(takeLog(), HasSubstr("有效 2 行，忽略 1 行"));
    EXPECT_EQ(visibleNames(), "P9 P10 ");
    EXPECT_THAT(table().texts(0, 4, 3), ElementsAre("12.29", "-12.54", "-0.25"));
    EXPECT_THAT(table().texts(1, 4, 3), ElementsAre("3.07", "-7.84", "-4.77"));
    EXPECT_TRUE(isOverLimit(1) && !isOverLimit(0));
    EXPECT_EQ(field("中误差:").text(), "3.38");
    meridian().setText("117:00:00.00000E"); // the page's own isn't set, and follows
    EXPECT_THAT(table().texts(0, 4, 3), ElementsAre("12.29", "-12.54", "-0.25"));
    EXPECT_TRUE(showsText(tab(), "平均经度:117:"));

    type(table(), 1, 3, "");
    EXPECT_THAT(table().texts(1, 4, 3), ElementsAre("3.07", "", "3.07"));
    EXPECT_FALSE(isOverLimit(1));
    type(table(), 1, 1, "?");
    EXPECT_FALSE(table().hasText(1, 4, 3));
    EXPECT_EQ(field("中误差:").text(), "0.25");
    type(table(), 0, 3, "0.01");
    EXPECT_EQ(table().text(0, 5), "0.00");
}

TEST_F(Deformation, ThePlaneOfAnotherRouteIsNamed)
{
    meridian().setText("117:00:00.00000E");
    import("导入", "P1,3500000,550000,500\nP2,3500900,552100,510");
    field("中央子午线:").setText("117:30:00.00000E");
    field("投影面高:").setText("450"); // tried out for these
    import("导入", "P3,3501500,553000,500\nP4,3502000,556000,520");
    EXPECT_THAT(takeLog(), Not(HasSubstr("沿用"))) << "the route goes on";
    import("导入", "Q1,3300000,550000,900\nQ2,3300900,552100,910");
    EXPECT_THAT(takeLog(),
                AllOf(HasSubstr("沿用上次的中央子午线 117:00:00.00000E"),
                      HasSubstr("评定用的中央子午线 117:30:00.00000E、评定用的投影面高 450 m")));
    import("导入", "# 中央子午线 L₀: 117:30:00.00000E\n# 投影面高 H₀: 450\n"
                   "# 测点平面的中央子午线: 117:00:00.00000E\nR1,3100000,550000,900");
    EXPECT_THAT(takeLog(), Not(HasSubstr("沿用"))) << "the file says so itself";
}

TEST_F(Deformation, LatitudesDontTakeThePanelsPlaneAndSoDontDoubtIt)
{
    chooseModel("标准2000");
    meridian().setText("117:30:00.00000E");
    editor<QLineEdit>(panel(), "投影面高:")->setText("500");
    import("导入计算点", "P,31.8,117.2,40");
    run("坐标计算");
    takeLog();
    import("导入", "Q,25.1,102.9,1900");
    EXPECT_THAT(takeLog(), Not(HasSubstr("沿用")));
    EXPECT_FALSE(showsText(panel(), "沿用"));
}

TEST_F(Deformation, AMeridianTooFarAwayIsExplained)
{
    import("导入", "A,31.2345678,118.4,0");
    EXPECT_EQ(field("中央子午线:").text(), "117:00:00.00000E");
    EXPECT_EQ(table().text(0, 6), "21.87");
    field("中央子午线:").setText("110:00:00.00000E");
    EXPECT_EQ(table().text(0, 6), "");
    EXPECT_TRUE(showsText(tab(), "经差不超过 6 度"));
    field("中央子午线:").setText("118:24:00.00000E");
    EXPECT_EQ(table().text(0, 6), "0.00");
    EXPECT_FALSE(showsText(tab(), "经差不超过 6 度"));
}

TEST_F(Deformation, GeocentricRowsAreProjected)
{
    chooseKinds("空间直角坐标", "投影坐标");
    import("导入", "A,-2248562.1597,5050353.2992,3170398.7353"); // 30° N, 114° E, 50 m
    EXPECT_THAT(table().texts(0, 4, 3), ElementsAre("0.00", "-0.78", "-0.78"));
    EXPECT_TRUE(showsText(tab(), "最大高程:50.0"));
}

TEST_F(Deformation, SiteCoordinatesAreTakenBackFirst)
{
    panel().adoptParameters(MakeFourParameterSet({.CY = -549000, .a = -400}));
    import("导入", "A,3500000,1000,100");
    press(tab(), "高程异常");
    EXPECT_THAT(table().texts(0, 4, 2), ElementsAre("306.04", "-7.84"));
    press(tab(), "T47反算");
    EXPECT_THAT(table().texts(0, 4, 2), ElementsAre("3.07", "-7.84"));
}

TEST_F(Deformation, UpdateKeepsAnAutomaticSegmentationAndFollowsEdits)
{
    segmentAClimb();
    const auto automatic = segments().rows(8);
    const auto values = table().rows(8);
    ASSERT_EQ(automatic.size(), 4u);
    EXPECT_THAT(segments().texts(2, 4, 4), ElementsAre("1", "P5", "P4", "2"));
    press(tab(), "更新");
    EXPECT_EQ(segments().rows(8), automatic);
    EXPECT_EQ(table().rows(8), values);

    type(segments(), 0, 2, "100:00:00");
    press(tab(), "更新");
    EXPECT_THAT(takeLog(), HasSubstr("经差不超过 6 度"));
    EXPECT_THAT(table().texts(0, 4, 4), ElementsAre("", "4.70", "", "1"));
    EXPECT_EQ(table().texts(8, 0, 8), values[8]);

    type(segments(), 0, 2, "117:30:00");
    type(segments(), 0, 1, "P2 ~ P3"); // P1 falls to the last segment
    press(tab(), "更新");
    EXPECT_THAT(segments().texts(1, 4, 3), ElementsAre("2", "P3", "P2"));
    EXPECT_EQ(segments().text(3, 4), "4");
    EXPECT_EQ(table().text(0, 7), "4");
}

TEST_F(Deformation, ARowWithASegmentNumberStaysOnTheSegmentsPlane)
{
    segmentAClimb();
    const auto values = table().rows(8);
    type(table(), 4, 3, "801");
    EXPECT_NE(table().text(4, 6), values[4][6]);
    type(table(), 4, 3, "800");
    EXPECT_EQ(table().rows(8), values);
    field("投影面高:").setText("900");
    EXPECT_FALSE(field("投影面高:").isEnabled());
    EXPECT_EQ(table().rows(8), values);

    type(segments(), 0, 3, ToQString(segments().text(3, 3)));
    type(segments(), 0, 2, ToQString(segments().text(3, 2)));
    EXPECT_NE(table().text(0, 6), values[0][6]);
    const auto onLastPlane = table().texts(0, 4, 3);
    type(table(), 0, 7, "4");
    EXPECT_EQ(table().texts(0, 4, 3), onLastPlane);

    segments().removeAllRows();
    EXPECT_TRUE(field("投影面高:").isEnabled());
    EXPECT_EQ(table().text(4, 5), "1.57") << "800 m is 100 m below the page's own plane";
}

TEST_F(Deformation, PanelResultsDontStandBelowASegmentsPlane)
{
    segmentAClimb();
    run("多段一点一方向");
    EXPECT_NE(points().text(0, 1), "");
    chooseModel("标准2000");
    run("坐标计算");
    EXPECT_THAT(points().texts(0, 0, 7), ElementsAre("分段号:1", "", "", "", "", "", ""));
    EXPECT_EQ(points().text(1, 5), "550000.0000");
}

TEST_F(Deformation, ChainedSegmentsShareTheirBoundaryPoints)
{
    segmentAClimb();
    run("多段一点一方向");
    run("多段一点一方向"); // the rows must still be read as plane ones
    EXPECT_EQ(panel().kind(RoVuzizUi::ParameterPanel::Source), CoordinateKind::Plane);
    ASSERT_EQ(points().rowCount(), 4 + 9 + 3);
    for (const int heading : {5, 8, 11}) {
        EXPECT_THAT(points().text(heading, 0), testing::StartsWith("分段号:"));
        EXPECT_EQ(points().texts(heading - 1, 0, 7), points().texts(heading + 1, 0, 7));
    }
    // The route is straight, and stays so across the ties.
    const auto azimuth = [&](int row) {
        return std::atan2(number(points(), row + 1, 5) - number(points(), row, 5),
                          number(points(), row + 1, 4) - number(points(), row, 4));
    };
    EXPECT_NEAR(azimuth(14), azimuth(1), 2e-5);

    table().setCurrentCell(2, 0);
    press(tab(), "下移");
    EXPECT_EQ(visibleNames(), "P1 P2 P4 P3 P5 P6 P7 P8 P9 ");
    EXPECT_EQ(table().currentRow(), 3);
    EXPECT_EQ(segments().rowCount(), 0);
    EXPECT_FALSE(isEnabled("保存计算点"));
}

TEST_F(Deformation, ChainedSegmentsKeepEllipsoidalHeightsAndSaySo)
{
    import("导入", "A,30,117.1,100\nB,30.01,117.2,120\nC,30.02,117.3,140\nD,30.03,117.4,160");
    run("投影自动分段");
    run("多段一点一方向");
    EXPECT_EQ(points().text(1, 6), "100.0000");
    EXPECT_EQ(points().horizontalHeaderItem(6)->text(), "高程 H（大地高）");
}

TEST_F(Deformation, ABrokenSegmentStopsTheChainAndLeavesTheResults)
{
    segmentAClimb();
    run("多段一点一方向");
    const auto results = points().rows(7);
    const struct {
        int column;
        const char *text, *message;
    } cases[] = {
        {6, "P2", "分段 3 起算点和定向点间距过小"}, // outside the previous segment
        {6, "P5", "分段 3 起算点和定向点间距过小"},
        {6, "", "分段 3 缺少起算点或定向点"},
        {5, "X", "分段 3 起算点(X)或定向点(P4)未在数据中找到"},
        {1, "P6~P5", "分段 3 找不到起止点范围"},
        {2, "100:00:00", "经差不超过 6 度"},
    };
    for (const auto& c : cases) {
        const auto before = segments().text(2, c.column);
        type(segments(), 2, c.column, c.text);
        takeLog();
        run("多段一点一方向");
        EXPECT_THAT(takeLog(), HasSubstr(c.message));
        EXPECT_EQ(points().rows(7), results);
        segments().setText(2, c.column, before);
    }
}

TEST_F(Deformation, AChosenSegmentShowsItsPointsAndOnlyThoseCanBeDeleted)
{
    segmentAClimb();
    type(segments(), 3, 6, "P2");
    segments().setCurrentCell(3, 1);
    EXPECT_EQ(visibleNames(), "P2 P6 P7 P8 P9 ");
    table().selectAll();
    run("删除选中行");
    press(tab(), "显示全部测点");
    EXPECT_EQ(visibleNames(), "P1 P3 P4 P5 ");
}

TEST_F(Deformation, SortingPutsUnreadableRowsLastInBothDirections)
{
    import("导入", "A,30,117:30:00,1\nB,30,117.2,1\nC,30,117.9,1\nD,30,117,1");
    type(table(), 3, 2, "?");
    emit table().horizontalHeader()->sectionClicked(2);
    EXPECT_EQ(visibleNames(), "B A C D ");
    emit table().horizontalHeader()->sectionClicked(2);
    EXPECT_EQ(visibleNames(), "C A B D ");
}

TEST_F(Deformation, AnExportReadsBackWithItsSegmentsAndOddNames)
{
    segmentAClimb();
    type(table(), 1, 0, "z,\"2\"，");
    const auto rows = table().rows(8);
    const auto planes = segments().rows(8);
    runWithFile("导出", folder.path("out.csv"));
    const auto saved = folder.read("out.csv");
    {
        const FullDisk full(100);
        runWithFile("导出", folder.path("out.csv"));
    }
    EXPECT_THAT(takeLog(), testing::EndsWith("投影变形导出失败"));
    EXPECT_EQ(folder.read("out.csv"), saved);

    restart();
    runWithFile("导入", folder.path("out.csv"));
    EXPECT_EQ(table().rows(8), rows);
    EXPECT_EQ(segments().rows(8), planes);
    EXPECT_TRUE(isOverLimit(0));
    type(table(), 3, 3, ToQString(rows[3][3]));
    EXPECT_EQ(table().rows(8), rows);
}

TEST_F(Deformation, AnExportBringsItsPlanesBack)
{
    import("导入", "A,31.2345678,118.4,500");
    field("中央子午线:").setText("118:15:00.00000E");
    field("投影面高:").setText("450.5");
    const auto rows = table().rows(8);
    runWithFile("导出", folder.path("out.csv"));
    restart();
    runWithFile("导入", folder.path("out.csv"));
    EXPECT_EQ(field("中央子午线:").text(), "118:15:00.00000E");
    EXPECT_EQ(field("投影面高:").text(), "450.5000");
    EXPECT_EQ(table().rows(8), rows);
}

TEST_F(Deformation, AnOlderSegmentedFileShowsWhatItHolds)
{
    meridian().setText("114:00:00.00000E"); // another site's
    import("导入", "#PelorinPointOrder=current\nA,3500000,550000,500,3.07,0.00,3.07,1\n"
                   "B,3501000,551000,500,3.20,0.00,3.20,1\n"
                   "分段号:1,A~B,117:00:00.00000E,500.0,2,,,");
    EXPECT_THAT(table().texts(0, 4, 4), ElementsAre("3.07", "0.00", "3.07", "1"));
    meridian().setText("117:00:00.00000E"); // the plane of the points, at height 0
    EXPECT_THAT(table().texts(0, 4, 4), ElementsAre("3.07", "0.00", "3.07", "1"));
}

TEST_F(Deformation, ProjectedCoordinatesLieOnThePagesOwnPlane)
{
    meridian().setText("117:00:00.00000E");
    import("导入", "A,3457826.3202,633383.7453,10");
    field("中央子午线:").setText("117:00:00.00000E");
    field("投影面高:").setText("1000");
    runWithFile("导出", folder.path("out.csv"));
    EXPECT_THAT(folder.read("out.csv").toStdString(),
                HasSubstr("\nA,3457826.3202,633383.7453,10,3458368.4576,633404.6579,10.0000,"));
    run("转到参数计算");
    EXPECT_THAT(controlPoints().texts(0, 5, 3),
                ElementsAre("3458368.4576", "633404.6579", "10.0000"));
    EXPECT_EQ(panel().method(), T47CalculationMethod::Standard2000);
    run("转到坐标转换");
    EXPECT_EQ(panel().projectionHeight(), 0) << "the rows still lie on the panel's plane";
    EXPECT_THAT(points().texts(0, 0, 5), ElementsAre("A", "3457826.3202", "633383.7453", "10", ""));
}

} // namespace
