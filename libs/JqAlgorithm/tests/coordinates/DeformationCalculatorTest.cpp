#include "coordinates/DeformationCalculator.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using JqAlgorithm::DeformationCalculator;

TEST(DeformationCalculator, GivesOnlyTheTermsThatARowDetermines)
{
    using enum CoordinateKind;
    const auto site = MakeFourParameterSet({.CX = -3450000, .CY = -550000, .a = -1000});
    auto siteFirst = MakeFourParameterSet({.CX = 3450000, .CY = 550000, .a = 1000});
    siteFirst.meridianSide = MeridianSide::Target;
    const DeformationSettings same{Plane, 117, 0, 117}, moved{Plane, 117, 0, 117.75},
        back{Plane, 117, 0, 117, 0, SiteReversal::Point, site},
        heightBack{Plane, 117, 0, 117, 0, SiteReversal::Height, site},
        forth{Plane, 117, 0, 117, 0, SiteReversal::Point, siteFirst},
        failing{Plane, 117, 0, 117, 0, SiteReversal::Point}, degrees{Geodetic, {}, 0, 117};
    const struct {
        const char* what;
        DeformationSettings settings;
        TextRow cells;
        std::optional<double> ellipsoid, height;
        bool overLimit = false;
        const char* refusal = "";
    } cases[] = {
        {"both", same, {"", "600000", "1000"}, 12.2909, -15.6786, true},
        {"no height is never marked", same, {"", "550000", ""}, 3.0727, {}},
        {"height alone", same, {"", "", "1000"}, {}, -15.6786},
        {"a header", same, {"X", "Y", "Z"}, {}, {}},
        {"an unreadable height", same, {"", "550000", "?"}, {}, {}},
        {"target's meridian unset",
         {Plane, 117, 0, {}, 1000},
         {"", "600000", "1000"},
         12.2947,
         0,
         true},
        {"source's meridian unset", {Plane, {}, 0, 117}, {"", "550000", ""}, 3.0727, {}},
        {"no meridian at all", {Plane}, {"3450000", "550000", ""}, 3.0727, {}},
        {"another meridian, by PROJ", moved, {"3450000", "600000", "0"}, 0.9979, 0},
        {"another meridian needs north", moved, {"", "600000", "1000"}, {}, -15.6786},
        {"a zone number", same, {"3450000", "39600000", "1000"}, {}, -15.6786, false, "带号"},
        {"taken back", back, {"0", "50000", "0"}, 12.2909, -15.6786, true},
        {"by a set from the site's plane", forth, {"0", "50000", "0"}, 12.2909, -15.6786, true},
        {"taking back needs north", back, {"", "50000", "0"}, {}, {}},
        {"height taken back", heightBack, {"0", "500000", "0"}, 0, -15.6786, true},
        {"no set to take back with", failing, {"0", "1", "0"}, {}, {}, false, "请先计算或导入"},
        {"degrees, by PROJ", degrees, {"31.2345678", "118.4", "0"}, 21.8669, 0, true},
        {"degrees without a meridian", {}, {"31", "118", "0"}, {}, 0, false, "请先输入中央子午线"},
        {"degrees too far away", degrees, {"31", "124", "0"}, {}, 0, false, "经差不超过 6 度"},
    };
    for (auto c : cases) {
        SCOPED_TRACE(c.what);
        c.cells.insert(c.cells.begin(), "P");
        std::string refusal;
        const auto terms = DeformationCalculator(c.settings).Deformation(c.cells, &refusal);
        EXPECT_NEAR(terms.ellipsoid.value_or(1e9), c.ellipsoid.value_or(1e9), 1e-4);
        EXPECT_NEAR(terms.height.value_or(1e9), c.height.value_or(1e9), 1e-4);
        EXPECT_EQ(terms.IsOverLimit(), c.overLimit);
        EXPECT_THAT(refusal, testing::HasSubstr(c.refusal));
        EXPECT_EQ(refusal.empty(), !*c.refusal);
    }
}

TEST(DeformationCalculator, PlanePointsHaveAPositionOnlyOnAKnownMeridian)
{
    const TextRow row{"P", "3457826.3202", "633383.7453", "5"};
    std::string refusal;
    EXPECT_FALSE(
        DeformationCalculator({CoordinateKind::Plane, {}, 0, 117}).GeodeticPoint(row, &refusal));
    EXPECT_EQ(refusal, "请先输入中央子午线");
    const auto point = DeformationCalculator({CoordinateKind::Plane, 117}).GeodeticPoint(row);
    ASSERT_TRUE(point);
    EXPECT_NEAR(point->x, 31.2345678, 1e-8);
    EXPECT_NEAR(point->y, 118.4, 1e-8);
}
