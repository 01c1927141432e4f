#include "text/NumberText.h"

#include <gtest/gtest.h>

#include <cmath>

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
