#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "TestFiles.h"
#include "flightlayers/MadeUpSortie.h"
#include "pointcloud/TestCloud.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using JqTest::MadeUpFlight;
using JqTest::MadeUpSortie;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

constexpr std::uint64_t GiB = 1 << 30;

class FlightLayers : public testing::Test {
protected:
    FlightLayerAnalysisResult Analyze(const MadeUpSortie& made,
                                      JqShared::CancelCallback canceled = {})
    {
        made.WriteTo(folder.utf8Path());
        request.projectPath = folder.utf8Path();
        request.lasFiles = {folder.utf8Path("cloud/a.las")};
        request.sbetFiles.push_back(folder.utf8Path("a_sbet.out"));
        return processor.Analyze(
            request, [&](const auto& report) { percent = report.percent; }, canceled);
    }

    JqTest::TempFolder folder;
    JqShared::SystemResourceSnapshot machine{16 * GiB, 10 * GiB, GiB};
    const DeVozIO::FlightLayerAnalysisProcessor processor{[this] { return machine; }};
    FlightLayerAnalysisRequest request{.sortieId = "../a"};
    int percent = 0;
};

} // namespace

TEST_F(FlightLayers, PlantedOffsetsAreFoundAndCorrected)
{
    const auto result = Analyze({});
    ASSERT_EQ(result.message,
              "单架次分层分析完成：识别 4 条航带，形成 3 组航带重叠候选，分析 48000 个抽样点。");
    EXPECT_EQ(result.jlasPath, folder.utf8Path("JqCache/PointCloud/.._a.jlas"));
    EXPECT_EQ(result.coordinateReference, "EPSG:4548");
    EXPECT_TRUE(result.layeringSignificant);
    EXPECT_THAT(result.warnings, Not(Contains(HasSubstr("UTC"))));
    for (const FlightLayerOverlapPair& pair : result.overlapPairs) {
        EXPECT_EQ(pair.candidateCells, 160u);
        EXPECT_EQ(pair.reliablePlanes, 156u);
        EXPECT_NEAR(pair.medianNormalDifference, -0.3, 1e-6);
    }
    ASSERT_TRUE(result.rigidNetwork.accepted) << result.rigidNetwork.state;
    EXPECT_EQ(result.previewPoints.size(), 48000u);
    for (const FlightLayerPreviewPoint& point : result.previewPoints) {
        ASSERT_NEAR(point.z + point.correction, 100.45, 1e-4);
        ASSERT_NEAR(std::abs(point.residual), point.hasResidual ? 0.15 : 0, 1e-6);
        ASSERT_NEAR(point.correctedResidual, 0, 1e-4);
    }
}

TEST_F(FlightLayers, WithNoiseAndAcrossTheWeeksEndOffsetsAreFoundWithinACentimetre)
{
    const MadeUpSortie made{
        .offsets = {0.1, -0.25, 0.2, -0.05}, .noise = 0.03, .startTime = 604760};
    const auto network = Analyze(made).rigidNetwork;
    ASSERT_TRUE(network.accepted) << network.state;
    for (const FlightLayerStripParameters& strip : network.stripParameters)
        EXPECT_NEAR(strip.heightCorrection, -made.offsets[strip.stripIndex], 0.01);
}

TEST_F(FlightLayers, ATrajectoryInUtcIsBroughtToTheCloudsTime)
{
    const auto result = Analyze({.trackDelay = 18});
    EXPECT_THAT(result.warnings, Contains(HasSubstr("UTC")));
    ASSERT_EQ(result.overlapPairs.size(), 3u);
    for (const FlightLayerOverlapPair& pair : result.overlapPairs)
        EXPECT_NEAR(pair.medianNormalDifference, -0.3, 1e-6);
    const auto profile = processor.ExtractProfile(
        result, {MadeUpSortie::Origin.east - 40, MadeUpSortie::Origin.north + 100.5,
                 MadeUpSortie::Origin.east + 160, MadeUpSortie::Origin.north + 100.5, 0.2});
    for (const FlightLayerProfilePoint& point : profile.points)
        ASSERT_NEAR(point.z, 100 + 0.3 * point.stripIndex, 1e-6);
}

// Run it by name after a change to the made-up sortie.
TEST_F(FlightLayers, DISABLED_WriteTheSample)
{
    const MadeUpSortie made{
        .offsets = {0.1, -0.25, 0.2, -0.05}, .noise = 0.02, .recordsPerSecond = 25};
    made.WriteTo(JqTest::SamplePath("Terrolan/layering").toStdString());
}

