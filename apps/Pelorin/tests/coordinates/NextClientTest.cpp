#include "PelorinFixture.h"

#include "app/LastDirectory.h"
#include "coordinates/GaussKrugerProjector.h"
#include "forms/KeptValue.h"

#include <QPlainTextEdit>
#include <QTest>

using namespace JqDomain;
using namespace JqTest;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

/// What one client leaves behind in the window, and the next one's points.
class NextClient : public PelorinFixture {
protected:
    struct Site {
        double meridian = 117, height = 0;
        bool isPlane = false; ///< the source coordinates
        double turn = 0;      ///< of a frame of the site's own
        double latitude = 31.8;
        double size = 0.03; ///< degrees
        double origin = 0;  ///< of a frame of small numbers, metres from the plane's
        double slope = 0;   ///< of the known heights, from point to point
        double north = 0;   ///< by which the frame is shifted
    };

    static QByteArray pairs(const Site& site)
    {
        QByteArray text;
        for (int i = 0; i < 5; ++i) {
            const UCoordinatePoint place{site.latitude + site.size * (i % 3),
                                         site.meridian + 0.2 + site.size * (i / 2), 40. + 3 * i};
            const auto plane = JqAlgorithm::GaussKrugerForward(
                place, MakeGaussProjectionSettings(site.meridian, site.height));
            const double x = plane.x - 3500000, y = plane.y - 500000;
            const double north = x * std::cos(site.turn) - y * std::sin(site.turn);
            const double east = x * std::sin(site.turn) + y * std::cos(site.turn);
            const auto source = site.isPlane ? plane : place;
            const int decimals = site.isPlane ? 4 : 10;
            text +=
                QString("K%1,%2,%3,%4,%5,%6,%7\n")
                    .arg(i)
                    .arg(source.x, 0, 'f', decimals)
                    .arg(source.y, 0, 'f', decimals)
                    .arg(place.z)
                    .arg(3500000 - site.origin + 400 * site.turn + site.north + north, 0, 'f', 4)
                    .arg(500000 - site.origin / 10 + east, 0, 'f', 4)
                    .arg(place.z - 12 + site.slope * i)
                    .toUtf8();
        }
        return text;
    }
    /// The site's points, and what is said of its fit.
    std::string fit(const Site& site)
    {
        chooseKinds(site.isPlane ? "投影坐标" : "大地坐标", "投影坐标");
        import("导入控制点对", pairs(site));
        takeLog();
        run("参数计算");
        return takeLog();
    }
    /// What is said of a conversion.
    std::string convert(const QByteArray& points, const char* command = "坐标计算")
    {
        import("导入计算点", points);
        takeLog();
        run(command);
        return takeLog();
    }
    void typeHeight(const QString& height) const
    {
        editor<QLineEdit>(panel(), "投影面高:")->setText(height);
    }
};

TEST_F(NextClient, AProjectionHeightThatIsNotTheirsGivesWayOrIsNamed)
{
    const Site plateau{.height = 500}, plain{};
    const Site ownFrame{.turn = 0.01}, ownPlateau{.height = 500, .turn = 0.01};
    const struct {
        const char* what;
        Site site;
        double height; ///< that the fit is made with
        const char* line;
    } cases[] = {
        {"the plane of 0 m", plain, 0, nullptr},
        {"a small site",
         {.size = 0.001},
         500,
         "投影面高是 500 m，而控制点的目标坐标约在 0 m 的投影面上"},
        {"a frame of its own", ownFrame, 0, nullptr},
        {"shifted to the north", {.size = 0.08, .north = 36}, 0, nullptr},
        {"a small one",
         {.turn = 0.01, .size = 0.001},
         500,
         "沿用上次的投影面高 500 m（input.csv）"},
        {"another height", {.height = 250, .turn = 0.01}, 500, "沿用上次的投影面高 500 m"},
        {"the same height in a frame of its own", ownPlateau, 500, nullptr},
        {"the same height", plateau, 500, nullptr},
    };
    for (const auto& [what, site, height, line] : cases) {
        SCOPED_TRACE(what);
        typeHeight("500");
        EXPECT_THAT(fit({.height = 500, .latitude = 30.2}), Not(HasSubstr("请核对")));
        if (isEnabled("应用于本项目"))
            run("应用于本项目");
        restart();
        const std::string said = fit(site);
        EXPECT_THAT(said, line ? HasSubstr(line) : HasSubstr("参数计算已执行"));
        EXPECT_EQ(said.find("请核对") != said.npos || said.find("沿用") != said.npos,
                  line != nullptr)
            << said;
        EXPECT_EQ(panel().projectionHeight(), height);
    }

    typeHeight("0");
    EXPECT_THAT(fit({.height = 30}), Not(HasSubstr("请核对"))) << "a phone's latitude";
    EXPECT_THAT(fit(plateau), HasSubstr("投影面高是 0 m，而控制点的目标坐标约在 500 m 的投影面上"));
}

