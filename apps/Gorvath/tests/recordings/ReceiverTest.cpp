#include "CachedRecording.h"
#include "gnss/SimulatedReceiver.h"
#include "gnss/SimulatedRinex.h"

#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "trajectory/TrajectoryInput.h"

namespace {

using namespace RawFileMaker;
using namespace testing;
using Gorvath::Measurement;
using Receiver = CachedRecording;

constexpr double Range = 21000000.5, Phase = 110355420.25; // GPS L1; 337 cycles apart

/// One signal as the messages 12, 43 and 140 pack it.
struct Value {
    std::uint32_t status;
    int satellite;
    double range = Range;
    double phase = Phase;
    float lockSeconds = 1e4;

    QByteArray Native() const
    {
        QByteArray record = With(QByteArray(40, 0), 36, status);
        record = With(With<std::uint16_t>(record, 2, satellite), 32, lockSeconds);
        return With(With(record, 4, range), 12, -phase);
    }

    QByteArray Oem() const
    {
        QByteArray record = With(QByteArray(44, 0), 40, status);
        record = With(With<std::uint16_t>(record, 0, satellite), 36, lockSeconds);
        return With(With(record, 4, range), 16, -phase);
    }

    QByteArray Compressed() const
    {
        QByteArray record = With(QByteArray(24, 0), 0, status);
        record = With(record, 7, std::uint64_t(range * 128) << 4 | 0xA);
        record = With(record, 18, std::uint32_t(std::lround(lockSeconds * 32)) | 1U << 21);
        record[17] = char(satellite);
        return With(record, 12, std::int32_t(-std::remainder(phase, 8388608) * 256));
    }
};

QByteArray Message(Framing framing, int id, const std::vector<Value>& values,
                   QByteArray (Value::*pack)() const, std::uint32_t timeMs = 1200)
{
    QByteArray payload = With<std::uint32_t>(QByteArray(4, 0), 0, values.size());
    for (const Value& value : values)
        payload += (value.*pack)();
    return Frame(framing, id, timeMs, payload);
}

TEST_F(Receiver, TheThreeObservationMessagesMeanTheSame)
{
    constexpr double Far = 24000000, G2Phase = Far / 299.792458 * (1246 - 7 * 0.4375);
    const std::vector<Value> values = {
        {Signal(0, 9, true), 5, Far, 98285193.5},
        {Signal(1, 5), 38, Far, std::floor(G2Phase)},
        {Signal(0, 0), 5},
        {Signal(0, 0) & ~(1U << 10), 6}, // phase not locked
        {Signal(0, 0) & ~(1U << 12), 7}, // code not locked
        {Signal(2, 0), 120},
        {Signal(0, 0), 0},
        {Signal(4, 31), 9},
        {Signal(4, 0), 161},
    };
    // The channel of R01 comes late.
    const QByteArray orbit =
        Frame(Oem, 723, 9000, With(With<std::uint32_t>(QByteArray(144, 0), 0, 38), 28, 2.5e7));
    const struct {
        QByteArray message;
        double phaseWithoutRange;
    } cases[] = {
        {Message(Native, 12, values, &Value::Native), Phase},
        {Message(Oem, 43, values, &Value::Oem), Phase},
        {Message(Oem, 140, values, &Value::Compressed), 0},
    };
    for (const auto& [message, phaseWithoutRange] : cases) {
        import("-gns2", GnsHeader() + message + orbit);
        ASSERT_THAT(epochs, SizeIs(1)) << failure.toStdString();
        EXPECT_EQ(Gorvath::SecondsOf(epochs[0].time), WeekStart + 1.2);
        QStringList lines;
        for (const Measurement& m : epochs[0].measurements)
            lines << QString::asprintf("%s %.2s %.2f %.2f", qPrintable(m.satellite.Name()),
                                       Gorvath::SignalOf(m.code).name.data(), m.range, m.phase);
        QStringList expected{"G05 2S 24000000.00 98285193.50", "G05 1C 21000000.50 110355420.25",
                             "G06 1C 21000000.50 0.00"};
        if (phaseWithoutRange != 0)
            expected << "G07 1C 0.00 110355420.25";
        expected << QString::asprintf("R01 2C 24000000.00 %.2f", std::floor(G2Phase))
                 << "C01 2I 21000000.50 110355420.25";
        EXPECT_EQ(lines, expected);
    }
}

TEST_F(Receiver, WhatIsNotCertainIsLeftOut)
{
    const auto signalsOf = [&](const char* suffix, const QByteArray& message) {
        import(suffix, message);
        return signalNames(WeekStart);
    };
    const std::vector<Value> unnamed{{Signal(0, 0), 5, NAN}, {Signal(4, 8), 30}};
    const QByteArray native = Message(Native, 12, unnamed, &Value::Native);
    EXPECT_EQ(signalsOf("-gns2", native), QStringList({"1.2 G05 1C", "1.2 C30 1P"}));
    EXPECT_EQ(signalsOf("-hcn2", native), QStringList("1.2 G05 1C")) << "no name there";

    const std::vector<Value> halfCycle{{Signal(0, 0) & ~(1U << 11), 5}};
    import("-gns2", Message(Oem, 43, halfCycle, &Value::Oem));
    EXPECT_EQ(+epochs.at(0).measurements.at(0).phase, 0); // "+": packed members take no reference
    import("-gns2", Message(Native, 12, halfCycle, &Value::Native));
    EXPECT_EQ(+epochs.at(0).measurements.at(0).phase, Phase) << "the bit has no meaning there";

    const QByteArray timeless = Message(Native, 12, halfCycle, &Value::Native).chopped(4);
    EXPECT_THAT(signalsOf("-gns2", WithCrc(With(timeless, 9, char(201)))), IsEmpty());
}

TEST_F(Receiver, APhaseThatWasLostMayHaveSlipped)
{
    const struct {
        std::uint32_t timeMs;
        float lockSeconds;
        bool slipped;
    } expected[] = {{1000, 0.5, true},
                    {2000, 1.5, false},
                    {3000, 0.9995F, false},
                    {4000, 0.9F, true},
                    {9000, 4, true}};
    const struct {
        Framing framing;
        int id;
        QByteArray (Value::*pack)() const;
    } messages[] = {
        {Native, 12, &Value::Native}, {Oem, 43, &Value::Oem}, {Oem, 140, &Value::Compressed}};
    for (const auto& message : messages) {
        QByteArray file;
        for (const auto& epoch : expected)
            file += Message(message.framing, message.id,
                            {{Signal(0, 0), 5, Range, Phase, epoch.lockSeconds}}, message.pack,
                            epoch.timeMs);
        import("-gns2", file);
        ASSERT_THAT(epochs, SizeIs(std::size(expected)));
        for (std::size_t i = 0; i < epochs.size(); ++i)
            EXPECT_EQ(epochs[i].measurements.at(0).mayHaveSlipped, expected[i].slipped)
                << message.id << " at " << expected[i].timeMs;
    }
}

TEST_F(Receiver, ASlipIsToldEvenWhenItsEpochIsThinnedOut)
{
    const GnssSimulator::Sky sky({.start = GnssSimulator::TimeOf(2312, 0)});
    QByteArray file = JqTest::SimulatedOrbitFrames(sky, Native, {std::int64_t(WeekStart)});
    for (std::uint32_t second = 0; second <= 6; ++second)
        file += Message(Native, 12, {{Signal(0, 0), 5, Range, Phase, second == 3 ? 0 : 9.F}},
                        &Value::Native, second * 1000);
    import("-gns2", file);
    const QJsonObject station = JqIO::Gnss::ObservationFileToJson({.id = "a",
                                                                   .station = "A",
                                                                   .cacheId = "x-gns2",
                                                                   .startGps = 1,
                                                                   .endGps = 2,
                                                                   .hasPosition = true});
    const QJsonObject request{{"pendingAssets", assetFiles},
                              {"navigation", QJsonArray{"x-gns2"}},
                              {"base", station},
                              {"rover", station},
                              {"settings", JqIO::Gnss::ProcessingSettingsToJson({.interval = 2})}};
    const Gorvath::TrajectoryTask task(request);
    const auto input = Gorvath::ReadTrajectoryInput(task, {WeekStart, WeekStart + 6}, [] {});
    std::vector<bool> slips;
    for (const auto& epoch : input.rover)
        slips.push_back(epoch.measurements.at(0).mayHaveSlipped);
    EXPECT_THAT(slips, ElementsAre(true, false, true, false));
}

TEST_F(Receiver, OrbitsAreThoseOfTheRinexFile)
{
    // The session begins an hour before the week ends.
    const GnssSimulator::Sky sky({.start = GnssSimulator::TimeOf(2312, -3600)});
    const QString rinex = folder.write("nav", JqTest::SimulatedNavigationFile(sky).c_str());
    JqIO::Gnss::FileCursor file(rinex.toStdString(), "unreadable");
    std::map<std::pair<QString, double>, Gorvath::NavigationRecord> expected;
    for (const auto& record : Gorvath::DecodeRinexNavigation(file).records)
        expected[{record.satellite.Name(), record.time}] = record;

    for (const Framing framing : {Native, Oem}) {
        const TimeStamp time{std::int64_t(WeekStart) + 1800};
        const QByteArray frames = JqTest::SimulatedOrbitFrames(sky, framing, time);
        import("-gns2", frames + frames); // receivers repeat them
        std::size_t found = 0;
        for (const auto& record : orbits) {
            const QString name = record.satellite.Name();
            const auto same = expected.find({name, record.time});
            ASSERT_NE(same, expected.end()) << name.toStdString() << ' ' << record.time;
            constexpr int Compared = 27; // then come the sending time and the fit
            for (int place = 0; place < Compared; ++place) {
                const double value = same->second.values[place];
                ASSERT_NEAR(record.values[place], value, std::abs(value) * 1e-11)
                    << name.toStdString() << ", place " << place;
            }
            ++found;
        }
        const auto isQzss = [](const auto& entry) { return entry.first.first[0] == 'J'; };
        EXPECT_EQ(found,
                  expected.size() - (framing == Oem ? std::ranges::count_if(expected, isQzss) : 0));
    }
}

} // namespace
