#include "gnss/GpsTime.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace JqDomain::Gnss;
using testing::StrEq;
using testing::ThrowsMessage;

namespace {
constexpr double Utc2017 = 1483228800; // date -u -d 2017-01-01 +%s
}

TEST(GpsTime, LeapSecondsStepAtMidnightUtc)
{
    EXPECT_EQ(LeapSecondsAt(GpsEpochSeconds), 0);
    EXPECT_EQ(LeapSecondsAt(1112400000), 13); // 2005-04-02
    EXPECT_EQ(LeapSecondsAt(Utc2017 - 1), 17);
    EXPECT_EQ(LeapSecondsAt(Utc2017), 18);
}

TEST(GpsTime, EachTimeSystemHasItsOffset)
{
    const std::pair<const char*, double> cases[] = {
        {"GPS", 0}, {"GAL", 0}, {"QZS", 0}, {"IRN", 0}, {"BDT", 14}, {"UTC", 18}, {"GLO", 18}};
    for (const auto& [system, offset] : cases)
        EXPECT_EQ(ObservationTimeToGps(Utc2017, system), Utc2017 + offset) << system;
    EXPECT_THAT([] { ObservationTimeToGps(Utc2017, "gps"); },
                ThrowsMessage<std::runtime_error>(StrEq("不支持的观测时间系统：gps")));
}

TEST(GpsTime, WritesUtcText)
{
    const std::pair<double, const char*> cases[] = {
        {GpsEpochSeconds, "1980-01-06T00:00:00Z"},
        {GpsWeekToGpsSeconds(2048, 0), "2019-04-06T23:59:42Z"}, // the second week roll-over
        {Utc2017 + 16, "2016-12-31T23:59:59Z"},
        {Utc2017 + 17, "2017-01-01T00:00:00Z"}, // the leap second
        {Utc2017 + 18, "2017-01-01T00:00:00Z"},
        {Utc2017 + 18.25, "2017-01-01T00:00:00.25Z"},
        {NAN, ""},
        {1e300, ""},
    };
    for (const auto& [time, text] : cases)
        EXPECT_EQ(GpsSecondsToUtcText(time), text);
}

TEST(GpsTime, ReadsUtcText)
{
    const std::pair<const char*, double> cases[] = {
        {"2017-01-01T00:00:00Z", 18},        {"2016-12-31T23:59:59Z", 16},
        {"2017-01-01T00:00:00.250Z", 18.25}, {"2017-01-01T00:00:00.0999999Z", 18.1},
        {"2017-01-01 00:01:00", 78},         {"2017-01-01T08:00:00+08:00", 18},
        {"2016-12-31T20:30-0330", 18},       {"2017-01-01", 18},
    };
    for (const auto& [text, offset] : cases)
        EXPECT_DOUBLE_EQ(UtcTextToGpsSeconds(text), Utc2017 + offset) << text;

    for (const char* text : {"", "2024-13-01T00:00:00Z", "2023-02-29T00:00:00Z", "2024-03-01T",
                             "2024-03-01T24:00:01Z", "2024-03-01T08:60:00Z", "2024-03-01T08:00Zx"})
        EXPECT_THAT([text] { UtcTextToGpsSeconds(text); },
                    ThrowsMessage<std::runtime_error>(StrEq("请输入有效 UTC 时间")))
            << text;
}