TEST_F(FlightLayers, StripsWithoutAnOffsetAreNotCorrected)
{
    const auto result = Analyze({.offsets = {}, .noise = 0.03});
    EXPECT_EQ(result.rigidNetwork.state,
              "连通航带组最大可靠分层不超过 0.10 米，按规则整组不改正。");
    EXPECT_THAT(result.conclusion, StartsWith("当前重叠残差未形成足够稳定的一致模式：0/3"));
    EXPECT_TRUE(std::ranges::none_of(result.previewPoints, [](const auto& point) {
        return point.corrected || point.correction != 0;
    }));
}

TEST_F(FlightLayers, AStripThatIsMetresOffIsMeasuredButNotCorrected)
{
    const auto result = Analyze({.offsets = {0, 0, 1.5, 0}, .noise = 0.03});
    ASSERT_EQ(result.overlapPairs.size(), 3u);
    for (const auto& [pair, difference] : {std::pair{0, 0.0}, {1, -1.5}, {2, 1.5}})
        EXPECT_NEAR(result.overlapPairs[pair].medianNormalDifference, difference, 0.01);
    EXPECT_TRUE(result.diagnosis.layeringFlagged);
    EXPECT_THAT(result.rigidNetwork.state, HasSubstr("0.20 至 0.50 米的分层不足 20 处"));
}

TEST_F(FlightLayers, ASlipOfMetresAmidAStripIsNamed)
{
    EXPECT_THAT(Analyze({.noise = 0.03}).warnings, Not(Contains(HasSubstr("中途跳变"))));
    const auto result = Analyze({.offsets = {}, .slip = 1.5, .noise = 0.03});
    EXPECT_THAT(result.warnings, Contains(StartsWith("航带 2 与 3 有 ")));
    EXPECT_THAT(result.warnings, Contains(StartsWith("航带 3 与 4 有 ")));
}

TEST_F(FlightLayers, ATrajectoryGivenTwiceIsOneSegment)
{
    MadeUpSortie().WriteTo(folder.utf8Path("copy"));
    request.sbetFiles = {folder.utf8Path("copy/a_sbet.out")};
    const auto result = Analyze({});
    ASSERT_EQ(result.trackSegments.size(), 1u);
    EXPECT_THAT(result.trackSegments[0].sourceFiles, ElementsAre(0, 1));
    EXPECT_EQ(result.strips.size(), 4u);
}

TEST_F(FlightLayers, AProfileHasTheSamePointsFromPackageAndTiles)
{
    auto analysis = Analyze({});
    const auto [east, north] = MadeUpSortie::Origin;
    for (const char* how : {"通过 JLAS 最细层索引检查", "：检查 48000"}) {
        const auto profile = processor.ExtractProfile(
            analysis, {east - 40, north + 100.5, east + 160, north + 100.5, 0.2});
        EXPECT_THAT(profile.message, HasSubstr(how));
        EXPECT_EQ(profile.points.size(), 240u);
        for (const FlightLayerProfilePoint& point : profile.points) {
            ASSERT_NEAR(point.z, 100 + 0.3 * point.stripIndex, 1e-6);
            ASSERT_NEAR(point.correctedZ, 100.45, 1e-4);
        }
        analysis.jlasPath += ".gone";
    }
    EXPECT_EQ(processor.ExtractProfile(analysis, {0, 0, 10, 0, 1}).message,
              "剖面带没有与任何点云瓦片相交。");
}

TEST_F(FlightLayers, NoPointIsMissedWhateverTheHeadersState)
{
    const auto [east, north] = MadeUpSortie::Origin;
    for (const MapExtent& stated :
         {MapExtent{}, MapExtent{east - 30, east + 30, north, north + 200}}) {
        MadeUpSortie().WriteTo(folder.utf8Path());
        const std::string tile = folder.utf8Path("cloud/a.las");
        JqTest::SetHeaderExtent(tile, stated);
        auto project = processor.DiscoverProject(folder.utf8Path());
        EXPECT_THAT(project.warnings, Contains(StartsWith("文件头范围与点不符")));
        ASSERT_THAT(project.sorties.at(0).lasFiles, ElementsAre(tile));

        auto analysis = processor.Analyze({.projectPath = folder.utf8Path(),
                                           .sortieId = "a",
                                           .lasFiles = {tile},
                                           .sbetFiles = project.sorties[0].sbetFiles});
        EXPECT_EQ(analysis.sampledPoints, 48000u);
        project = processor.DiscoverProject(folder.utf8Path());
        EXPECT_THAT(project.sorties.at(0).lasFiles, ElementsAre(tile)) << "from the package";
        analysis.jlasPath.clear();
        const auto profile = processor.ExtractProfile(
            analysis, {east - 40, north + 100.5, east + 160, north + 100.5, 0.2});
        EXPECT_EQ(profile.points.size(), 240u);
        std::filesystem::remove_all(folder.utf8Path("JqCache"));
    }
}

