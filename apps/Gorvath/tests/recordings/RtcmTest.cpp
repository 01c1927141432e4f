#include "CachedRecording.h"
#include "ErrorOf.h"
#include "gnss/GpsTime.h"
#include "gnss/RtcmFileMaker.h"
#include "recordings/RtcmInspection.h"

namespace {

using namespace Gorvath;
using namespace RtcmFileMaker;
using namespace testing;

constexpr double WeekStart = JqDomain::Gnss::GpsWeekToGpsSeconds(2312, 0);

class Rtcm : public CachedRecording {
protected:
    QJsonObject inspect(const QByteArray& recording, QJsonObject request = {})
    {
        request["path"] = folder.write("飞行%Y *.bin", recording);
        return InspectRtcmRecording(request, exchange);
    }
};

TEST_F(Rtcm, TheFirstOrbitTellsTheWeek)
{
    const struct {
        const char* name;
        QByteArray sent;
        double day; // from the start of week 2312
    } cases[] = {
        {"same week", Orbit(2312, 302400), 0},
        {"only one for the first hour, which two weeks may have sent", Orbit(2311, 0), -7},
        {"a later one is certain", Orbit(2311, 0) + Orbit(2312, 7200), 0},
    };
    for (const auto& [name, sent, day] : cases) {
        const QJsonObject answer =
            inspect(Epoch(Gps, 600200, 5) + sent + Epoch(Gps, 600400, 5) + Epoch(Gps, 601400, 5));
        const double start = WeekStart + 600.2 + day * 86400;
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
    EXPECT_EQ(inspect(recording)["needsDate"], true);
    EXPECT_EQ(inspect(recording, {{"dateHintGps", WeekStart}})["startGps"], WeekStart + 600);
    EXPECT_EQ(inspect(recording + Orbit(2300, 302400), {{"dateAnchorGps", WeekStart}})["startGps"],
              WeekStart + 600);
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
    import("-rtcm2-2024-05-04", Epoch(Gps, 604799000, 5) + Orbit(2312, 604784) + Epoch(Gps, 0, 5));
    EXPECT_EQ(signalNames(WeekStart), QStringList({"604799 G05 1C", "604800 G05 1C"}));
    EXPECT_THAT(orbits, SizeIs(1));
}

TEST_F(Rtcm, BdsEpochsInGpsTimeKeepTheirPlace)
{
    for (const std::uint32_t bdsMs : {600000U, 586000U}) {
        import("-rtcm2-2024-04-28", Epoch(Gps, 600000, 5, true) + Epoch(Bds, bdsMs, 7));
        EXPECT_EQ(signalNames(WeekStart), QStringList({"600 G05 1C", "600 C07 2I"}));
    }
}

} // namespace