TEST_F(NextClient, AFitMadeWithTheLastHeightDoesNotMakeItTheirs)
{
    typeHeight("500");
    fit({.height = 500, .latitude = 30.2});
    EXPECT_THAT(fit({.size = 0.001}), HasSubstr("请核对"));
    import("导入计算点", "P,31.81,117.21,40");
    run("坐标计算");
    chooseModel("标准2000");
    takeLog();
    run("坐标计算");
    EXPECT_THAT(takeLog(), HasSubstr("沿用上次的投影面高 500 m"));
}

TEST_F(NextClient, AMeridianStaysTheLastClientsHoweverOftenTheFitIsMade)
{
    const auto isMarked = [&] {
        return !meridian().findChild<RoVuzizUi::KeptValue*>()->isHidden();
    };
    meridian().setText("118:50:00.00000E");
    fit({.meridian = 118 + 5 / 6., .turn = 0.01, .latitude = 30.2});
    EXPECT_THAT(fit({.meridian = 118.6, .turn = 0.01}), HasSubstr("沿用上次的中央子午线"));
    for (const char* time : {"again", "once more"}) {
        run("参数计算");
        EXPECT_THAT(takeLog(), HasSubstr("沿用上次的中央子午线")) << time;
        EXPECT_TRUE(isMarked()) << time;
    }
    run("应用于本项目");
    restart();
    EXPECT_THAT(fit({.meridian = 118.6, .turn = 0.01}), HasSubstr("沿用上次的中央子午线"));
    QTest::mouseClick(meridian().findChild<RoVuzizUi::KeptValue*>(), Qt::LeftButton);
    run("参数计算");
    EXPECT_THAT(takeLog(), Not(HasSubstr("沿用")));
}

TEST_F(NextClient, WhatWasTypedOrLoadedForThesePointsIsNotDoubted)
{
    const auto doubt = testing::AnyOf(HasSubstr("请核对"), HasSubstr("沿用"));
    typeHeight("500");
    const Site site{.height = 500, .turn = 0.01, .size = 0.001};
    EXPECT_THAT(fit(site), Not(doubt)) << "typed before the import";
    run("应用于本项目");
    restart();
    EXPECT_THAT(fit(site), Not(doubt)) << "the next day";
    type(controlPoints(), 1, 6, "x");
    run("参数计算");
    EXPECT_THAT(fit(site), Not(doubt)) << "after a correction";
    EXPECT_THAT(fit({.height = 500, .turn = 0.01}), Not(doubt));
    type(controlPoints(), 2, 5, QString::number(number(controlPoints(), 2, 5) - 1, 'f', 4));
    run("参数计算");
    EXPECT_THAT(takeLog(), Not(doubt)) << "with a wrong point, whose scale fits 0 m";

    meridian().setText("117:00:00.00000E");
    const Site plane{.height = 500, .isPlane = true, .turn = 0.01};
    fit(plane);
    EXPECT_THAT(fit(plane), Not(doubt));
}

TEST_F(NextClient, AMeridianOfTheirOwnSetSurvivesTheImportOfItsPoints)
{
    const Site site{.meridian = 118 + 5 / 6., .turn = 0.01};
    const QByteArray corrected = pairs(site).replace(",40,", ",41,");
    meridian().setText("118:50:00.00000E");
    fit(site);
    EXPECT_EQ(meridian().text(), "118:50:00.00000E");
    runWithFile("参数另存为", folder.path("site.T47"));
    restart();
    runWithFile("导入参数", folder.path("site.T47"));
    runWithFile("导入控制点对", folder.write("corrected.csv", corrected));
    EXPECT_EQ(meridian().text(), "118:50:00.00000E");
    fit({.meridian = 117, .turn = 0.02});
    EXPECT_EQ(meridian().text(), "117:00:00.00000E");
}

