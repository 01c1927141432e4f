#include "TestFiles.h"
#include "interfaces/Session.h"
#include "stages/ExportedRecords.h"

#include <QProcess>
#include <gmock/gmock.h>

#include <future>
#include <set>

namespace GnssSimulator {
namespace {

using testing::ElementsAre;

TEST(Library, ExportsItsInterfaceAndNothingElse)
{
    QProcess nm;
    nm.start("nm", {"-DCj", "--defined-only", JqTest::ProgramPath("Jq/libMostrane.so")});
    ASSERT_TRUE(nm.waitForFinished(-1));
    std::set<std::string> names;
    for (const QByteArray& line : nm.readAllStandardOutput().trimmed().split('\n'))
        names.insert(line.toStdString());
    EXPECT_THAT(
        names,
        testing::UnorderedElementsAre(
            "InitStaticSolve(SolConfig_t*, StationInfo_t*, StationInfo_t*, int*)",
            "GetStaticSolveResult(Static_Obs_t const*, Static_Obs_t const*, NavBodyData_Static_t const*, NavBodyData_Static_t const*, unsigned long*, SolResult_t*, Static_Message_t*)",
            "GetStaticSolveState(int, char*)", "GetStaticSolveLibVersion(char*)",
            "FreeStaticSolve(unsigned long*)", "StaticAPI::StaticAPI()", "StaticAPI::~StaticAPI()",
            "StaticAPI::InitSolveConfig(StaticConfig_t&)",
            "StaticAPI::StaticSolveRun(StaticConfig_t&, StaticObs_t const&, StaticObs_t const&, StaticNav_t const&, StaticResult_t&)",
            "StaticAPI::StaticSolveRun(StaticConfig_t&, EpochFeed_t const&, EpochFeed_t const&, "
            "StaticNav_t const&, StaticResult_t&)",
            "StaticAPI::ComputePointPosition(StaticConfig_t const&, StaticObs_t const&, "
            "StaticNav_t const&, double (&) [3])",
            "StaticAPI::FindPhaseJumps(StaticConfig_t const&, EpochFeed_t const&, "
            "StaticNav_t const&, void (*)(void*, int, SatelliteId_t const&), void*)",
            "StaticAPI::GetFixVerdict() const", "StaticAPI::GetStandstill() const",
            "StaticAPI::GetSolveState(int&, int&)", "StaticAPI::StopStaticSolve()",
            "StaticAPI::FreeStaticResult(StaticResult_t&)", "StaticAPI::GetStaticLibVersion(char*)",
            "StaticAPI::OpenLog(char const*, int)"));
}

TEST(Library, TellsStatesAndVersion)
{
    char text[256] = "kept";
    EXPECT_STREQ(GetStaticSolveState(99, text), "kept");
    EXPECT_STREQ(GetStaticSolveState(12, text), "state_id=12, Date period split success!");
    EXPECT_THAT(GetStaticSolveLibVersion(text),
                testing::MatchesRegex("[0-9.]+ [A-Z][a-z]{2} [ 123][0-9] [0-9]{4} [0-9:]{8}"));
    EXPECT_EQ(GetStaticSolveLibVersion(nullptr), nullptr);
    EXPECT_THAT(StaticAPI().GetStaticLibVersion(text),
                testing::MatchesRegex("library    name: Mostrane\n([^\n]{15}: [^\n]+\n){4}"));
}

TEST(InitStaticSolve, ChecksTheStationsAndNormalisesTheSettings)
{
    const struct {
        double base, rover;
        int status;
    } cases[] = {{6.0e6, 6.5e6, 1},  {5999999, 6.4e6, -1}, {6.6e6, 5e6, -2}, {6.6e6, 6.6e6, -1},
                 {6.4e6, 6.6e6, -2}, {NAN, 6.4e6, -1},     {6.4e6, NAN, -2}};
    for (const auto& c : cases) {
        SolConfig_t config{};
        config.elevationMask = 90;
        std::ranges::copy(std::array{5, 0, -1, 0, 1}, config.useSystem);
        StationInfo_t base{}, rover{};
        base.position[0] = c.base;
        rover.position[1] = c.rover;
        int status = 9;
        FreeStaticSolve(InitStaticSolve(&config, &base, &rover, &status));
        EXPECT_EQ(status, c.status) << c.base << " " << c.rover;
        EXPECT_EQ(config.elevationMask, 15);
        EXPECT_EQ(config.interval, 30);
        EXPECT_THAT(config.useSystem, ElementsAre(1, 0, 1, 0, 1));
    }
    int status = 9;
    FreeStaticSolve(InitStaticSolve(nullptr, nullptr, nullptr, &status));
    EXPECT_EQ(status, 0);
}

TEST(GetStaticSolveResult, DescribesTheBaselineAndAppendsItsRows)
{
    Session session;
    const Answer answer = session.Solve();
    ASSERT_EQ(answer.code, STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_LT(session.ErrorOf(answer.result), 0.008);
    EXPECT_NEAR(answer.result.length, 5000, 0.1);
    EXPECT_EQ(answer.result.qualityScore, 100);
    const AmbiguityRow_t& row = answer.message.rows[answer.message.rowCount - 1];
    EXPECT_EQ(row.endWeek, OriginWeek);
    EXPECT_EQ(row.endSecond, session.sky.scenario().start + 30 * row.lastEpoch);
    EXPECT_GT(row.meanElevation, 15);

    for (const auto& [before, after] :
         {std::pair{-7, answer.message.rowCount}, {350, 356}, {999, 356}}) {
        Answer counted;
        counted.message.rowCount = before;
        EXPECT_EQ(session.Solve(session.Open(), counted).message.rowCount, after);
    }
}

TEST(GetStaticSolveResult, FirstFrequenciesAreAlwaysE1AndB1I)
{
    Session session({.duration = Hour / 2, .systems = Bds | Galileo});
    const Answer usual = session.Solve();
    session.config.galileoFreq1 = 5;
    session.config.bdsFreq1 = 2;
    EXPECT_EQ(usual.code, STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_TRUE(session.Solve() == usual);
}

TEST(GetStaticSolveResult, ARunLeavesNothingToTheNext)
{
    Session session, singleFrequency;
    singleFrequency.rover.signalMask = GpsL1 | BdsB1I;
    singleFrequency.roverData = singleFrequency.sky.Observe(singleFrequency.rover);
    singleFrequency.roverView = singleFrequency.roverData.View();
    session.config.modeRequest = 3;
    const Handle handle = session.Open();
    const Answer first = session.Solve(handle);
    EXPECT_EQ(first.code, STATIC_L1L2_FIXED_SUCCEEDED);
    EXPECT_EQ(singleFrequency.Solve(handle).code, STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_TRUE(session.Solve(handle) == first);
}

TEST(GetStaticSolveResult, TwoHandlesOnTwoThreadsGiveWhatEachGivesAlone)
{
    // Their hours differ, so they keep asking the shared stores for different records.
    Session morning({.duration = Hour}, 2),
        noon({.start = TimeOf(OriginWeek, 2 * Day + 5 * Hour), .duration = Hour}, 3);
    noon.config.modeRequest = 6;
    const Answer first = morning.Solve(), second = noon.Solve();
    ASSERT_EQ(first.code, STATIC_L1_FIXED_SUCCEEDED);
    ASSERT_EQ(second.code, STATIC_LC_FIXED_SUCCEEDED);
    for (int round = 0; round < 5; ++round) {
        auto other = std::async(std::launch::async, [&] { return noon.Solve(); });
        EXPECT_TRUE(morning.Solve() == first);
        EXPECT_TRUE(other.get() == second);
    }
}

TEST(QualityScore, AddsItsFourTerms)
{
    const struct {
        double ratio, rms;
        int rows, rejected;
        double score;
    } cases[] = {{12, 0.005, 20, 0, 100},
                 {1.99, 0.005, 20, 0, 0},
                 {50, 0.031, 20, 0, 0},
                 {7, 0.015, 17, 30, 10 + 15 + 15 + 20 / 3.0},
                 {2, 0.025, 16, 15, 0 + 5 + 15 + 15},
                 {99, 0.01, 15, 50, 20 + 20 + 10 + 0},
                 {12, 999, 20, 500, 100}};
    for (const auto& c : cases) {
        Static_Message_t message{};
        message.ambiguityCount = 20;
        message.rowCount = c.rows;
        for (AmbiguityRow_t& row : message.rows) {
            row.rms[0] = c.rms;
            row.used[0] = 1000;
            row.rejected[0] = c.rejected;
        }
        EXPECT_NEAR(mostrane::QualityScore(c.ratio, message), c.score, 1e-9) << c.ratio;
    }
}

} // namespace
} // namespace GnssSimulator
