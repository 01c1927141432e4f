#include "coordinates/ProjectionSegmentation.h"

#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/ProjectionDeformation.h"
#include "coordinates/T47Transformer.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

std::vector<SegmentationPoint> Line(const std::vector<double>& heights)
{
    std::vector<SegmentationPoint> points;
    for (const double height : heights)
        points.push_back(
            {"P" + std::to_string(points.size() + 1), 30, 117.301 + 0.02 * points.size(), height});
    return points;
}

TEST(ProjectionDeformation, AgreesWithPlaneLengthAgainstGroundLength)
{
    const struct {
        double latitude, longitude, height, projectionHeight;
    } cases[] = {
        {30, 117.5, 500, 0}, {40, 116.2, 1200, 1000}, {23, 117.02, 20, 300}, {45, 118, 50, 0}};
    for (const auto& c : cases) {
        const GaussKrugerProjector plane(MakeGaussProjectionSettings(117, c.projectionHeight));
        const auto length = [](UCoordinatePoint a, UCoordinatePoint b) {
            return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
        };
        const UCoordinatePoint from{c.latitude - 0.001, c.longitude - 0.001, c.height};
        const UCoordinatePoint to{c.latitude + 0.001, c.longitude + 0.001, c.height};
        const double ground = length(GeodeticToCartesian(from), GeodeticToCartesian(to));
        const double grid = length(plane.Forward(from), plane.Forward(to));
        const auto middle = plane.Forward({c.latitude, c.longitude, c.height});
        EXPECT_NEAR(DeformationOnPlane(middle, c.projectionHeight).total, (grid / ground - 1) * 1e5,
                    0.05)
            << c.latitude;
    }
}

TEST(ProjectionSegmentation, Cuts)
{
    const struct {
        const char* what;
        std::vector<double> heights;
        int consecutive, requested;
        const char* ranges;
    } cases[] = {
        {"one point", {5}, 1, 3, ""},
        {"two points", {0, 900}, 1, 0, "P1~P2 "},
        {"the threshold itself is within", {0, 100, 200, 300, 400, 500}, 1, 0, "P1~P4 P4~P6 "},
        {"run too short", {0, 100, 200, 300, 400, 500}, 3, 0, "P1~P6 "},
        {"run just long enough", {0, 100, 200, 300, 400, 500}, 2, 0, "P1~P4 P4~P6 "},
        {"short tail joins", {0, 100, 200, 300, 400}, 0, 0, "P1~P5 "},
        {"first jump keeps it open", {0, 400, 400, 800, 1200, 1600}, 1, 0, "P1~P6 "},
        {"short first segments join",
         {0, 200, 400, 600, 800, 1000, 1200, 1400, 1600},
         3,
         0,
         "P1~P4 P4~P5 P5~P6 P6~P9 "},
        {"split at the steepest step", {0, 1, 2, 50, 51, 52}, 1, 2, "P1~P3 P3~P6 "},
        {"ties split early, as often as fits", {0, 0, 0, 0, 0, 0, 0}, 1, 9, "P1~P2 P2~P4 P4~P7 "},
        {"merge the flattest pair", {0, 100, 290, 500, 580, 700, 650, 600}, 1, 2, "P1~P3 P3~P8 "},
        {"merge all", {0, 100, 200, 300, 400, 500}, 1, 1, "P1~P6 "},
    };
    for (const auto& c : cases) {
        std::string ranges;
        for (const auto& plane :
             SegmentProjectionPlanes(Line(c.heights), 300, c.consecutive, c.requested, 2))
            ranges += plane.rangeLabel + ' ';
        EXPECT_EQ(ranges, c.ranges) << c.what;
    }
}

TEST(ProjectionSegmentation, DescribesEachPlaneAndItsTie)
{
    const auto planes = SegmentProjectionPlanes(Line({0, 100, 180, 300, 400, 500}), 300, 1, 0, 2);
    ASSERT_EQ(planes.size(), 2u);
    EXPECT_THAT(planes[0],
                testing::FieldsAre("P1~P4", "117:20:00.00000E", 150, 4, 0, 3, "", "", ""));
    EXPECT_THAT(planes[1],
                testing::FieldsAre("P4~P6", "117:23:00.00000E", 400, 2, 3, 5, "P4", "P3", "1"));
}

TEST(ProjectionSegmentation, StopsWhenCanceledOrAPointIsOutOfItsZone)
{
    auto points = Line({0, 0, 0});
    EXPECT_THROW(SegmentProjectionPlanes(points, 300, 1, 0, 2, [] { return true; }),
                 JqShared::Canceled);
    points[2].longitude = 130;
    EXPECT_THAT([&] { SegmentProjectionPlanes(points, 300, 1, 0, 2); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("经差不超过 6 度")));
}

TEST(OnePointOneDirection, KeepsTheScaleAndTurnsOntoTheTargetDirection)
{
    const BaseAndDirection source{{1000, 2000, 10}, {1100, 2000, 10}};
    const auto tie = SolveOnePointOneDirection(source, {{5000, 7000, 12}, {5000, 7300, 0}});
    ASSERT_TRUE(tie);
    EXPECT_NEAR(RotationDegrees(*tie), 90, 1e-12);
    UCoordinatePoint moved;
    ASSERT_TRUE(ApplyT47Transform(MakeOnePointOneDirectionParameterSet("", 0, 0, *tie),
                                  CoordinateKind::Plane, CoordinateKind::Plane, source.direction,
                                  false, moved));
    EXPECT_LT(std::hypot(moved.x - 5000, moved.y - 7100, moved.z - 12), 1e-9);

    const BaseAndDirection plumb{{1, 2, 3}, {1, 2, 50}};
    EXPECT_FALSE(SolveOnePointOneDirection(source, plumb));
    EXPECT_FALSE(SolveOnePointOneDirection(plumb, source));
}

} // namespace