TEST_F(NextClient, LatitudesGetTheirMeridianAlsoWhenTheirKindIsChosenAfterTheImport)
{
    fit({.isPlane = true});
    import("导入控制点对", pairs({.meridian = 114}));
    chooseKinds("大地坐标", "投影坐标");
    EXPECT_EQ(meridian().text(), "114:00:00.00000E");

    fit({.isPlane = true});
    import("导入控制点对", pairs({.meridian = 114 + 1 / 3., .turn = 0.01}));
    meridian().setText("114:20:00.00000E");
    chooseKinds("大地坐标", "投影坐标");
    EXPECT_EQ(meridian().text(), "114:20:00.00000E") << "typed between the two";

    for (const bool isEmptied : {false, true}) {
        chooseKinds("投影坐标", "投影坐标");
        import("导入控制点对", "A,1000,100,40,3456800,512355,28"); // a site's own small numbers
        if (isEmptied) {
            controlPoints().removeAllRows();
            controlPoints().addRow();
        }
        chooseKinds("大地坐标", "投影坐标");
        EXPECT_EQ(meridian().text(), "114:20:00.00000E") << "no latitudes";
    }
}

TEST_F(NextClient, TheLastMeridianIsNamedWhenPlanePairsDontNeedIt)
{
    fit({.latitude = 30.2});
    import("导入控制点对", pairs({.meridian = 114, .isPlane = true, .turn = 0.01}));
    run("参数计算"); // as latitudes
    EXPECT_EQ(answers.lastBox().title, "计算失败");
    chooseKinds("投影坐标", "投影坐标");
    takeLog();
    run("参数计算");
    EXPECT_THAT(takeLog(), HasSubstr("沿用上次的中央子午线 117:00:00.00000E"));
}

TEST_F(NextClient, HeightsThatASetLeavesAloneKeepTheirName)
{
    const QString file = folder.write(
        "a.T47", "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"117:00:00.00000E\"\n"
                 "[parameters4]\nCX=100\n");
    runWithFile("导入参数", file);
    importSample("导入计算点", "待转换点.csv");
    run("坐标计算");
    runWithFile("保存计算点", folder.path("out.csv"));
    EXPECT_EQ(folder.read("out.csv").trimmed().split('\n').first().trimmed(),
              "点号,北坐标X,东坐标Y,高程 H（大地高）");
    fit({});
    EXPECT_EQ(points().horizontalHeaderItem(6)->text(), "高程Z");
}

TEST_F(NextClient, ResultsAreOfferedBesideTheirInput)
{
    const auto offered = [&](const char* command) {
        answers.cancelChooser();
        run(command);
        return QFileInfo(answers.choosers().last().folder).fileName();
    };
    typeHeight("0");
    fit({});
    for (const char* site : {"site one", "site two"}) {
        folder.write(QString(site) + "/results/x", "");
        const QString input = folder.write(QString(site) + "/p.csv", "P,31.8,117.2,40");
        runWithFile("导入计算点", input);
        run("坐标计算");
        EXPECT_EQ(offered("保存计算点"), site);
        runWithFile("保存计算点", folder.path(QString(site) + "/results/out.csv"));
        runWithFile("导入计算点", input);
        run("坐标计算");
        EXPECT_EQ(offered("保存计算点"), "results");
    }
}

TEST_F(NextClient, ASetWithoutAMeridianIsShownAndNeedsNoSavingAgain)
{
    folder.write("system/ConversionParameter.T47",
                 "[T47]\nFormatVersion=3\nModel=4\n[parameters4]\nCX=100\n");
    restart();
    EXPECT_TRUE(showsText(panel(), "X=100.0"));
    EXPECT_TRUE(showsText(panel(), "请先输入中央子午线"));
    chooseKinds("投影坐标", "投影坐标");
    EXPECT_EQ(page().unsavedWork(), QStringList());
    EXPECT_FALSE(isEnabled("应用于本项目"));
    meridian().setText("117:00:00.00000E");
    EXPECT_EQ(page().unsavedWork(), QStringList());
    EXPECT_TRUE(isEnabled("应用于本项目"));
}

