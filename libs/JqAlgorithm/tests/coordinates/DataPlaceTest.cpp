#include "coordinates/DataPlace.h"

#include "coordinates/GaussKrugerProjector.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

DataPlace Point(double latitude, double longitude)
{
    return PlaceOfPoints({{latitude, longitude, 0}}, CoordinateKind::Geodetic, 0, 0);
}

} // namespace

TEST(DataPlace, ANetworkThatGrowsPointByPointIsOnePlace)
{
    std::vector<DataPlace> network;
    for (const auto& [latitude, longitude] :
         {std::pair{31.8, 117.2}, {31.88, 117.28}, {31.81, 117.29}, {31.9, 117.4}}) {
        EXPECT_FALSE(LieElsewhere({Point(latitude, longitude)}, network)) << latitude;
        AddPlace(network, Point(latitude, longitude));
    }
    EXPECT_EQ(network.size(), 1);
    EXPECT_FALSE(LieElsewhere({}, network));
    EXPECT_TRUE(LieElsewhere({Point(31.5, 117.2)}, network)) << "the next town";
    EXPECT_TRUE(LieElsewhere({Point(31.8, 117.2), Point(31.5, 117.2)}, network)) << "both";
    AddPlace(network, Point(31.5, 117.2));
    EXPECT_EQ(network.size(), 2) << "and not what lies between them";
}

TEST(DataPlace, ControlPointsTellOfAsMuchGroundAroundThemAsTheySpan)
{
    const DataPlace control{.degrees = MapExtent{117, 117.5, 31, 31.5}};
    EXPECT_TRUE(LieElsewhere({Point(31.9, 117.2)}, {control}));
    EXPECT_FALSE(LieElsewhere({Point(31.9, 117.2)}, {control.Widened()}));
}

TEST(DataPlace, TheSamePlaceIsRecognisedInOtherCoordinates)
{
    const UCoordinatePoint spot{31.8, 117.2, 40};
    const auto onPlane = [](const UCoordinatePoint& place, double meridian, double height) {
        auto point = GaussKrugerForward(place, MakeGaussProjectionSettings(meridian, height));
        return PlaceOfPoints({point}, CoordinateKind::Plane, meridian, height);
    };
    const auto own = onPlane(spot, 117, 4000);
    const struct {
        const char* what;
        DataPlace other;
        bool isElsewhere;
    } cases[] = {
        {"latitudes", Point(spot.x, spot.y), false},
        {"latitudes under another kind", PlaceOfPoints({spot}, CoordinateKind::Plane, 0, 0), false},
        {"another zone", onPlane(spot, 120, 0), false},
        {"no meridian yet", PlaceOnPlane(*own.metres, 0, 0), false},
        {"a zone number",
         PlaceOnPlane(
             {own.metres->minX + 39e6, own.metres->maxX + 39e6, own.metres->minY, own.metres->maxY},
             0, 0),
         false},
        {"another meridian for the same data", onPlane({31.8, 120.2, 40}, 120, 4000), false},
        {"2 km away on another meridian", onPlane({31.82, 120.2, 40}, 120, 4000), true},
        {"a frame of small numbers", PlaceOnPlane({500, 900, 300, 800}, 117, 0), true},
    };
    for (const auto& [what, other, isElsewhere] : cases) {
        EXPECT_EQ(LieElsewhere({other}, {own}), isElsewhere) << what;
        EXPECT_EQ(LieElsewhere({own}, {other}), isElsewhere) << what;
    }
    const DataPlace unplaced = PlaceOnPlane({500, 900, 300, 800}, 117, 0);
    EXPECT_FALSE(LieElsewhere({Point(31.8, 117.2)}, {unplaced})) << "nothing to compare";
}