TEST_F(FlightLayers, TheReportReplacesAnEarlierOneOnlyWhenWhole)
{
    const double accuracy[] = {0, 0.3, 0.4, -0.02, 0, 0, 0, 1, 2, 3};
    request.smrmsgFiles = {
        folder.write("a_smrmsg.out", QByteArray(reinterpret_cast<const char*>(accuracy), 80))
            .toStdString()};
    const auto analysis = Analyze({});
    ASSERT_TRUE(processor.ExportReport(analysis, folder.utf8Path("报告.txt")).success);
    {
        const JqTest::FullDisk full(500);
        EXPECT_THAT(processor.ExportReport(analysis, folder.utf8Path("报告.txt")).message,
                    StartsWith("写入诊断报告失败："));
    }
    for (const char* text : {"\n1,是,0.450000,", "\n2,3,160,156,4,0,4,0,0,8000,-0.30000,",
                             "RMS P95：0.5000 / 0.0200 米\n", "\n- SMRMSG 精度 P95 超过"})
        EXPECT_THAT(folder.read("报告.txt").toStdString(), HasSubstr(text));
}

TEST_F(FlightLayers, ARunThatCannotGoOnSaysWhy)
{
    const auto stopped = Analyze({}, [&] { return percent >= 70; });
    EXPECT_TRUE(stopped.canceled);
    EXPECT_EQ(stopped.message, "单架次分层分析已取消。");
    MadeUpFlight{.corners = {{0, 0}, {9, 0}}}.WriteCloud(folder.utf8Path("other.las"), {0, 0},
                                                         {4, 4});
    request.lasFiles.push_back(folder.utf8Path("other.las"));
    EXPECT_EQ(processor.Analyze(request).message, "候选点云瓦片的坐标参考不一致。");
    request.lasFiles.pop_back();
    machine.availablePhysicalBytes = 3.5 * GiB;
    EXPECT_THAT(processor.Analyze(request).message, StartsWith("当前可用内存不足"));
    request.sbetFiles.clear();
    EXPECT_EQ(processor.Analyze(request).message, "请至少选择一个 _sbet.out 航迹文件。");
}

TEST_F(FlightLayers, DiscoveryGroupsTrajectoriesAndFindsTheirTiles)
{
    MadeUpSortie().WriteTo(folder.utf8Path());
    folder.write("A_smrmsg.out", "x");
    const auto fly = [&](double start, double east) {
        return MadeUpFlight{.corners = {{east, 0}, {east, 50}},
                            .startTime = start,
                            .origin = MadeUpSortie::Origin,
                            .epsg = 4548};
    };
    fly(100160, 0).WriteSbet(folder.utf8Path("b_SBET.OUT"));
    fly(100265, 950).WriteSbet(folder.utf8Path("far_sbet.out"));
    fly(0, 0).WriteCloud(folder.utf8Path("cloud/timeless.las"), {0, 0}, {4, 4}, 2, {0});

    const auto project = processor.DiscoverProject(folder.utf8Path());
    ASSERT_EQ(project.message, "智图项目发现完成：1 个点云瓦片，0 个 JLAS，2 个实际架次。");
    EXPECT_EQ(project.projectRoot, folder.utf8Path("cloud"));
    EXPECT_EQ(project.sorties[0].label, "a_sbet（含重叠航迹分段）");
    EXPECT_EQ(project.sorties[0].totalPoints, 48000u);
    EXPECT_THAT(project.sorties[0].smrmsgFiles, ElementsAre(folder.utf8Path("A_smrmsg.out")));
    EXPECT_THAT(project.warnings,
                ElementsAre(StartsWith("跳过缺少 GPS Time"), "架次没有匹配到点云瓦片：far_sbet"));
}