TEST_F(NextClient, SevenParametersDontKeepTheLastMeridian)
{
    meridian().setText("117:20:00.00000E");
    fit({.meridian = 117 + 1 / 3., .latitude = 30.2});
    runWithFile("参数另存为", folder.path("甲/甲.T47"));
    restart();
    runWithFile("导入参数", folder.path("甲/甲.T47"));
    chooseModel("七参");
    import("导入控制点对", pairs({.meridian = 117}));
    run("参数计算");
    EXPECT_EQ(meridian().text(), "117:00:00.00000E");
    EXPECT_EQ(points().horizontalHeaderItem(6)->text(), "高程 H（大地高）");
}

TEST_F(NextClient, TheLastKindIsNamedForOtherNumbers)
{
    fit({});
    EXPECT_THAT(convert("P,3521000,519800,40\nQ,3521100,519800,40"),
                AllOf(HasSubstr("计算点像是平面坐标，而源坐标类型是大地坐标，请核对"),
                      Not(HasSubstr("转换失败"))));
    EXPECT_THAT(convert("P,3521000,519800,40\nQ,31.8,117.2,40"),
                AllOf(HasSubstr("第 1 行转换失败"), Not(HasSubstr("像是"))));
    fit({.isPlane = true});
    import("导入计算点", "P,31.8,117.2,40");
    run("坐标计算");
    EXPECT_THAT(takeLog(), HasSubstr("计算点像是经纬度，而源坐标类型是投影坐标"));
    import("导入计算点", "P,31.8,12.2,40"); // a small site's own
    run("坐标计算");
    EXPECT_THAT(takeLog(), Not(HasSubstr("像是经纬度")));
}

TEST_F(NextClient, AListWithoutHeightsIsConvertedInThePlane)
{
    fit({.isPlane = true}); // onto itself
    import("导入计算点", "序号,界址点号,Y,X,边长\n1,J1,500234.5,3456123.4,14.1");
    EXPECT_THAT(takeLog(), HasSubstr("各列的读法：点名＝第 2 列，北＝第 4 列，东＝第 3 列"));
    run("坐标计算");
    EXPECT_THAT(points().texts(0, 0, 7), testing::ElementsAre("J1", "3456123.4", "500234.5", "",
                                                              "3456123.4000", "500234.5000", ""));
    EXPECT_TRUE(isEnabled("保存计算点"));
}

TEST_F(NextClient, ThePlainProjectionStatesItsPlaneAndNamesWhatItTakesOver)
{
    constexpr char doubt[] = "沿用",
                   plane[] = "（标准2000，中央子午线 102:45:00.00000E，投影面高 1900 m）";
    const QByteArray own = "P,25.11,102.96,1950", others = "P,24.4,102.3,1500";
    meridian().setText("102:45:00.00000E");
    typeHeight("1900");
    fit({.meridian = 102.75, .height = 1900, .latitude = 25.1});
    run("应用于本项目");
    restart();
    chooseModel("标准2000");
    EXPECT_THAT(convert(others),
                AllOf(HasSubstr(plane), HasSubstr("沿用上次的中央子午线 102:45:00.00000E、投影面高 "
                                                  "1900 m（input.csv）")));
    EXPECT_EQ(points().horizontalHeaderItem(6)->text(), "高程 H（大地高）");
    meridian().setText("102:00:00.00000E");
    typeHeight("0");
    run("坐标计算");
    EXPECT_THAT(takeLog(), Not(HasSubstr(doubt)));

    meridian().setText("102:45:00.00000E");
    typeHeight("1900");
    EXPECT_THAT(convert(own), AllOf(HasSubstr(plane), Not(HasSubstr(doubt))));
}

TEST_F(NextClient, TheProjectsSetIsItsJobsUntilAnotherIsCopiedOverIt)
{
    const QByteArray own = "P,30.21,117.21,40", others = "P,33.1,117.2,40";
    fit({.latitude = 30.2});
    run("应用于本项目");
    for (const char* start : {"the same day", "the next day"}) {
        EXPECT_THAT(convert(others), HasSubstr("沿用上次的转换参数")) << start;
        EXPECT_THAT(convert(own), Not(HasSubstr("沿用"))) << start;
        restart();
    }
    chooseModel("标准2000");
    EXPECT_THAT(convert(own), Not(HasSubstr("沿用")));
    const QString file = "system/ConversionParameter.T47";
    folder.write(file, folder.read(file));
    restart();
    EXPECT_THAT(convert(others), AllOf(HasSubstr("input.csv）"), Not(HasSubstr("沿用"))));
}

