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

TEST(Epoch, KnowsWeeksAndDates)
{
    EXPECT_EQ(Epoch::FromWeekSecond(1042, 518400), Epoch());
    const EpochCalendar date = Epoch::FromWeekSecond(2000, 3723.5).ToCalendar();
    EXPECT_EQ(std::tuple(date.year, date.month, date.day, date.hour, date.minute, date.second),
              std::tuple(2018, 5, 6, 1, 2, 3.5));
    EXPECT_EQ(Epoch{-1}.ToCalendar().year, 1999);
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

TEST(GNSSTime, AllViewsDescribeOneInstant)
{
    GNSSTime time;
    time.SetCalendar({2016, 12, 31, 12, 0, 0.25});
    EXPECT_EQ(std::tuple(time.week, time.secondOfWeek, time.dayOfYear),
              std::tuple(1929, 561600.25, 366));
    EXPECT_EQ(time.stamp.seconds, Stamp2017 - 43200);
    EXPECT_EQ(time.stamp.fraction, 0.25);

    time.SetWeekSecond(1929, 604800.5);
    EXPECT_EQ(std::tuple(time.week, time.secondOfWeek, time.year, time.dayOfYear),
              std::tuple(1930, 0.5, 2017, 1));

    EXPECT_EQ(GNSSTime::CalendarToTimeStamp({2040, 1, 1}).seconds, 2208988800);
    EXPECT_EQ(GNSSTime::CalendarToTimeStamp({2100, 1, 1}).seconds, 0);
    EXPECT_EQ(GNSSTime::CalendarToTimeStamp({2020, 13, 1}).seconds, 0);
}

TEST(GNSSTime, AppliesTheLeapSecondsOfItsDate)
{
    EXPECT_EQ(GNSSTime({Stamp2017, 0}).UtcToGps().stamp.seconds, Stamp2017 + 18);
    EXPECT_EQ(GNSSTime({Stamp2017 - 1, 0}).UtcToGps().stamp.seconds, Stamp2017 + 16);
    EXPECT_EQ(GNSSTime({1112400000, 0}).UtcToGps().stamp.seconds, 1112400013); // 2005-04-02
    EXPECT_EQ(GNSSTime({347155200, 0}).UtcToGps().year, 0);                    // 1981-01-01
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
