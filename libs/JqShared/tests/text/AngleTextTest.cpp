#include "text/AngleText.h"
#include "text/NaturalOrder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <optional>

using namespace JqShared;

namespace {

constexpr std::nullopt_t Fails = std::nullopt;
constexpr double Sample = 39 + 30 / 60.0 + 15 / 3600.0;

struct Reading {
    const char* text;
    std::optional<double> degrees;
};

void ExpectReadings(const auto& read, std::initializer_list<Reading> readings)
{
    for (const auto& [text, expected] : readings) {
        constexpr double untouched = -777;
        double degrees = untouched;
        EXPECT_EQ(read(text, degrees), expected.has_value()) << text;
        EXPECT_NEAR(degrees, expected.value_or(untouched), 1e-12) << text;
    }
}

auto InFormat(int format)
{
    return [format](const char* text, double& value) { return ParseAngle(text, format, value); };
}

} // namespace

TEST(PackedAngle, EveryWholeSecondOfTheCircleReadsAndWritesExactly)
{
    for (int second = 0; second < 360 * 3600; ++second) {
        char text[32];
        std::snprintf(text, sizeof text, "%d.%02d%02d", second / 3600, second / 60 % 60,
                      second % 60);
        const double expected = second / 3600.0;
        double degrees = -1;
        ASSERT_TRUE(ParseAngle(text, AngleFormat::Packed, degrees));
        ASSERT_NEAR(degrees, expected, 2e-13) << text;
        ASSERT_EQ(FormatAngle(expected, AngleFormat::Packed, 'E'), text + std::string(11, '0'));
        ASSERT_EQ(DegreesToPackedDms(expected), std::stod(text)) << text;
    }
}

TEST(PackedAngle, SixtySecondsCarry)
{
    EXPECT_EQ(FormatPackedDmsText(269.2), "269°20′0.00″");
    EXPECT_EQ(FormatPackedDmsText(91.05123), "91°05′12.30″");
    EXPECT_EQ(FormatPackedDmsText(-89.5959996), "-90°00′0.00″");
    EXPECT_EQ(FormatAngle(40 - 1e-11, AngleFormat::Packed, 'E'), "40.000000000000000");
    EXPECT_EQ(DegreesToPackedDms(-(40 - 0.004 / 3600), 2), -40);
}

TEST(AngleText, Writes)
{
    EXPECT_EQ(FormatAngle(-0.5, AngleFormat::Decimal, 'E'), "-0.500000000000000");
    EXPECT_EQ(FormatDmsAngle(Sample, 'N'), "039:30:15.00000N");
    EXPECT_EQ(FormatDmsAngle(-(117 - 0.000004 / 3600), 'E'), "-117:00:00.00000E");
    EXPECT_EQ(FormatAngle(-Sample - 0.125 / 3600, AngleFormat::Packed, 'E'), "-39.301512500000000");
    EXPECT_EQ(FormatAngle(Sample + 0.00005 / 3600, AngleFormat::Symbols, 'E'), "039°30′15.00005″");
    EXPECT_EQ(FormatAngle(1, 4, 'E'), "");
    EXPECT_EQ(FormatDms(-0.000000001, 2), "00°00′00.00000″");
    EXPECT_EQ(FormatDms(-30.5, 3), "-030°30′00.00000″");
    EXPECT_EQ(FormatDms(59.9999999999, 2), "60°00′00.00000″");
    EXPECT_EQ(FormatDms(NAN, 2), "—");
}

TEST(AngleText, LenientReaderTakesLettersAnywhere)
{
    ExpectReadings(ParseAngleText, {{" +1.5e1\u3000", 15},
                                    {"39°30′15″S", -Sample},
                                    {"N 39º 30' 15\"", Sample},
                                    {"-0：30", -0.5},
                                    {"39-30-15", Sample},
                                    {"400:90", 401.5},
                                    {"39:30:15:1", Fails},
                                    {"39 30", Fails},
                                    {"nan", Fails},
                                    {"", Fails}});
}

TEST(AngleText, ReadsByFormat)
{
    ExpectReadings(InFormat(AngleFormat::Colons), {{"-039:30:15.0E", -Sample},
                                                   {"W39:30:15", -Sample},
                                                   {"39.5", 39.5},
                                                   {"39:30", Fails},
                                                   {"39::15", Fails}});
    ExpectReadings(InFormat(AngleFormat::Packed), {{"39.30", 39.5}, {"-0.30", -0.5}, {"x", Fails}});
    ExpectReadings(InFormat(AngleFormat::Symbols),
                   {{"039°30′15.00000″", Sample}, {"39°30′", Fails}});
    ExpectReadings(InFormat(4), {{"39", Fails}});
}

TEST(AngleText, StrictReadersKeepTheHemisphere)
{
    ExpectReadings(ParseDmsAngle, {{"39°30′15″s", -Sample},
                                   {"-39.5N", 39.5},
                                   {"-0:30", -0.5},
                                   {"39:60", Fails},
                                   {"39:-1", Fails},
                                   {"39::15", Fails},
                                   {"W", Fails}});
    ExpectReadings([](auto text, double& value) { return ParseLatLonText(text, true, value); },
                   {{"39 30’15 S", -Sample},
                    {"-0 30", -0.5},
                    {"39.5E", Fails},
                    {"90:00:01", Fails},
                    {"39:30:60", Fails}});
    ExpectReadings([](auto text, double& value) { return ParseLatLonText(text, false, value); },
                   {{"180w", -180}, {"117N", Fails}, {"180.1", Fails}});
    ExpectReadings(TryParseWholeNumber,
                   {{" 2e3", 2000}, {"2 ", Fails}, {"+-2", Fails}, {"1e999", Fails}});
}

TEST(AngleText, CentralMeridians)
{
    EXPECT_TRUE(IsValidCentralMeridianText("117:30:00.00000E"));
    for (const char* text : {"000:00:00.00000E", "117:60:00.00000E", "117:00:00.00000W", "117"})
        EXPECT_FALSE(IsValidCentralMeridianText(text)) << text;
    ExpectReadings(ReadCentralMeridian, {{"114", 114}, {"075:30:00.00000W", -75.5}, {"", Fails}});
}

TEST(NaturalOrder, CountsAsPeopleDo)
{
    const std::vector<std::string> names{
        "", "9", "P", "P02", "P2", "P02a", "P10", "P99999999999999999999998", "Pa", "点1"};
    for (std::size_t i = 0; i < names.size(); ++i) {
        for (std::size_t j = 0; j < names.size(); ++j)
            EXPECT_EQ(NaturalNameLess(names[i], names[j]), i < j) << names[i] << ' ' << names[j];
    }
}
