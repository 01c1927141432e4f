#include "text/NumberText.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(NumberText, RoundsAsPrintfDoesAlsoNextToATie)
{
    for (const int decimals : {1, 4, 10}) {
        const double unit = std::pow(10.0, -decimals);
        for (double units = 1; units < 1e16; units = std::floor(units * 1.07) + 1) {
            for (const double part : {0.0, 0.25, 0.497, 0.5, 0.503, 0.999}) {
                const double value = -(units + part) * unit;
                char expected[64];
                std::snprintf(expected, sizeof expected, "%.*f", decimals, value);
                ASSERT_EQ(JqShared::FormatFixedNumber(value, decimals), expected);
            }
        }
    }
}

TEST(NumberText, FixedDecimalsNeverShowMinusZero)
{
    const struct {
        double value;
        int decimals;
        const char* text;
    } cases[] = {
        {39500000.12345678, 4, "39500000.1235"},
        {-0.004, 2, "0.00"},
        {-0.006, 2, "-0.01"},
        {-0.0, 0, "0"},
        {NAN, 3, "—"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(JqShared::FormatFixedNumber(c.value, c.decimals), c.text);
}
