#include "SurveyJob.h"
#include "gnss/AntennaHeights.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/SimulatedReceiver.h"
#include "gnss/baselines/SolutionAcceptance.h"

#include <QDir>

namespace {

using namespace GnssSimulator;
using namespace JqDomain::Gnss;
using namespace testing;
using Adjustment = JqService::GnssAdjustmentService;
using Solving = SurveyJob;

std::set<char> SystemsWithResiduals(const BaselineResidualPlot& plot)
{
    std::set<char> letters;
    for (const ResidualSample& sample : plot.residuals)
        letters.insert(plot.SatelliteOf(sample)[0]);
    return letters;
}

TEST_F(Solving, FiveStationsOfAllSystemsGiveTenAcceptedBaselines)
{
    survey.scenario.systems = AllSystems;
    for (auto& [name, receiver] : survey.stations)
        receiver.signalMask = AllSignals;
    survey.stations["GP02"].interval = 15;
    survey.stations["GP03"].tagDrift = 2e-6;
    survey.stations["GP04"].outages = {{.from = 0, .to = 200}};
    importSurvey();
    project.processingSettings.options["pos1-navsys"] = "61";
    solveAll();

    ASSERT_EQ(project.tasks.size(), 10u);
    for (const BaselineTask& each : project.tasks) {
        SCOPED_TRACE(each.from + '-' + each.to);
        EXPECT_LT(errorOf(each.result), 0.010);
        EXPECT_EQ(JqAlgorithm::Gnss::AssessTaskQuality(project, each).status, "合格");
        EXPECT_TRUE(each.result.enabled);
    }
    const Baseline& first = task().result;
    EXPECT_THAT(first.source, MatchesRegex("Mostrane [0-9.]+"));
    EXPECT_EQ(first.frequencyMode, "L1");
    EXPECT_EQ(first.fixedEpochs, 81);
    EXPECT_EQ(first.solutionEpochs, 81);
    EXPECT_TRUE(first.hasSegmentConsistency);
    EXPECT_THAT(project.files[0].satelliteCounts, AllOf(SizeIs(5), Each(Pair(_, Gt(0)))));

    const auto plot = Service::ReadResidualPlot(project, task().id);
    ASSERT_TRUE(plot.hasResiduals) << plot.message;
    EXPECT_THAT(SystemsWithResiduals(plot), ElementsAre('C', 'E', 'G', 'J', 'R'));
    double squares = 0;
    for (const ResidualSample& sample : plot.residuals)
        squares += sample.residual * sample.residual;
    EXPECT_NEAR(std::sqrt(squares / double(plot.residuals.size())), first.rms, first.rms / 2);
}

TEST_F(Solving, TheSampleAdjustsOntoItsControlPoints)
{
    const QDir sample(JqTest::SamplePath("Bastolin/静态观测"));
    std::vector<std::string> paths;
    for (const QString& name : sample.entryList({"*.24o"}))
        paths.push_back(sample.filePath(name).toStdString());
    import(paths);
    solveAll();
    const auto table = Adjustment::ImportTable(sample.filePath("控制点.csv").toStdString(), true);
    ASSERT_TRUE(table.success) << table.message;
    project.controls = table.project.controls;

    const auto adjusted = Adjustment::RunAdjustment(project, AdjustmentMode::Rigid);
    ASSERT_TRUE(adjusted.valid) << adjusted.message;
    ASSERT_EQ(adjusted.points.size(), 5u);
    for (const AdjustedPoint& point : adjusted.points) {
        const Vector truth = survey.stations.at(point.name).mark.position;
        EXPECT_LT((Vector{point.xyz[0], point.xyz[1], point.xyz[2]} - truth).Length(), 0.005)
            << point.name;
    }
}

// Run it by name after a change to the survey or the simulator.
TEST_F(Solving, DISABLED_WriteTheSample)
{
    survey.writeTo(JqTest::SamplePath("Bastolin/静态观测"));
}

TEST_F(Solving, ASavedProjectSolvesWithoutItsSourceFiles)
{
    keepOnePair();
    importSurvey();
    const std::string path = project.projectFilePath;
    ASSERT_EQ(Adjustment::SaveProject(path, project), "");
    project = {};
    ASSERT_TRUE(QDir(folder.path("观测")).removeRecursively());

    auto opened = Adjustment::OpenProject(path);
    ASSERT_TRUE(opened.success) << opened.message;
    project = opened.project;
    ASSERT_EQ(Service::EnsureCache(project, {}, {}, true), "");
    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_LT(errorOf(result.solution), 0.010);
}

TEST_F(Solving, SettingsAndSelectionsReachTheSolver)
{
    keepOnePair();
    survey.scenario.systems = Gps | Bds | Galileo;
    for (auto& [name, receiver] : survey.stations)
        receiver.signalMask = AllSignals;
    importSurvey();
    auto& settings = project.processingSettings;
    settings.options["pos1-navsys"] = "40";
    settings.options["pos1-elmask"] = "0";
    settings.options["static-frequency"] = "lc";
    settings.interval = 45;
    settings.startGps = task().startGps + 600;
    const double pause = task().startGps + 1200;
    task().observationSelections = {{"C01", false, {}}, {"C02", true, {{pause, pause + 300}}}};

    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_EQ(result.solution.frequencyMode, "Lc");
    EXPECT_EQ(result.solution.solutionEpochs, 31);
    EXPECT_THAT(result.configuration,
                AllOf(HasSubstr("\ninterval=60\n"), HasSubstr("\nelevation-mask=0.01\n")));
    EXPECT_EQ(JqTest::ReadBytes(QString::fromStdString(result.directoryPath + "/effective.conf")),
              QByteArray::fromStdString(result.configuration));

    store(task(), result);
    const auto plot = Service::ReadResidualPlot(project, task().id);
    EXPECT_THAT(SystemsWithResiduals(plot), ElementsAre('C', 'E'));
    EXPECT_THAT(plot.satellites, Contains(Field(&ResidualSatellite::satellite, "C01")));
    EXPECT_THAT(plot.names, Not(Contains("C01")));
    std::vector<double> times;
    for (const ResidualSample& sample : plot.residuals)
        if (plot.SatelliteOf(sample) == "C02")
            times.push_back(sample.time - pause);
    EXPECT_THAT(times, AllOf(SizeIs(Gt(20)), Each(AnyOf(Lt(-1), Gt(301)))));
}

TEST_F(Solving, OffsetsOfEachFrequencyCountFromTheAntennaBottom)
{
    keepOnePair();
    survey.stations["GP02"].firstOffset = 0.092;
    survey.stations["GP02"].secondOffset = 0.118;
    importSurvey();
    const AntennaModel model{
        .id = "a",
        .name = "A",
        .bottomToPhaseCenter = 0.05,
        .bottomFrequencyOffsets = {{"L1", {.up = 0.092}}, {"L2", {.up = 0.118}}}};
    JqService::Gnss::ApplyMeasuredAntennaHeight(project.files[1], &model,
                                                JqService::Gnss::AntennaHeightMethod::Bottom,
                                                survey.stations["GP02"].antennaHeight, true);
    for (const char* frequency : {"auto", "lc"}) {
        project.processingSettings.options["static-frequency"] = frequency;
        const auto result = solve();
        ASSERT_TRUE(result.success) << result.message;
        EXPECT_LT(errorOf(result.solution), 0.010) << frequency;
    }
}

TEST_F(Solving, ReceiverFilesNeedNoOtherFile)
{
    using namespace RawFileMaker;
    keepOnePair();
    const Sky sky(survey.scenario);
    const auto frames = [&](const char* station, Framing framing) {
        const TimeStamp start = sky.Observe(survey.stations[station]).epochs.front().time;
        return JqTest::SimulatedOrbitFrames(sky, framing, start) +
               JqTest::SimulatedObservationFrames(sky, survey.stations[station], framing);
    };
    const QByteArray unplaced = With(GnsHeader('4', "GP01"), 90, 99.0);
    import({folder.write("观测/1.gns", unplaced + frames("GP01", Oem)).toStdString(),
            folder.write("观测/2.hcn", HcnHeader("MARKER NAME: GP02\n") + frames("GP02", Native))
                .toStdString()});
    for (ObservationFile& file : project.files) {
        const Vector mark = survey.stations[file.station].mark.position;
        EXPECT_LT((Vector{file.position[0], file.position[1], file.position[2]} - mark).Length(),
                  5);
        EXPECT_THAT(file.importWarnings, ElementsAre(ComputedPositionNote));
        file.hasAntennaDelta = true;
        file.antennaDelta[2] = survey.stations[file.station].antennaHeight;
    }
    EXPECT_EQ(Service::EnsureCache(project, {}, {}, true), "");
    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_LT(errorOf(result.solution), 0.010);
}

TEST_F(Solving, AMissingOrRoughPositionIsReplacedAndAGrossOneNamed)
{
    keepOnePair();
    importSurvey();
    const struct {
        double off;
        const char* note;
        bool hasPosition = true;
    } cases[] = {
        {50, ""},
        {0, "", false},
        {1850, "；GP010370.24o 的近似坐标偏离约 18.. m，已改用由观测值计算的坐标"},
    };
    for (const auto& [off, note, hasPosition] : cases) {
        Project changed = project;
        changed.files[0].hasPosition = hasPosition;
        changed.files[0].position[2] += off;
        const auto result = Service::Process(changed, task().id);
        EXPECT_LT(errorOf(result.solution), 0.010) << off;
        EXPECT_THAT(result.message, MatchesRegex(std::string("固定解") + note));
    }
}

TEST_F(Solving, AFixFromAFewMinutesSaysSo)
{
    keepOnePair();
    survey.scenario = {.duration = 300, .systems = Gps | Bds};
    importSurvey();
    EXPECT_EQ(solve().message, "固定解；所用观测不足 10 分钟");
    project.tasks[0].endGps = task().startGps + 270;
    EXPECT_EQ(solve().message,
              "固定解；卫星或观测时间过少，无法检查仪器是否移动过；所用观测不足 10 分钟");
}

TEST_F(Solving, AReceiverThatRanOnIndoorsKeepsItsFix)
{
    keepOnePair();
    std::vector<Outage>& outages = survey.stations["GP02"].outages;
    outages = {{.systems = Bds, .from = 420, .to = 2401}};
    for (int prn = 1; prn <= 32; ++prn)
        if (prn % 8 != 3)
            outages.push_back({.systems = Gps, .prn = prn, .from = 420, .to = 2401});
    importSurvey();
    const auto result = solve();
    EXPECT_THAT(result.message, StartsWith("固定解"));
    EXPECT_LT(errorOf(result.solution), 0.010);
}

TEST_F(Solving, AFixOfAReceiverThatMovedIsRefusedAndTheTimeNamed)
{
    keepOnePair();
    const double height = survey.stations["GP02"].antennaHeight;
    survey.stations["GP02"].path = [=](double elapsed) {
        return NorthEastUp{.north = elapsed > 1000 ? 0.3 : 0, .up = height};
    };
    importSurvey();
    {
        const auto whole = solve();
        EXPECT_EQ(
            whole.message,
            "固定解；其中一台仪器在 2024-02-06 02:26:12 至 2024-02-06 02:26:42（UTC）之间移动了"
            "约 0.30 m，请在基线处理设置中只取此前或此后的时段");
        const auto quality = JqAlgorithm::Gnss::AssessBaselineQuality(project, whole.solution);
        EXPECT_EQ(quality.status, "不合格");
        EXPECT_THAT(quality.message, StartsWith("固定后分段复核：向量最大差 "));
    }
    auto& settings = project.processingSettings;
    const double start = task().startGps;
    for (const auto& [from, to, error] :
         {std::tuple(0., start + 990, 0.), {start + 1020, 0., 0.3}}) {
        settings.startGps = from;
        settings.endGps = to;
        const auto part = solve();
        EXPECT_EQ(part.message, "固定解");
        EXPECT_NEAR(errorOf(part.solution), error, 0.010);
    }
}

TEST_F(Solving, IntegersThatFailTheRatioTestGiveAFloatSolution)
{
    keepOnePair();
    survey.scenario = {.duration = 600, .systems = Gps};
    survey.stations["GP02"].reflections = 0.03;
    importSurvey();
    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_EQ(result.solution.solutionStatus, "Float");
    EXPECT_THAT(result.solution.ratio, AllOf(Ge(1), Le(2)));
    EXPECT_EQ(result.solution.fixedEpochs, 0);
    EXPECT_GT(result.solution.solutionEpochs, 0);
}

TEST_F(Solving, ThePlotOfAnUnsolvedTaskCutsArcsAtGaps)
{
    keepOnePair();
    survey.stations["GP01"].outages = {{.systems = Bds, .prn = 1, .from = 600, .to = 600}};
    survey.stations["GP02"].signalMask &= ~BdsB3I;
    importSurvey();
    const auto plot = Service::ReadResidualPlot(project, task().id);
    ASSERT_TRUE(plot.loaded) << plot.message;
    EXPECT_FALSE(plot.hasResiduals);
    const auto c01 = std::ranges::find(plot.satellites, "C01", &ResidualSatellite::satellite);
    ASSERT_NE(c01, plot.satellites.end());
    const double start = task().startGps;
    EXPECT_THAT(c01->arcs, ElementsAre(FieldsAre(start, start + 570, 1, false, "2I", ""),
                                       FieldsAre(start + 630, start + 2400, 1, false, "2I", "")));
}

} // namespace
