#include "ErrorOf.h"
#include "TestFiles.h"
#include "cache/CacheAsset.h"
#include "cache/CacheConversion.h"
#include "gnss/GpsTime.h"
#include "gnss/RtcmFileMaker.h"
#include "recordings/RtcmInspection.h"

#include <QJsonArray>
#include <gmock/gmock.h>

namespace {

using namespace Gorvath;
using namespace RtcmFileMaker;
using namespace testing;
using JqDomain::Gnss::GpsWeekToGpsSeconds;

class Rtcm : public Test {
protected:
    QJsonObject inspect(const QByteArray& recording, QJsonObject request = {})
    {
        request["path"] = folder.write("飞行%Y *.bin", recording);
        return InspectRtcmRecording(request, exchange);
    }

    /// "604799 G05 1C" for each measurement, in seconds from the start of week 2312.
    QStringList cachedSignals(const QByteArray& recording, const QString& day)
    {
        const QString id = "x-rtcm2-" + day;
        const QJsonObject job{{"id", id},
                              {"path", folder.write("a.rtk", recording)},
                              {"requiredKind", "observations"}};
        const QJsonObject answer = ConvertToCaches({{"files", QJsonArray{job}}}, exchange);
        const AssetReader asset({{"pendingAssets", answer["assetFiles"]}}, id, [] {});
        orbitCount = asset.ReadNavigation(-1e10, 1e10).records.size();
        QStringList lines;
        asset.ReadEpochs(-1e10, 1e10, [&](const ObservationEpoch& epoch) {
            for (const Measurement& m : epoch.measurements)
                lines << QString("%1 %2 %3")
                             .arg(SecondsOf(epoch.time) - GpsWeekToGpsSeconds(2312, 0))
                             .arg(m.satellite.Name())
                             .arg(QLatin1String(SignalOf(m.code).name));
        });
        return lines;
    }

    JqTest::TempFolder folder;
    Exchange exchange{folder.path("")};
    std::size_t orbitCount = 0;
};

TEST_F(Rtcm, TheFirstOrbitTellsTheWeek)
{
    const struct {
        const char* name;
        QByteArray orbits;
        double day; // from the start of week 2312
    } cases[] = {
        {"same week", Orbit(2312, 302400), 0},
        {"only one for the first hour, which two weeks may have sent", Orbit(2311, 0), -7},
        {"a later one is certain", Orbit(2311, 0) + Orbit(2312, 7200), 0},
    };
    for (const auto& [name, orbits, day] : cases) {
        const QJsonObject answer =
            inspect(Epoch(Gps, 600200, 5) + orbits + Epoch(Gps, 600400, 5) + Epoch(Gps, 601400, 5));
        const double start = GpsWeekToGpsSeconds(2312, 600.2) + day * 86400;
        EXPECT_EQ(answer["startGps"], start) << name;
        EXPECT_EQ(answer["endGps"], start + 1.2) << name;
        EXPECT_EQ(answer["interval"], 0.2) << name;
        EXPECT_EQ(answer["hasNavigation"], true) << name;
        EXPECT_EQ(answer["decodeErrors"], 0) << name;
    }
}

TEST_F(Rtcm, WithoutOrbitsTheDateComesFromOutside)
{
    const QByteArray recording = Epoch(Gps, 600000, 5);
    const double week = GpsWeekToGpsSeconds(2312, 0);
    EXPECT_EQ(inspect(recording)["needsDate"], true);
    EXPECT_EQ(inspect(recording, {{"dateHintGps", week}})["startGps"], week + 600);
    EXPECT_EQ(inspect(recording + Orbit(2300, 302400), {{"dateAnchorGps", week}})["startGps"],
              week + 600);
}

TEST_F(Rtcm, DamagedFramesAreCountedAndLeftOut)
{
    QByteArray recording = Epoch(Gps, 1000, 5) + Orbit(2312, 302400);
    const auto bad = recording.size() + 9;
    recording += Epoch(Gps, 2000, 5) + "\r\n$GNGGA\r\n" + Epoch(Gps, 3000, 5);
    recording[bad] = char(recording[bad] ^ 8);
    recording += Epoch(Gps, 4000, 5).chopped(5);
    const QJsonObject answer = inspect(recording);
    EXPECT_EQ(answer["decodeErrors"], 2);
    EXPECT_EQ(answer["interval"], 2);
    EXPECT_EQ(ErrorOf([&] { inspect("rubbish"); }), "文件内没有 RTCM3 观测数据");
}

TEST_F(Rtcm, OneCacheHoldsObservationsAndOrbits)
{
    // The day is that of the first epoch; the recording goes on into the next week.
    const QByteArray recording = Epoch(Gps, 604799000, 5) + Orbit(2312, 604784) + Epoch(Gps, 0, 5);
    EXPECT_EQ(cachedSignals(recording, "2024-05-04"),
              QStringList({"604799 G05 1C", "604800 G05 1C"}));
    EXPECT_EQ(orbitCount, 1u);
}

TEST_F(Rtcm, BdsEpochsInGpsTimeKeepTheirPlace)
{
    const QStringList expected{"600 G05 1C", "600 C07 2I"};
    for (const std::uint32_t bdsMs : {600000U, 586000U})
        EXPECT_EQ(cachedSignals(Epoch(Gps, 600000, 5, true) + Epoch(Bds, bdsMs, 7), "2024-04-28"),
                  expected);
}

} // namespace