TEST_F(NextClient, AProjectsSetThatHasNotServedYetIsFreeTheNextDay)
{
    fit({.latitude = 30.2});
    runWithFile("参数另存为", folder.path("site.T47"));
    restart();
    runWithFile("导入参数", folder.path("site.T47"));
    run("应用于本项目");
    import("导入控制点对", pairs({.latitude = 33})); // only to look at them
    fit({.latitude = 30.2});
    restart();
    import("导入计算点", "P,30.21,117.21,40");
    run("坐标计算");
    EXPECT_THAT(takeLog(), Not(HasSubstr("沿用")));
}

TEST_F(NextClient, ASetIsItsJobsOnBothSides)
{
    const auto saysNothing = [&](const char* command, const QByteArray& points) {
        import("导入计算点", points);
        takeLog();
        run(command);
        EXPECT_THAT(takeLog(), AllOf(HasSubstr("处理 1 行"), Not(HasSubstr("沿用"))))
            << points.data();
    };
    const auto plane =
        JqAlgorithm::GaussKrugerForward({31.81, 117.21, 40}, MakeGaussProjectionSettings(117, 0));
    const QByteArray siteGrid = "P," + QByteArray::number(plane.x - 3500000, 'f', 4) + ',' +
                                QByteArray::number(plane.y - 350000, 'f', 4) + ",28";
    for (const bool isPlane : {true, false}) {
        fit({.isPlane = isPlane, .origin = 3.5e6});
        chooseKinds("投影坐标", isPlane ? "投影坐标" : "大地坐标");
        saysNothing("坐标反算", siteGrid);
    }
    runWithFile("参数另存为", folder.path("site.T47"));
    for (const bool isInverseFirst : {true, false}) {
        restart();
        runWithFile("导入参数", folder.path("site.T47"));
        for (const bool isInverse : {isInverseFirst, !isInverseFirst}) {
            chooseKinds(isInverse ? "投影坐标" : "大地坐标", isInverse ? "大地坐标" : "投影坐标");
            saysNothing(isInverse ? "坐标反算" : "坐标计算",
                        isInverse ? siteGrid : QByteArray("P,31.81,117.21,40"));
        }
    }
}

TEST_F(NextClient, WhereNoSetIsKeptNoneIsNamed)
{
    const QByteArray sites[] = {"P,25.1,102.9,1950", "Q,31.8,117.2,40"};
    for (const char* model : {"四参", "标准2000"}) {
        chooseModel(model);
        for (const QByteArray& points : sites) {
            import("导入计算点", points);
            meridian().setText(points[0] == 'P' ? "102:00:00.00000E" : "117:00:00.00000E");
            run("坐标计算");
            EXPECT_FALSE(showsText(panel(), "沿用")) << model;
        }
    }
}

TEST_F(NextClient, ACorrectedPairBringsNoDoubt)
{
    const Site site{.isPlane = true, .turn = 0.01};
    meridian().setText("117:00:00.00000E");
    chooseKinds("投影坐标", "投影坐标");
    import("导入控制点对", pairs(site));
    const QString right = QString::fromStdString(controlPoints().text(1, 5));
    type(controlPoints(), 1, 5, QString::number(right.toDouble() + 300, 'f', 4));
    run("参数计算");
    type(controlPoints(), 1, 5, right);
    takeLog();
    run("参数计算");
    EXPECT_THAT(takeLog(), AllOf(Not(HasSubstr("请核对")), Not(HasSubstr("沿用"))));
}

TEST_F(NextClient, AFitStatesWhatItTakesFromTheFields)
{
    typeHeight("500");
    EXPECT_THAT(fit({.turn = 0.01}),
                HasSubstr("（中央子午线 117:00:00.00000E，投影面高 500 m，高程拟合 平面拟合）"));
    selectEntry(*window, "高程拟合:", "固定差");
    fit({.turn = 0.01});
    runWithFile("参数另存为", folder.path("甲/甲.T47"));
    restart();
    runWithFile("导入参数", folder.path("甲/甲.T47"));
    EXPECT_THAT(convert("P,31.81,117.21,40"), Not(HasSubstr("沿用")));
    EXPECT_THAT(fit({.turn = 0.02, .latitude = 33, .size = 0.001}),
                AllOf(HasSubstr("沿用上次的投影面高 500 m（"), HasSubstr("，高程拟合 固定差）"),
                      Not(HasSubstr("请核对"))));
    const Site sloping{.turn = 0.02, .latitude = 33, .slope = 0.1};
    EXPECT_THAT(fit(sloping),
                HasSubstr("高程残差最大 0.20 m，而高程拟合“固定差”是随上次的参数来的，请核对"));
    selectEntry(*window, "高程拟合:", "固定差");
    EXPECT_THAT(fit(sloping), Not(HasSubstr("请核对"))) << "his choice";
}

