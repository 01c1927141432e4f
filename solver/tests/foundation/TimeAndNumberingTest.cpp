#include "foundation/GNSSTime.h"
#include "foundation/SatelliteNumbering.h"

#include <gtest/gtest.h>

#include <cmath>

namespace mostrane {
namespace {

constexpr std::int64_t Stamp2017 = 1483228800;

TEST(Epoch, CarriesInBothDirections)
{
    const std::pair<Epoch, Epoch> cases[] = {
        {{5, 86399, 0.9999999995}, {6, 0, 0}},
        {{5, -1, 0.25}, {4, 86399, 0.25}},
        {{0, 0, -0.5}, {-1, 86399, 0.5}},
        {{0, 200000, 2.5}, {2, 27202, 0.5}},
    };
    for (auto [epoch, expected] : cases) {
        epoch.Normalize();
        EXPECT_EQ(epoch, expected);
    }
}

TEST(Epoch, DifferencesOfWholeSecondsAreExact)
{
    const Epoch start{9000, 86000, 0};
    for (int seconds = 0; seconds < 90000; seconds += 30)
        ASSERT_EQ(Epoch::DiffSeconds(start.PlusSeconds(seconds), start), seconds);
}

TEST(Epoch, KnowsWeeksAndDays)
{
    EXPECT_EQ(Epoch::FromWeekSecond(1042, 518400), Epoch());
    EXPECT_EQ(ModifiedJulianDate(EpochFromTimeStamp({Stamp2017 + 43200, 0})), 57754.5);
}

TEST(Epoch, StaysValidOnDamagedNumbers)
{
    for (const double bad : {std::nan(""), HUGE_VAL, -1e300, 3e9}) {
        for (const Epoch& epoch : {Epoch::FromWeekSecond(INT32_MAX, bad), Epoch().PlusSeconds(bad),
                                   EpochFromTimeStamp({INT64_MIN, bad})}) {
            EXPECT_TRUE(epoch.second >= 0 && epoch.second < SecondsPerDay);
            EXPECT_TRUE(epoch.fraction >= 0 && epoch.fraction < 1);
            EXPECT_GE(epoch.ToWeekSecond().second, 0);
        }
    }
}

TEST(GpsTime, IsAheadOfUtcByTheLeapSecondsOfTheDate)
{
    const std::pair<std::int64_t, int> cases[] = {{Stamp2017, 18},
                                                  {Stamp2017 - 1, 17},
                                                  {1112400000, 13}, // 2005-04-02
                                                  {347155200, 0}};  // 1981-01-01
    for (const auto& [utc, leapSeconds] : cases)
        EXPECT_EQ(TimeStampFromEpoch(GpsFromUtc(EpochFromTimeStamp({utc, 0}))).seconds,
                  utc + leapSeconds);
}

TEST(SatelliteNumbering, FoldsSystemAndNumberBothWays)
{
    const struct {
        SatelliteSystem system;
        int last, lastIndex;
    } cases[] = {{SystemGps, 35, 35},      {SystemGlonass, 32, 67}, {SystemBds, 64, 131},
                 {SystemGalileo, 37, 168}, {SystemQzss, 9, 177},    {SystemBds3, 46, 223}};
    for (const auto& c : cases) {
        EXPECT_EQ(SatNo(c.system, c.last), c.lastIndex);
        EXPECT_EQ(SatNo(c.system, c.last + 1), 0);
        EXPECT_EQ(SatNo(c.system, 0), 0);
        int number = 0;
        EXPECT_EQ(SatSys(c.lastIndex, &number), c.system);
        EXPECT_EQ(number, c.last);
    }
    EXPECT_EQ(SatNo(3, 1), 0);
    EXPECT_EQ(SatSys(0), SystemNone);
    EXPECT_EQ(SatSys(224), SystemNone);
    EXPECT_TRUE(IsBdsGeo(SatNo(SystemBds3, 59 - 18)));
    EXPECT_FALSE(IsBdsGeo(SatNo(SystemGps, 1)));
}

TEST(SatelliteNumbering, KeepsTheBdsGenerationsInBandsOfTheirOwn)
{
    const int cases[][3] = {{SystemBds, 150, 21}, {SystemBds, 153, 1},   {SystemBds, 164, 27},
                            {SystemBds, 167, 7},  {SystemBds, 179, 6},   {SystemBds, 156, 0},
                            {SystemGps, 23, 0},   {SystemGlonass, 1, 0}, {SystemQzss, 121, 0}};
    for (const auto& [system, code, band] : cases)
        EXPECT_EQ(SignalBand(system, code), band) << code;
}

} // namespace
} // namespace mostrane
