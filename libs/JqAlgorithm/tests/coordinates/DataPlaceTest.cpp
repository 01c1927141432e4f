#include "coordinates/DataPlace.h"

#include "coordinates/GaussKrugerProjector.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

DataPlace Section(double north)
{
    return PlaceOnPlane({500000, 500500, north, north + 2000}, 117, 0);
}

} // namespace

TEST(DataPlace, ARoadsNextSectionsGoOnAndASecondSiteDoesNot)
{
    const std::vector first{Section(3400000)};
    EXPECT_TRUE(GoOnFrom({Section(3404800), Section(3402400)}, first)) << "one by one";
    EXPECT_FALSE(GoOnFrom({Section(3402400), Section(3407000)}, first));
    EXPECT_FALSE(GoOnFrom({Section(3405000)}, first)) << "3 km from its end";
    EXPECT_TRUE(GoOnFrom({}, first));
}

TEST(DataPlace, TheSamePlaceIsRecognisedInOtherCoordinates)
{
    const UCoordinatePoint spot{31.8, 117.2, 40};
    const auto onPlane = [&](double meridian, double height) {
        auto point = GaussKrugerForward(spot, MakeGaussProjectionSettings(meridian, height));
        return PlaceOfPoints({point}, CoordinateKind::Plane, meridian, height);
    };
    const auto place = PlaceOfPoints({spot}, CoordinateKind::Geodetic, 0, 0);
    const auto own = onPlane(117, 4000);
    const struct {
        const char* what;
        DataPlace other;
        bool isSame;
    } cases[] = {
        {"latitudes", place, true},
        {"latitudes under another kind", PlaceOfPoints({spot}, CoordinateKind::Plane, 0, 0), true},
        {"another zone", onPlane(120, 0), true},
        {"no meridian yet", PlaceOnPlane(*own.metres, 0, 0), true},
        {"a zone number",
         PlaceOnPlane(
             {own.metres->minX + 39e6, own.metres->maxX + 39e6, own.metres->minY, own.metres->maxY},
             0, 0),
         true},
        {"the next town", PlaceOfPoints({{31.8, 117.25, 0}}, CoordinateKind::Geodetic, 0, 0),
         false},
        {"a frame of small numbers", PlaceOnPlane({500, 900, 300, 800}, 117, 0), false},
    };
    for (const auto& [what, other, isSame] : cases) {
        EXPECT_EQ(own.Touches(other), isSame) << what;
        EXPECT_EQ(other.Touches(own), isSame) << what;
    }
    const DataPlace frame = PlaceOnPlane({500, 900, 300, 800}, 117, 0);
    EXPECT_FALSE(frame.Touches(PlaceOnPlane({1200, 1500, 300, 800}, 117, 0)));
    EXPECT_TRUE(frame.Touches(PlaceOnPlane({600, 600, 400, 400}, 117, 0)));
}

TEST(DataPlace, ASpotTellsOfTheGroundAroundIt)
{
    const auto onControlPoint = [](double north) {
        return PlaceOnPlane({500200, 500200, north, north}, 117, 0);
    };
    const DataPlace site = Section(3400000);
    EXPECT_TRUE(site.Touches(onControlPoint(3403400))) << "where he tried the parameters first";
    EXPECT_TRUE(onControlPoint(3403400).Touches(site));
    EXPECT_FALSE(site.Touches(onControlPoint(3405000))) << "the neighbour's";
}

TEST(DataPlace, TilesJoinToOneBoxAndARoadDoesNot)
{
    std::vector<DataPlace> tiles, road;
    for (int i = 0; i < 100; ++i) {
        const double east = 500000 + 500 * (i % 10), north = 3400000 + 500 * (i / 10);
        AddPlace(tiles, PlaceOnPlane({east, east + 500, north, north + 500}, 0, 0));
        AddPlace(road, PlaceOnPlane({4e5 + 500 * i, 4e5 + 500 * (i + 1), 34e5 + 500 * i,
                                     34e5 + 500 * (i + 1)},
                                    0, 0));
    }
    EXPECT_EQ(tiles.size(), 1);
    EXPECT_EQ(road.size(), 100);
}