TEST_F(NextClient, EachResultNamesTheSetThatMadeIt)
{
    const QByteArray points = "P,31.81,117.21,40";
    const auto shownFile = [&] { return panel().parameterFile(); };
    chooseKinds("大地坐标", "投影坐标");
    runWithFile("导入控制点对", folder.write("甲/控制点.csv", pairs({.turn = 0.01})));
    run("参数计算");
    EXPECT_EQ(shownFile(), "甲/控制点.csv（计算所得，尚未保存）");
    EXPECT_THAT(convert(points), HasSubstr("处理 1 行（转换参数 甲/控制点.csv）"));
    run("应用于本项目");
    restart();
    EXPECT_THAT(convert(points), HasSubstr("（转换参数 甲/控制点.csv）")) << "the next day";

    runWithFile("参数另存为", folder.path("乙/参数.T47"));
    EXPECT_THAT(convert(points), HasSubstr("（转换参数 乙/参数.T47）"));
    folder.write("system/ConversionParameter.T47", folder.read("乙/参数.T47"));
    restart();
    EXPECT_THAT(convert(points), HasSubstr("（转换参数 乙/参数.T47）")) << "copied by hand";

    import("导入控制点对", "A,31,117,0,1,1,0");
    run("参数计算");
    EXPECT_EQ(shownFile(), "") << "after a failed fit";
    EXPECT_FALSE(showsText(panel(), "沿用"));
}

TEST_F(NextClient, ANewSetIsForTheListThatComesNextWhateverWaited)
{
    fit({.turn = 0.01, .latitude = 30.2});
    runWithFile("参数另存为", folder.path("甲.T47"));
    restart();
    import("导入计算点", "Q,33.1,117.2,40"); // never converted
    runWithFile("导入参数", folder.path("甲.T47"));
    for (const char* point : {"P,30.21,117.21,40", "Q,30.29,117.27,40", "R,30.2,117.2,40"})
        EXPECT_THAT(convert(point), Not(HasSubstr("沿用"))) << point;
}

TEST_F(NextClient, DegreesKeepAllTheirDigitsUnderTheLastKind)
{
    meridian().setText("117:00:00.00000E");
    chooseModel("标准2000");
    chooseKinds("投影坐标", "大地坐标");
    import("导入计算点", "P,31.8123456789,117.2123456789,40.12345678");
    chooseKinds("大地坐标", "投影坐标");
    run("坐标计算");
    const auto truth = JqAlgorithm::GaussKrugerForward({31.8123456789, 117.2123456789, 0},
                                                       MakeGaussProjectionSettings(117, 0));
    EXPECT_NEAR(number(points(), 0, 4), truth.x, 1e-4);
    EXPECT_NEAR(number(points(), 0, 5), truth.y, 1e-4);
    EXPECT_EQ(points().text(0, 3), "40.12345678");

    chooseKinds("投影坐标", "大地坐标");
    import("导入控制点对", "A,31°48′,117°12′,40,3519000,519000,30");
    EXPECT_THAT(takeLog(), HasSubstr("控制点对按“投影坐标 → 大地坐标”读取无有效行"));
}

