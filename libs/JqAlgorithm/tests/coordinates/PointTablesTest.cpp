#include "coordinates/PointTables.h"

#include <gtest/gtest.h>

using namespace JqAlgorithm;
using namespace JqDomain;

TEST(CalculationPoints, NeedNoHeightsWhereOnlyANoteHasAFourthCell)
{
    TextRows rows{{"J1", "3456789.1", "512345.6"},
                  {"J2", "3456889.1", "512445.6"},
                  {"制表", "张三", "复核", "李四"}};
    const auto select = [&] {
        return SelectCalculationPoints(rows, {.kind = CoordinateKind::Plane});
    };
    EXPECT_EQ(select().rows.size(), 2u);
    EXPECT_EQ(select().skipped, 0u);

    rows[1].push_back("20.1");
    EXPECT_EQ(select().rows, (TextRows{rows[1]}));
    EXPECT_EQ(select().skipped, 1u);
}
