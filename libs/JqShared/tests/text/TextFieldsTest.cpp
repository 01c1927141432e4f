#include "text/TextFields.h"

#include <gmock/gmock.h>

using namespace JqShared;
using testing::ElementsAre;

TEST(TextFields, KeepEmptyFieldsButNotBlankLines)
{
    EXPECT_THAT(SplitFields(" a ,,b\t,"), ElementsAre("a", "", "b"));
    EXPECT_THAT(SplitFields(""), ElementsAre());
    EXPECT_THAT(SplitNonEmptyLines("a\r\n \t\r\n\n b"), ElementsAre("a", "b"));
    EXPECT_EQ(ParseNumberOrZero(" +001.50 "), 1.5);
    EXPECT_EQ(ParseNumberOrZero("1.5m"), 0);
}