TEST_F(NextClient, TheWayThroughASetFollowsFromTheKindsWhicheverButtonIsPressed)
{
    // Latitudes belong to one of a set's systems, and the site's coordinates to the other.
    const Site site{.turn = 0.001};
    const auto pair = pairs(site).split('\n')[3].split(',');
    const QByteArray latitudes = pair[1] + ',' + pair[2] + ',' + pair[3],
                     known = pair[4] + ',' + pair[5] + ',' + pair[6];
    const auto swapped = [](const QByteArray& text) {
        QByteArray turned;
        for (const auto& row : text.trimmed().split('\n')) {
            const auto cells = row.split(',');
            turned += (cells.first(1) + cells.sliced(4) + cells.sliced(1, 3)).join(',') + '\n';
        }
        return turned;
    };
    const auto expectConverted = [&](const QByteArray& from, const QByteArray& to) {
        const bool isBack = to == latitudes;
        chooseKinds(isBack ? "投影坐标" : "大地坐标", isBack ? "大地坐标" : "投影坐标");
        const double tolerance = isBack ? 1e-8 : 0.001;
        for (const char* button : {"坐标计算", "坐标反算"}) {
            SCOPED_TRACE(std::string(button) + (isBack ? " to latitudes" : " from latitudes"));
            const std::string said = convert("P," + from, button);
            EXPECT_THAT(said, AllOf(HasSubstr("处理 1 行"), Not(HasSubstr("请"))));
            auto& single = page().singlePointPage();
            const auto edits = single.findChildren<QLineEdit*>();
            page().tabs().setCurrentWidget(&single);
            for (int i = 0; i < 3; ++i)
                edits[2 * i]->setText(from.split(',')[i]);
            press(single, button);
            for (int i = 0; i < 3; ++i) {
                const double truth = to.split(',')[i].toDouble();
                EXPECT_NEAR(number(points(), 0, 4 + i), truth, i < 2 ? tolerance : 0.001);
                EXPECT_EQ(edits[2 * i + 1]->text().toStdString(), points().text(0, 4 + i));
            }
        }
    };
    const struct {
        const char* set;
        const char *source, *target;
        QByteArray pairs;
    } cases[] = {
        {"from latitudes", "大地坐标", "投影坐标", pairs(site)},
        {"to latitudes", "投影坐标", "大地坐标", swapped(pairs(site))},
    };
    for (const auto& [set, source, target, fitted] : cases) {
        SCOPED_TRACE(set);
        chooseKinds(source, target);
        import("导入控制点对", fitted);
        run("参数计算");
        run("应用于本项目");
        for (const char* day : {"the same day", "the next day"}) {
            SCOPED_TRACE(day);
            expectConverted(latitudes, known);
            expectConverted(known, latitudes);
            restart();
        }
    }
}

TEST_F(NextClient, WhereTheKindsDontTellTheWayTheButtonDoesAndItsUnusualUseIsNamed)
{
    constexpr char forward[] = "坐标计算", inverse[] = "坐标反算";
    const auto expectWay = [&](const char* source, const char* target, const char* button,
                               bool isUsual) {
        SCOPED_TRACE(std::string(source) + button);
        chooseKinds(source, target);
        const std::string said = convert(
            source == QString("大地坐标") ? "P,31.81,117.21,40" : "P,3521000,519800,40", button);
        EXPECT_THAT(said, HasSubstr(std::string(button) + "已执行"));
        EXPECT_EQ(said.find("请点击") == said.npos, isUsual) << said;
    };
    meridian().setText("117:00:00.00000E");
    // From the old coordinates to the national ones, both on planes; then between two datums.
    for (const char* model : {"四参", "七参"}) {
        SCOPED_TRACE(model);
        chooseModel(model);
        fit({.isPlane = model == QString("四参"), .turn = 1e-5});
        expectWay("大地坐标", "投影坐标", forward, true);
        expectWay("大地坐标", "投影坐标", inverse, false);
        expectWay("投影坐标", "大地坐标", forward, false);
        expectWay("投影坐标", "大地坐标", inverse, true);
        expectWay("投影坐标", "投影坐标", forward, true);
        expectWay("投影坐标", "投影坐标", inverse, true);
    }
    fit({.isPlane = true, .turn = 1e-5}); // seven parameters between planes have no usual way
    expectWay("投影坐标", "大地坐标", forward, true);
}

TEST_F(NextClient, TwoWindowsDontMixWhoseSetTheProjectHas)
{
    const QByteArray first = "P,30.21,117.21,40", second = "P,33.01,117.21,40";
    fit({.latitude = 30.2});
    run("应用于本项目");
    auto other = std::move(window);
    restart();
    fit({.latitude = 33});
    run("应用于本项目");
    std::swap(window, other);
    EXPECT_THAT(convert(first), Not(HasSubstr("沿用")));
    other.reset();
    restart();
    EXPECT_THAT(convert(second), Not(HasSubstr("沿用")));
    EXPECT_THAT(convert(first), HasSubstr("沿用上次的转换参数"));
}

