#include "NetworkFixtures.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/ResultComparisons.h"

TEST(ResultComparisons, ShowTheErrorsOfTheControls)
{
    SimulatedNetwork network({.noiseFactor = 0});
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.AddControl("P2", Use::Check, {0.03, -0.04, 0.01});
    network.AddTarget("P5", {0.1, 0, 7});
    const auto result = RunConstrainedAdjustment(project, Mode::Free);

    const auto space = CompareResults(project, ComparisonDefinitionTable()[6], result.points, {});
    ASSERT_EQ(space.rows.size(), 2u);
    EXPECT_THAT(space.rows[0].local, Near({-0.03, 0.04, -0.01}, 1e-7));
    EXPECT_NEAR(result.controlResiduals.at(0).north, 0.04, 1e-7);
    EXPECT_TRUE(!space.rows[0].controlHorizontal && space.rows[1].controlHorizontal);
    EXPECT_THAT((Triple{space.horizontalMean, space.horizontalMax, space.verticalMax}),
                Near({0.025, 0.05, 0.01}, 1e-7));
    EXPECT_EQ(space.horizontalMaxPoint, "P2");

    const auto plane = CompareResults(project, ComparisonDefinitionTable()[9], result.points, {});
    ASSERT_EQ(plane.rows.size(), 1u);
    EXPECT_THAT(plane.rows[0].difference, Near({-0.1, 0, 0}, 1e-7));
    EXPECT_EQ(plane.verticalCount, 0u);
    EXPECT_EQ(CompareResults(project, ComparisonDefinitionTable()[0], result.points, {}).message,
              "没有可对比的同名点");
}

TEST(CoordinateListings, PositionsSpreadAlongEnabledBaselinesOnly)
{
    Project project = ExampleTriangle();
    project.importedBaselines.push_back(MakeBaseline("D", "A", {-30, 40, 0}));
    project.importedBaselines.back().enabled = false;
    project.importedBaselines.push_back(MakeBaseline("X", "Y", {1, 1, 1}));
    const auto positions = ApproximateCoordinates(project);
    EXPECT_EQ(positions.size(), 3u);
    EXPECT_THAT(positions.at("C"), Near({6378357.03, 80, 30}, 1e-8));
    const auto geometry = BaselineGeometry(project);
    EXPECT_NEAR(geometry.at(3).heightDifference, -30, 1e-3);
    EXPECT_NEAR(geometry.at(3).horizontalDistance, 40, 1e-3);
    EXPECT_FALSE(geometry.at(4).valid);
}

TEST(CoordinateListings, RowsSayWhereTheirCoordinatesComeFrom)
{
    Project project = ExampleTriangle();
    const auto result = RunConstrainedAdjustment(project, Mode::Rigid);
    project.controls[0].source = "controls.csv";
    project.approximateStations = {{"K", {0, 1, 9}, "PPK固定解"},
                                   {"R", {0, 1, 9}, "RINEX:a.24o"},
                                   {"U", {0, 1, 9}, "站点属性"},
                                   {"W", {91, 1, 9}, "站点属性"}};
    auto& file = project.files.emplace_back();
    file.mode = "动态";
    file.station = "Z";
    const auto sources = [&](const AdjustmentResult* shown) {
        std::string text;
        for (const auto& row : CoordinateRows(project, shown))
            text += row.name + row.source + " ";
        return text;
    };
    const std::string others = "KPPK固定解 R文件记录 U用户定义 W无可用坐标 Z无可用坐标 ";
    EXPECT_EQ(sources(nullptr), "A文件记录 B近似坐标 C近似坐标 " + others);
    EXPECT_EQ(sources(&result), "A三维约束 B三维约束 C三维约束 " + others);
    EXPECT_EQ(Named(CoordinateRows(project, nullptr), "K").message,
              "请先在工程设置中填写目标投影参数");

    project.projection = JqDomain::MakeGaussProjectionSettings(1, 0);
    const auto rows = CoordinateRows(project, nullptr);
    const CoordinateRow& known = Named(rows, "K");
    EXPECT_THAT(Triple({known.plane->at(0), known.plane->at(1), *known.targetHeight}),
                Near({0, 500000, 9}, 1e-6));
    EXPECT_EQ(Named(rows, "B").message, "缺少绝对坐标基准");
    project.projection.centralMeridian = 90;
    EXPECT_THAT(Named(CoordinateRows(project, nullptr), "K").message,
                testing::EndsWith("请在“坐标系统”的“投影”页把中央子午线 L0 设为 0°"));
}

TEST(CoordinateListings, SuggestsTheZoneInTheMiddle)
{
    const struct {
        double first, second;
        std::optional<double> meridian;
    } cases[] = {{119, 121, 120},
                 {118.4, 118.4, 117},
                 {-76.6, -76.6, -78},
                 {179.5, -179.9, 180},
                 {0, 180, std::nullopt}};
    for (const auto& c : cases) {
        Project project;
        project.approximateStations = {{"A", {30, c.first, 0}, ""}, {"B", {30, c.second, 0}, ""}};
        EXPECT_EQ(SuggestCentralMeridian(project), c.meridian) << c.first;
    }
}
