#include "SurveyJob.h"
#include "gnss/SimulatedFlight.h"
#include "gnss/WithoutRtklib.h"

#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/TaskProcessing.h"
#include <QDir>

namespace {

using namespace JqDomain::Gnss;
using namespace testing;

class Flight : public SurveyJob {
protected:
    void importFlight(const GnssSimulator::Vector& baseShift = {})
    {
        import({flight.writeBase(folder.path("基站"))});
        const std::string error = Service::Import(project, {flight.writeDrone(folder.path("飞行"))},
                                                  {}, {}, {}, {}, "无人机");
        ASSERT_EQ(error, "");
        ASSERT_EQ(project.tasks.size(), 1u);
        const auto mark = flight.base.mark.position + baseShift;
        project.files[0].position = {mark.x, mark.y, mark.z};
    }

    void expectFix()
    {
        importFlight();
        const auto result = solve();
        ASSERT_TRUE(result.success) << result.message;
        const auto errors = flight.errorsOf(result.directoryPath + "/trajectory.pos");
        EXPECT_EQ(errors.epochs, flight.scenario.duration + 1);
        EXPECT_GT(errors.fixed, 0.95 * errors.epochs);
        EXPECT_LT(errors.worst, 0.08);
    }

    /// Half a minute on each of five points in a row, and some steps between them.
    void walk(double slipsPerMinute = 0)
    {
        constexpr double Stay = 30, Step = 10, PoleHeight = 1.8;
        const auto pointAt = [](double elapsed) { return std::floor(elapsed / (Stay + Step)); };
        flight.scenario.duration = 5 * (Stay + Step);
        flight.drone.path = [=](double elapsed) {
            const double point = pointAt(elapsed);
            const double onTheWay = std::max(0., elapsed - point * (Stay + Step) - Stay) / Step;
            return GnssSimulator::NorthEastUp{12 * (point + onTheWay), 0, PoleHeight};
        };
        flight.addSlipsOnBothBands(slipsPerMinute);
        importFlight();
        ObservationFile& rover = project.files[1];
        for (int number = 0; number < 5; ++number) {
            const double start = rover.startGps + number * (Stay + Step);
            rover.occupations.push_back({.station = "P" + std::to_string(number + 1),
                                         .startGps = start,
                                         .endGps = start + Stay,
                                         .hasAntennaDelta = true,
                                         .antennaDelta = {0, 0, PoleHeight}});
        }
        JqService::Gnss::RebuildBaselineTasks(project);
    }

    std::vector<BaselineProcessingResult> solvePoints()
    {
        std::vector<std::string> ids;
        for (const BaselineTask& each : project.tasks)
            if (each.recordIndex > 0)
                ids.push_back(each.id);
        return JqService::Gnss::ProcessTaskGroup(project, ids);
    }

