#include "TestFiles.h"
#include "baseline/BroadcastRecords.h"
#include "baseline/CommonEpochs.h"
#include "rinex/ObservationDecoder.h"

#include <gmock/gmock.h>

namespace {

using namespace Gorvath;
using namespace testing;

constexpr std::int64_t Start = 1714550400; // 2024-05-01 08:00:00

QByteArray Line(const char* content, const char* label)
{
    return QByteArray(content).leftJustified(60) + label + '\n';
}

QByteArray Header(const char* first, const QByteArray& lines = {})
{
    return Line(first, "RINEX VERSION / TYPE") + lines + Line("", "END OF HEADER");
}

/// "30+0.25 G05 1C 21000000.123 110000000.456" for each measurement, with "!" behind a phase that
/// may have slipped; seconds count from Start.
QStringList Observations(const QByteArray& content)
{
    const JqTest::TempFolder folder;
    JqIO::Gnss::FileCursor file(folder.write("a", content).toStdString(), "unreadable");
    QStringList lines;
    DecodeRinexObservations(file, [&](const ObservationEpoch& epoch) {
        for (const Measurement& m : epoch.measurements)
            lines << QString::asprintf("%d+%g %s %.2s %.15g %.15g%s",
                                       int(epoch.time.seconds - Start), epoch.time.fraction,
                                       qPrintable(m.satellite.Name()), SignalOf(m.code).name.data(),
                                       m.range, m.phase, m.mayHaveSlipped ? "!" : "");
    });
    return lines;
}

NavigationFile Navigation(const QByteArray& content)
{
    const JqTest::TempFolder folder;
    JqIO::Gnss::FileCursor file(folder.write("a", content).toStdString(), "unreadable");
    return DecodeRinexNavigation(file);
}

/// The numbers of a record after its time: each is its own place, counted from 0.
QByteArray Numbers(int count, int indent)
{
    QByteArray text;
    for (int place = 0; place < count; ++place)
        text += (place % 4 == 3 ? '\n' + QByteArray(indent, ' ') : "") +
                QByteArray::number(double(place), 'E', 12).replace('E', 'D').rightJustified(19);
    return text + '\n';
}

TEST(ObservationDecoder, Version3)
{
    QByteArray file = Header("     3.02           O                   M",
                             Line("G   15 L1C D1C S1C C1C D2W S2W D5Q S5Q D1W S1W D2L S2L D1L",
                                  "SYS / # / OBS TYPES") +
                                 Line("       C2W L2W", "SYS / # / OBS TYPES") +
                                 Line("S    2 C1C L1C", "SYS / # / OBS TYPES") +
                                 Line("C    4 C1I L1I C7D L7D", "SYS / # / OBS TYPES") +
                                 Line("C   10   1 L1I", "SYS / SCALE FACTOR") +
                                 Line("  2024     5     1     8     0    0.0000000     BDT",
                                      "TIME OF FIRST OBS")) +
                      "> 2024 05 01 08 00  0.0000001  0  4\n"
                      "G05-110000000.45617     -1234.567          45.000    21000000.123" +
                      QByteArray(2 + 9 * 16, ' ') +
                      "  21000001.500           -.250\n"
                      "S20  38000000.000   199000000.000\n"
                      "C 7  37000000.000  1920000000.120    37000001.000   148000000.000\n"
                      "G06 120000000.0002                                     22000000.5\n"
                      ">                              4  1\n" +
                      Line("G    2 C5Q L5Q", "SYS / # / OBS TYPES") +
                      "> 2024 05 01 08 00 10.0000000  6  1\n"
                      "G05         1.000           1.000\n"
                      "> 2024 05 01 08 00 30.2500000  1  3\n"
                      "G05  210#0000.000    82000000.000\n"
                      "> 2024 05 01 08 01  0.0000000  0  1\n"
                      "G05  21000009.000    820000";
    const QStringList expected{"14+1e-07 G05 1C 21000000.123 -110000000.456!",
                               "14+1e-07 G05 2W 21000001.5 -0.25",
                               "14+1e-07 C07 2I 37000000 192000000.012",
                               "14+1e-07 G06 1C 22000000.5 0",
                               "44+0.25 G05 5Q 0 82000000",
                               "74+0 G05 5Q 21000009 0"};
    EXPECT_THAT(Observations(file), ElementsAreArray(expected));
    for (const char* lineEnd : {"\r\n", "\r"})
        EXPECT_THAT(Observations(QByteArray(file).replace("\n", lineEnd)),
                    ElementsAreArray(expected));
}

TEST(ObservationDecoder, Version2)
{
    const QByteArray blank(16, ' ');
    const QByteArray file =
        Header(
            "     2.11           O                   M",
            Line("     8    L1    C1    P1    L2    P2    C2    L5    C5", "# / TYPES OF OBSERV")) +
        " 24  5  1  8  0  0.0000000  0 13  5R07G09S20G11G12G13G14G15G16G17G18\n"
        "                                G19\n"
        "       101.000         102.000         103.000         104.0004        105.000\n"
        "       106.000         107.000         108.000\n"
        "       201.000  " +
        blank +
        "       203.000         204.000         205.000\n\n"
        "       301.000         302.000  " +
        blank +
        "       304.000\n"
        "       306.000\n"
        "       401.000         402.000\n\n" +
        QByteArray(16, '\n') +
        "       501.000         502.000\n\n"
        "                            4  1\n" +
        Line("a remark", "COMMENT") +
        " 24  5  1  8  0 30.0000000  0  2G05G06\n"
        "       601.000         602.000\n"
        "       701.000         702.000\n\n"
        " 24  5  1  8  1  0.0000000  0  1G05\n"
        "       801.000         80";
    EXPECT_THAT(Observations(file),
                ElementsAre("0+0 G05 1C 102 101", "0+0 G05 2W 105 104", "0+0 G05 5X 108 107",
                            "0+0 R07 1C 203 201", "0+0 R07 2P 205 204", "0+0 G09 1C 302 301",
                            "0+0 G09 2C 306 304", "0+0 G19 1C 502 501", "60+0 G05 1C 0 801"));
}

TEST(NavigationDecoder, Version3PassesOverWhatCannotBeUsed)
{
    const QByteArray time = " 2024 05 01 08 00 00";
    const NavigationFile file = Navigation(
        Header(
            "     3.05           N                   M",
            Line("GPSA   1.1176E-08  1.4901E-08 -5.9605E-08 -1.1921E-07", "IONOSPHERIC CORR") +
                Line("GPSB   9.0112E+04  1.6384E+04 -1.9661E+05 -6.5536E+04", "IONOSPHERIC CORR") +
                Line("BDSA   7.0000E-08  7.0000E-08  7.0000E-08  7.0000E-08", "IONOSPHERIC CORR")) +
        "R07" + time + Numbers(19, 4) + "S20" + time + Numbers(15, 4) + "I02" + time +
        Numbers(29, 4) + "G01" + time + Numbers(29, 4).replace("1.1", "1.*") + "G02" + time +
        Numbers(19, 4) + "C21" + time + Numbers(29, 4) + "E11" + time + Numbers(28, 4).chopped(6));

    ASSERT_EQ(file.records.size(), 2u);
    EXPECT_EQ(file.records[0].satellite.Name(), "R07");
    EXPECT_EQ(file.records[0].time, Start);
    EXPECT_EQ(file.records[0].GpsTime(), Start + 18);
    EXPECT_EQ(file.records[1].satellite.Name(), "C21");
    EXPECT_EQ(file.records[1].values[28], 28);
    EXPECT_THAT(file.klobuchar, Optional(ElementsAre(1.1176e-8, 1.4901e-8, -5.9605e-8, -1.1921e-7,
                                                     90112, 16384, -196610, -65536)));
}

TEST(NavigationDecoder, Version2TakesTheSystemFromTheHeader)
{
    const QByteArray start = " 3 24  5  1  8  0  0.0";
    const NavigationFile gps = Navigation(
        Header("     2.10           N: GPS NAV DATA",
               Line("    0.1118D-07  0.1490D-07 -0.5960D-07 -0.5960D-07", "ION ALPHA") +
                   Line("    0.8806D+05  0.1638D+05 -0.1966D+06 -0.1311D+06", "ION BETA")) +
        start + Numbers(28, 3));
    ASSERT_EQ(gps.records.size(), 1u);
    EXPECT_EQ(gps.records[0].satellite.Name(), "G03");
    EXPECT_EQ(gps.records[0].time, Start);
    EXPECT_EQ(gps.records[0].values[27], 27);
    EXPECT_EQ(gps.klobuchar.value()[7], -131100);

    const auto glonass = Navigation(Header("     2.11           G") + start + Numbers(15, 3));
    EXPECT_EQ(glonass.records.at(0).satellite.Name(), "R03");
    EXPECT_THAT(Navigation(Header("     2.11           H") + start + Numbers(15, 3)).records,
                IsEmpty());
}

TEST(BroadcastRecords, WeekChannelAndHealthAreMadeFitForTheSolver)
{
    // The clock's time is 16 s before week 2313 begins, the orbit's time is its first second.
    NavigationRecord gps{.satellite = {0, 5}, .time = 1714867200 - 16};
    gps.values[21] = 2313 % 1024;
    NavigationRecord glonass{.satellite = {1, 7}, .time = Start};
    glonass.values[10] = 250;
    BroadcastRecords records;
    records.Add(gps);
    records.Add(glonass);
    glonass.values[6] = 1;
    records.Add(glonass);
    EXPECT_EQ(records.gps.at(0).week, 2313);
    EXPECT_THAT(records.glonass, ElementsAre(Field(&GlonassNavRecord_t::channel, -6)));
}

TEST(CommonEpochs, AreThinnedTogether)
{
    const struct {
        const char* name;
        std::vector<double> base, rover;
        double interval;
        std::vector<EpochPair> pairs;
    } cases[] = {
        {"rates differ", {0, 15, 30, 45, 60}, {10, 20, 30, 40, 50, 60}, 15, {{2, 2}, {4, 5}}},
        {"late start", {0, 5, 10, 15, 20, 25}, {5, 10, 15, 20, 25}, 10, {{1, 0}, {3, 2}, {5, 4}}},
        {"drifting tags", {0, 30, 60}, {-0.002, 29.997, 60.004}, 30, {{0, 0}, {1, 1}, {2, 2}}},
        {"nearest of a fast receiver", {0.9, 0.95, 1, 1.05}, {1.001}, 1, {{2, 0}}},
        {"never at once", {0, 30}, {15, 45}, 30, {}},
        {"repeated and out of order", {30, 0, 0}, {0, 30, 30}, 30, {{1, 0}, {0, 1}}},
        {"outside the period", {-30, 0, 90}, {-30, 0, 90}, 30, {{1, 1}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(PairEpochs(c.base, c.rover, {0, 60}, c.interval), c.pairs) << c.name;
}

} // namespace
