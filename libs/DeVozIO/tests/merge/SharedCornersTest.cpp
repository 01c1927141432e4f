#include "merge/SharedCorners.h"

#include <gmock/gmock.h>

using namespace DeVozIO;
using testing::ElementsAre;

TEST(SharedCorners, NeighboursAgreeWithoutStacksAndHairlineCuts)
{
    const auto rings = WithSharedCorners({
        // A stack at (10, 0), and a cut that leads in from (0, 5) and back.
        {{0, 0},
         {10, 0},
         {10.002, 0.001},
         {10, 0.004},
         {10, 10},
         {0, 10},
         {0, 5.01},
         {4, 5},
         {0, 4.99}},
        {{10.003, 0}, {20, 0}, {20, 5}, {9.999, 5}},
        {{10, 5.003}, {20, 5.002}, {20, 10}, {10, 10.001}},
    });
    EXPECT_THAT(rings[0], ElementsAre(EastNorth{0, 0}, EastNorth{10, 0}, EastNorth{9.999, 5},
                                      EastNorth{10, 10}, EastNorth{0, 10}, EastNorth{0, 5.01}));
    EXPECT_THAT(rings[1], ElementsAre(EastNorth{10, 0}, EastNorth{20, 0}, EastNorth{20, 5},
                                      EastNorth{9.999, 5}));
    EXPECT_THAT(rings[2], ElementsAre(EastNorth{9.999, 5}, EastNorth{20, 5}, EastNorth{20, 10},
                                      EastNorth{10, 10}));
}