    JqTest::SimulatedFlight flight;
};

TEST_F(Flight, IsFixedThroughSlipsThatNoFlagMarks)
{
    flight.scenario.systems |= GnssSimulator::Galileo;
    flight.addSlips(10);
    expectFix();
}

TEST_F(Flight, IsFixedThroughSlipsOfTheSameLengthOnBothBands)
{
    flight.addSlipsOnBothBands(5);
    expectFix();
}

TEST_F(Flight, IsFixedThroughSlipsAtASlowBase)
{
    flight.scenario.duration = 600;
    flight.base.interval = 30;
    flight.addSlipsAtBase();
    expectFix();
}

TEST_F(Flight, DISABLED_WriteTheSample)
{
    flight.addSlips(5);
    flight.writeBase(JqTest::SamplePath("Bastolin/无人机航飞/基站"));
    flight.writeFlightFolder(JqTest::SamplePath("Bastolin/无人机航飞/DJI_202402061000_001"));
}

TEST_F(Flight, DoesNotRiseFarBelowTheBase)
{
    flight.scenario.duration = 600;
    flight.base.mark = GnssSimulator::Site::At(30.5, 114.3, 1585);
    flight.drone.mark = flight.base.mark.Neighbour({3000, 4000, -350}); // it climbs by 100
    importFlight();
    const auto errors = flight.errorsOf(solve().directoryPath + "/trajectory.pos");
    EXPECT_EQ(errors.fixed, 601);
    EXPECT_LT(std::abs(errors.height), 0.01);
}

TEST_F(Flight, NeitherSinksHighAboveTheBaseNorBendsWithItsPosition)
{
    flight.scenario.duration = 600;
    const auto baseShift = flight.base.mark.east * 300;
    importFlight(baseShift);
    const auto result = solve();
    EXPECT_THAT(result.solution.ppkBaseWarning, HasSubstr("相差约 30"));
    EXPECT_THAT(result.message, EndsWith("；" + result.solution.ppkBaseWarning));
    const auto errors = flight.errorsOf(result.directoryPath + "/trajectory.pos", baseShift);
    EXPECT_EQ(errors.fixed, 601);
    EXPECT_LT(errors.worst, 0.02);
    EXPECT_LT(std::abs(errors.height), 0.005);
}

TEST_F(Flight, SaysThatItsBaseLiesTwentyMetresOff)
{
    importFlight(flight.base.mark.north * 20);
    EXPECT_NE(solve().solution.ppkBaseWarning, "");
}

TEST_F(Flight, ACancelLeavesNoProgramBehind)
{
    flight.drone.interval = 0.2;
    importFlight();
    bool solving = false;
    const auto result = Service::Process(
        project, task().id, [&] { return solving; },
        [&](int, const std::string& text) { solving = text == "正在解算轨迹"; });
    EXPECT_TRUE(result.canceled) << result.message;
    for (const QString& process : QDir("/proc").entryList({"[1-9]*"}))
        EXPECT_NE(QFile::symLinkTarget("/proc/" + process + "/cwd").toStdString(),
                  result.directoryPath);
}

TEST_F(Flight, TakenAsStaticNamesTheWayOut)
{
    import({flight.writeBase(folder.path()), flight.writeDrone(folder.path())});
    EXPECT_THAT(solve().message,
                StartsWith("基线解算失败：该文件可能为动态观测，请将类型改为动态；"));
}

TEST_F(Flight, FiveRecordPointsAreSolvedInOneRun)
{
    walk(5);
    const auto results = solvePoints();
    ASSERT_EQ(results.size(), 5u);
    for (int number = 0; number < 5; ++number) {
        const auto& result = results[number];
        ASSERT_TRUE(result.success) << result.message;
        const auto truth =
            flight.drone.mark.Offset({12. * number, 0, 0}).position - flight.base.mark.position;
        const auto& [x, y, z] = result.solution.delta;
        EXPECT_LT((GnssSimulator::Vector{x, y, z} - truth).Length(), 0.02);
        BaselineTask& solved = *std::ranges::find(project.tasks, result.taskId, &BaselineTask::id);
        store(solved, result);
        EXPECT_EQ(JqAlgorithm::Gnss::AssessTaskQuality(project, solved).status, "合格");
    }
}

TEST_F(Flight, APointWithoutEpochsFailsAlone)
{
    flight.drone.outages = {{.from = 38, .to = 72}};
    walk();
    const auto results = solvePoints();
    ASSERT_EQ(results.size(), 5u);
    for (int number = 0; number < 5; ++number)
        EXPECT_EQ(results[number].message, number == 1 ? "记录点时段内没有解出历元：P2" : "固定解");
}

TEST_F(Flight, EveryPointHearsThatRtklibIsMissing)
{
    walk();
    const JqTest::WithoutRtklib bare;
    EXPECT_THAT(solvePoints(), AllOf(SizeIs(5), Each(Field(&BaselineProcessingResult::message,
                                                           HasSubstr("rtklib")))));
}

} // namespace