TEST_F(FlightLayers, ASortieAcrossTheWeeksEndIsOne)
{
    MadeUpSortie{.startTime = 604760}.WriteTo(folder.utf8Path());
    const auto fly = [&](double start, const char* name) {
        MadeUpFlight{.corners = {{0, 0}, {0, 50}},
                     .startTime = start,
                     .origin = MadeUpSortie::Origin,
                     .epsg = 4548}
            .WriteSbet(folder.utf8Path(name));
    };
    fly(120, "b_sbet.out");
    fly(5000, "other_sbet.out");
    const auto project = processor.DiscoverProject(folder.utf8Path());
    ASSERT_EQ(project.message, "智图项目发现完成：1 个点云瓦片，0 个 JLAS，2 个实际架次。");
    EXPECT_EQ(project.sorties[0].id, "other_sbet");
    EXPECT_THAT(project.sorties[1].sbetFiles,
                ElementsAre(folder.utf8Path("a_sbet.out"), folder.utf8Path("b_sbet.out")));
}

TEST_F(FlightLayers, TheFoldersPackageStandsInForTheHeaders)
{
    request.sortieId = "a";
    request.jlasPath = Analyze({}).jlasPath;
    EXPECT_THAT(processor.DiscoverProject(folder.utf8Path()).warnings,
                Contains(StartsWith("已复用目录 JLAS 的来源元数据")));
    const auto again = processor.Analyze(request);
    EXPECT_TRUE(again.rigidNetwork.accepted) << again.message;
    EXPECT_THAT(again.warnings, Contains(StartsWith("已直接复用选择目录时加载的 JLAS")));
}

TEST_F(FlightLayers, APackageFollowsItsFolderAndKnowsOtherTiles)
{
    request.sortieId = "a";
    request.jlasPath = Analyze({}).jlasPath;
    const auto discover = [&] { return processor.DiscoverProject(folder.utf8Path()); };
    std::filesystem::rename(folder.utf8Path("cloud"), folder.utf8Path("甲区"));
    const std::string tile = folder.utf8Path("甲区/a.las");
    MadeUpFlight{}.WriteCloud(folder.utf8Path("甲区/timeless.las"), {0, 0}, {4, 4}, 2, {0});
    Las::Header merged = Las::ReadHeader(tile);
    merged.generatingSoftware = "Terrolan Merge";
    Las::Writer(folder.utf8Path("甲区/merged.las"), merged).Close();
    EXPECT_THAT(discover().lasFiles, ElementsAre(tile));
    EXPECT_EQ(discover().outdatedPackage, "");

    MadeUpSortie{.startTime = 200000}.WriteTo(folder.utf8Path("later"));
    auto project = discover();
    EXPECT_EQ(project.outdatedPackage, request.jlasPath);
    EXPECT_THAT(project.lasFiles, ElementsAre(folder.utf8Path("later/cloud/a.las"), tile));
    request.lasFiles = project.lasFiles;
    EXPECT_THAT(processor.Analyze(request).warnings, Contains(StartsWith("有 1 个点云分块")));

    std::filesystem::remove_all(folder.utf8Path("later"));
    EXPECT_EQ(discover().outdatedPackage, "");
    std::filesystem::last_write_time(tile, {});
    EXPECT_EQ(discover().outdatedPackage, request.jlasPath);
}

TEST_F(FlightLayers, AProfileTellsTwoDronesThatFlewAtOnce)
{
    MadeUpSortie().WriteTo(folder.utf8Path("one"));
    MadeUpSortie{.offsets = {1.2, 0.9, 0.6, 0.3}, .eastward = 160}.WriteTo(folder.utf8Path("two"));
    const auto analysis = processor.Analyze(
        {.projectPath = folder.utf8Path(),
         .sortieId = "a",
         .lasFiles = {folder.utf8Path("one/cloud/a.las"), folder.utf8Path("two/cloud/a.las")},
         .sbetFiles = {folder.utf8Path("one/a_sbet.out"), folder.utf8Path("two/a_sbet.out")}});
    ASSERT_TRUE(analysis.rigidNetwork.accepted) << analysis.rigidNetwork.state;
    const auto [east, north] = MadeUpSortie::Origin;
    const auto profile = processor.ExtractProfile(
        analysis, {east - 40, north + 100.5, east + 320, north + 100.5, 0.2});
    EXPECT_EQ(profile.points.size(), 480u);
    for (const FlightLayerProfilePoint& point : profile.points)
        ASSERT_NEAR(point.correctedZ, profile.points[0].correctedZ, 1e-3);
}
