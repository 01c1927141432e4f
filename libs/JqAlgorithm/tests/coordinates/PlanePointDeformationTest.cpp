#include "coordinates/PlanePointDeformation.h"

#include <gtest/gtest.h>

using namespace JqDomain;
using JqAlgorithm::PlanePointDeformation;
using enum PlanePointDeformation::Reverse;

TEST(PlanePointDeformation, GivesOnlyTheTermsThatARowDetermines)
{
    using Settings = PlanePointDeformation::Settings;
    const std::string east117 = "117:00:00.00000E", unset = UnsetCentralMeridianText;
    const Settings same{east117, east117}, moved{east117, "117:45:00.00000E"};
    const auto site = MakeFourParameterSet({.CX = -3450000, .CY = -550000, .a = -1000});
    const Settings back{east117, east117, 0, Point, site};
    const struct {
        const char* what;
        Settings settings;
        TextRow cells;
        std::optional<double> ellipsoid, height;
        bool overLimit = false;
    } cases[] = {
        {"both", same, {"", "600000", "1000"}, 12.2909, -15.6786, true},
        {"no height is never marked", same, {"", "550000", ""}, 3.0727, {}},
        {"height alone", same, {"", "", "1000"}, {}, -15.6786},
        {"a header", same, {"X", "Y", "Z"}, {}, {}},
        {"an unreadable height", same, {"", "550000", "?"}, {}, {}},
        {"page's meridian unset", {east117, unset, 1000}, {"", "600000", "1000"}, 12.2947, 0, true},
        {"panel's meridian unset", {unset, east117}, {"", "550000", ""}, 3.0727, {}},
        {"another meridian, by PROJ", moved, {"3450000", "600000", "0"}, 0.9979, 0},
        {"another meridian needs north", moved, {"", "600000", "1000"}, {}, -15.6786},
        {"outside the zone", moved, {"3450000", "39600000", "1000"}, {}, -15.6786},
        {"taken back", back, {"0", "50000", "0"}, 12.2909, -15.6786, true},
        {"taking back needs north", back, {"", "50000", "0"}, {}, {}},
        {"height taken back",
         {east117, east117, 0, Height, site},
         {"0", "500000", "0"},
         0,
         -15.6786,
         true},
        {"a set that fails",
         {east117, east117, 0, Point, T47ParameterSet{}},
         {"0", "1", "0"},
         {},
         {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto terms = PlanePointDeformation(c.settings).Compute(c.cells);
        EXPECT_NEAR(terms.ellipsoid.value_or(1e9), c.ellipsoid.value_or(1e9), 1e-4);
        EXPECT_NEAR(terms.height.value_or(1e9), c.height.value_or(1e9), 1e-4);
        EXPECT_EQ(terms.IsOverLimit(), c.overLimit);
    }
}
