#include "ErrorOf.h"
#include "TestFiles.h"
#include "trajectory/NavigationWriter.h"
#include "trajectory/ObservationWriter.h"
#include "trajectory/SolvedEpochs.h"

#include <gmock/gmock.h>

namespace {

using namespace Gorvath;
using namespace testing;

constexpr std::int64_t Start = 1714550400; // 2024-05-01 08:00:00

Measurement Phase(char system, int prn, std::string_view signal, double phase)
{
    const auto index = std::uint8_t(SystemOfLetter(system));
    return {{index, std::uint8_t(prn)}, SignalCode(system, signal), 2e7, phase};
}

TEST(ObservationWriter, FlagsPhasesWhereTheyMayHaveSlipped)
{
    const struct {
        int second;
        double slip;      // cycles on B3I, which RTKLIB doesn't compare with others
        QByteArray flags; // of B1I, B3I and the single band of a GPS satellite
    } epochs[] = {{0, 0, "111"}, {1, 0, "   "}, {2, 0, "   "},  {3, 1, "111"},
                  {4, 1, "   "}, {9, 1, "111"}, {10, 1, "  1"}, {11, 0, "11 "}};
    std::vector<ObservationEpoch> file;
    for (const auto& [second, slip, flags] : epochs) {
        const double cycles = 1000.0 * second; // all phases of C21 grow by the same distance
        file.push_back({{Start + second, 0},
                        {Phase('C', 21, "2I", 1e8 + cycles),
                         Phase('C', 21, "6I", 8e7 + cycles * 1268.52 / 1561.098 + slip),
                         // RTKLIB would take this one for B1I.
                         Phase('C', 21, "1P", 1e8 + cycles * 1575.42 / 1561.098),
                         Phase('G', 5, "1C", second == 2 ? 0 : 5e7)}});
        file.back().measurements.back().mayHaveSlipped = second == 10;
    }
    const JqTest::TempFolder folder;
    WriteRinexObservations(folder.path("a.obs"), file, Role::Rover);
    const QByteArrayList lines = folder.read("a.obs").split('\n');
    const auto first = lines.indexOf("> 2024 05 01 08 00  0.0000000  0  2");
    ASSERT_GT(first, 0);
    for (std::size_t i = 0; i < std::size(epochs); ++i) {
        const QByteArray bds = lines.value(first + 3 * qsizetype(i) + 1);
        const QByteArray gps = lines.value(first + 3 * qsizetype(i) + 2);
        EXPECT_EQ(bds.size(), 3 + 4 * 16);
        EXPECT_EQ(bds.mid(33, 1) + bds.mid(65, 1) + gps.mid(33, 1), epochs[i].flags) << i;
    }
}

TEST(ObservationWriter, LeavesOutABasesPhaseOnceWhereItSlipped)
{
    const struct {
        int second;
        double slip;    // cycles on B3I
        QByteArray b1i; // the last digits and the flag
    } epochs[] = {{0, 0, "0.0001"},  {5, 0, "0.000 "},  {10, 1, "      "}, {15, 1, "0.0001"},
                  {20, 1, "0.000 "}, {45, 1, "0.0001"}, {50, 1, "0.000 "}};
    std::vector<ObservationEpoch> file;
    for (const auto& [second, slip, b1i] : epochs)
        file.push_back(
            {{Start + second, 0}, {Phase('C', 21, "2I", 1e8), Phase('C', 21, "6I", 8e7 + slip)}});
    const JqTest::TempFolder folder;
    WriteRinexObservations(folder.path("a.obs"), file, Role::Base);
    QByteArrayList phases;
    for (const QByteArray& line : folder.read("a.obs").split('\n'))
        if (line.startsWith("C21"))
            phases << line.mid(28, 6);
    for (std::size_t i = 0; i < std::size(epochs); ++i)
        EXPECT_EQ(phases.value(qsizetype(i)), epochs[i].b1i) << i;
}

TEST(NavigationWriter, CountsWeeksAsEachSystemDoes)
{
    // Two hours into week 2312. Some converters write the week modulo 1024.
    NavigationRecord gps{.satellite = {0, 5}, .time = 1714262400 + 7200};
    gps.values[11] = 7200;
    gps.values[21] = 2312 % 1024;
    NavigationRecord bds = gps;
    bds.satellite = {2, 21};
    const JqTest::TempFolder folder;
    WriteRinexNavigation(folder.path("nav.rnx"), {{gps, bds}, Klobuchar{1e-8, 2e-8}});

    const std::string path = folder.utf8Path("nav.rnx");
    JqIO::Gnss::FileCursor file(path, "unreadable");
    const NavigationFile read = DecodeRinexNavigation(file);
    ASSERT_EQ(read.records.size(), 2u);
    EXPECT_EQ(read.records[0].time, gps.time);
    EXPECT_EQ(read.records[0].values[21], 2312);
    EXPECT_EQ(read.records[1].values[21], 2312 - 1356);
    EXPECT_EQ(read.klobuchar.value()[1], 2e-8);
}

TEST(SolvedEpochs, BothDirectionsMustAgreeOnTheIntegers)
{
    const auto at = [](double time, int status, double x, double sigma = 0.01) {
        return SolvedEpoch{time, {x, 0, 0}, status, 20, {sigma, 0, 0}, 5};
    };
    const std::vector<SolvedEpoch> forward{at(1, 2, 1, 0.2), at(2, 1, 2), at(3, 1, 3),
                                           at(4, 1, 4),      at(5, 1, 5), at(6, 1, 6)};
    const std::vector<SolvedEpoch> backward{at(0, 1, 0),    at(1, 2, 1.5, 0.1), at(2, 2, 9, 4),
                                            at(3, 1, 3.02), at(4, 1, 4.2),      at(5, 2, 9, 1)};
    const auto merged = MergeDirections(forward, backward);
    const auto is = [](double time, int status, double x) {
        return AllOf(Field(&SolvedEpoch::time, time), Field(&SolvedEpoch::status, status),
                     Field(&SolvedEpoch::position, ElementsAre(DoubleNear(x, 1e-9), 0, 0)));
    };
    EXPECT_THAT(merged, ElementsAre(is(0, 1, 0), is(1, 2, 1.5), is(2, 1, 2), is(3, 1, 3.01),
                                    is(4, 2, 4.1), is(5, 2, 9), is(6, 1, 6)));
}

TEST(SolvedEpochs, AStayIsWhereMostOfItsFixesAre)
{
    const auto placesOf = [](std::initializer_list<std::pair<int, double>> epochs) {
        std::vector<SolvedEpoch> stay;
        for (const auto& [status, x] : epochs)
            stay.push_back({.position = {x, 0, 0}, .status = status});
        std::vector<double> places;
        for (const SolvedEpoch& epoch : AgreeingFixes(stay))
            places.push_back(epoch.position[0]);
        return places;
    };
    EXPECT_THAT(placesOf({{1, 5}, {1, 5.02}, {1, 7.3}, {2, 5.01}, {1, 4.98}, {1, -4}}),
                ElementsAre(5, 5.02, 4.98));
    EXPECT_THAT(placesOf({{1, 5}, {1, 7}}), IsEmpty());
    EXPECT_THAT(placesOf({{2, 5}}), IsEmpty());
}

TEST(SolvedEpochs, OneWhoseSatellitesLeaveItOpenIsNotFixed)
{
    const JqTest::TempFolder folder;
    const QString path =
        folder.write("a.pos", "2024/05/01 08:00:01.000 1 2 3 1 12 0.05 0.06 0.08 0 0 0 0 5.5\n"
                              "2024/05/01 08:00:02.000 1 2 3 1  5 0.90 1.10 0.70 0 0 0 0 72.4\n");
    EXPECT_THAT(ReadSolvedEpochs(path),
                ElementsAre(Field(&SolvedEpoch::status, SolvedEpoch::Fixed),
                            Field(&SolvedEpoch::status, SolvedEpoch::Float)));
}

TEST(SolvedEpochs, AFileThatWasCutIsNoSolution)
{
    const JqTest::TempFolder folder;
    const QByteArray epoch = "2024/05/01 08:00:01.000 1 2 3 1 20 0.1 0.2 0.3 0 0 0 0 5.5\n";
    const QString path = folder.write("a.pos", "% header\n" + epoch + epoch.chopped(10));
    EXPECT_EQ(ErrorOf([&] { ReadSolvedEpochs(path); }), "解算结果不完整，请检查磁盘空间");
}

} // namespace