TEST_F(NextClient, AKnownEastingBringsItsMeridianAlsoBesideASetThatIsReadLater)
{
    const Site first{.turn = 0.01, .latitude = 30.2}, next{.meridian = 114, .turn = 1e-4};
    chooseKinds("大地坐标", "投影坐标");
    fit(first);
    runWithFile("参数另存为", folder.path("甲.T47"));
    for (const double longitude : {117., 99.}) {
        if (longitude == 99) { // too far from their points to be projected
            meridian().setText("099:00:00.00000E");
            fit({.meridian = 99, .latitude = 25});
            runWithFile("参数另存为", folder.path("甲.T47"));
        }
        import("导入控制点对", pairs(next));
        runWithFile("导入参数", folder.path("甲.T47"));
        takeLog();
        run("参数计算");
        EXPECT_THAT(takeLog(), AllOf(HasSubstr("中央子午线 114:00:00.00000E"),
                                     Not(testing::AnyOf(HasSubstr("沿用"), HasSubstr("核对")))));
    }
    runWithFile("导入参数", folder.path("甲.T47"));
    meridian().setText("114:01:00.00000E");
    run("参数计算");
    run("参数计算");
    EXPECT_EQ(meridian().text(), "114:01:00.00000E") << "typed since";
}

TEST_F(NextClient, AHeightFitIsNotDoubtedForThePointsThatItWasChosenFor)
{
    const Site sloping{.turn = 0.02, .slope = 0.1},
        next{.turn = 0.02, .latitude = 32, .slope = 0.15};
    constexpr char doubt[] = "高程拟合“固定差”是随上次的参数来的";
    selectEntry(*window, "高程拟合:", "固定差");
    fit(sloping);
    run("应用于本项目");
    runWithFile("参数另存为", folder.path("甲.T47"));
    restart();
    EXPECT_THAT(fit(sloping), Not(HasSubstr(doubt))) << "the next day";
    EXPECT_THAT(fit(next), HasSubstr(doubt));
    runWithFile("导入参数", folder.path("甲.T47"));
    convert("P,31.81,117.21,40");
    EXPECT_THAT(fit({.turn = 0.02, .latitude = 34, .slope = 0.1}), HasSubstr(doubt))
        << "heights that lie as far apart, at another place";
    selectEntry(*window, "高程拟合:", "平面拟合");
    runWithFile("导入参数", folder.path("甲.T47"));
    EXPECT_THAT(fit(sloping), Not(HasSubstr(doubt))) << "from their file";
    EXPECT_THAT(fit(next), HasSubstr(doubt));
}

TEST_F(NextClient, KnownPointsBringTheMeridianOfACitysOwnPlane)
{
    const struct {
        const char* what;
        Site site;
        const char* meridian;
    } cases[] = {
        {"its own", {.meridian = 118.5, .turn = 1e-5, .latitude = 33.3}, "118:30:00.00000E"},
        {"on a plateau", {.meridian = 102.75, .height = 1900, .latitude = 25}, "102:45:00.00000E"},
        {"a site's frame, turned", {.meridian = 118.5, .turn = 0.01}, "120:00:00.00000E"},
        {"of small numbers", {.meridian = 118.5, .origin = 3e6}, "120:00:00.00000E"},
    };
    for (const auto& [what, site, shown] : cases) {
        fit(site);
        EXPECT_EQ(meridian().text(), shown) << what;
    }

    constexpr char doubt[] =
        "中央子午线是 117:00:00.00000E，而控制点的目标坐标在 118:30:00.00000E 的投影面上，请核对";
    for (const double turn : {1e-5, 0.01}) {
        EXPECT_THAT(fit({.meridian = 118.5, .turn = turn}), Not(HasSubstr("请核对")));
        meridian().setText("117:00:00.00000E");
        run("参数计算");
        EXPECT_EQ(takeLog().find(doubt) != std::string::npos, turn < 0.01);
    }
}

TEST_F(NextClient, AKeptMeridianThatCannotBeTheirsGivesWay)
{
    meridian().setText("102:45:00.00000E");
    fit({.meridian = 102.75, .turn = 0.01, .latitude = 25.1});
    EXPECT_THAT(fit({.turn = 0.01, .origin = 3.5e6}), HasSubstr("参数计算已执行"));
    EXPECT_EQ(meridian().text(), "117:00:00.00000E");
}

} // namespace
