#include "road/RoadAlignment.h"

#include "road/StationText.h"
#include "road/TerrainThinning.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;
using testing::ElementsAre;

namespace {

double Curvature(double radius)
{
    return IsInfiniteRadius(radius) ? 0 : 1 / radius;
}

/// Walks the element in small steps, knowing only that its curvature changes evenly.
AlignmentPoint Integrate(const PlanElement& e, double distance)
{
    const double k1 = Curvature(e.startRadius), k2 = Curvature(e.endRadius);
    const auto azimuth = [&](double s) {
        return e.startAzimuth + e.turn * (k1 * s + (k2 - k1) * s * s / (2 * e.length));
    };
    AlignmentPoint point{e.startX, e.startY, azimuth(distance)};
    const int steps = 5000;
    for (int i = 0; i < steps; ++i) {
        point.x += distance / steps * std::cos(azimuth((i + 0.5) * distance / steps));
        point.y += distance / steps * std::sin(azimuth((i + 0.5) * distance / steps));
    }
    return point;
}

PlanElement Span(double from, double to, const char* type = "1")
{
    return {.length = to - from, .typeCode = type, .startStation = from, .endStation = to};
}

std::string Listed(const std::vector<PlanElement>& elements, const ChainEquations& equations,
                   double interval)
{
    std::string texts;
    for (const RoadStation& station : BuildStationList(elements, equations, interval)) {
        EXPECT_NEAR(ToContinuousStation(station.stationText, equations), station.station, 1e-6)
            << station.stationText;
        texts += (texts.empty() ? "" : " ") +
                 station.stationText.substr(0, station.stationText.rfind(".000"));
    }
    return texts;
}

} // namespace

TEST(RoadAlignment, EveryKindOfElementAgreesWithAnIntegration)
{
    const struct {
        const char* type;
        double length, from, to;
    } shapes[] = {{"1", 500, 9999, 9999}, {"21", 120, 9999, 250},   {"3", 300, 250, 250},
                  {"23", 60, 250, 600},   {"23", 70, 600, 300},     {"23", 50, 300, 300},
                  {"22", 100, 300, 9999}, {"21", 200, 9999, 12000}, {"22", 200, 12000, 9999},
                  {"23", 60, 80, 50},     {"23", 40, 50, 60},       {"23", 60, 100, 100.5},
                  {"21", 60, 9999, 20}};
    for (const int turn : {1, -1}) {
        for (const double startAzimuth : {0.05, 3.0, 6.2}) {
            AlignmentPoint at{3400000, 500000, startAzimuth};
            for (const auto& [type, length, from, to] : shapes) {
                const double change = std::abs(Curvature(to) - Curvature(from));
                PlanElement e{turn, length, change ? std::sqrt(length / change) : 0, from, to, type,
                              at.x, at.y};
                e.startStation = 1000;
                e.endStation = 1000 + length;
                e.startAzimuth = at.azimuth;
                at = Integrate(e, length);
                std::tie(e.endX, e.endY, e.endAzimuth) = std::tie(at.x, at.y, at.azimuth);
                for (const double distance : {0.0, 0.37 * length, length}) {
                    SCOPED_TRACE(testing::Message() << type << " from " << from << " turn " << turn
                                                    << " at " << distance);
                    const auto point = EvaluatePlanElement(e, 1000 + distance),
                               expected = Integrate(e, distance);
                    EXPECT_LT(std::hypot(point.x - expected.x, point.y - expected.y), 1e-4);
                    EXPECT_NEAR(std::remainder(point.azimuth - expected.azimuth, 2 * M_PI), 0,
                                1e-9);
                    EXPECT_TRUE(point.azimuth >= 0 && point.azimuth <= 2 * M_PI);
                }
            }
        }
    }
}

TEST(RoadAlignment, OnlyAMillimetreBeyondTheEndsStillCounts)
{
    const std::vector road{Span(100, 200), Span(200, 300)};
    EXPECT_EQ(LocatePlanElement(road, 99.999)->x, 0);
    EXPECT_EQ(LocatePlanElement(road, 200)->x, 100);
    EXPECT_FALSE(LocatePlanElement(road, 99.998));
    EXPECT_FALSE(LocatePlanElement(road, 300.002));
}

TEST(RoadAlignment, ABendWithoutACurveIsAGapBetweenLineElements)
{
    const auto gapWhenTheSecondStraightRuns = [](double azimuth) {
        return FindAlignmentGap({{},
                                 {.straightLength = 100, .curveEndStation = 100, .curveEndX = 100},
                                 {.straightLength = 100,
                                  .incomingAzimuth = azimuth,
                                  .curveEndStation = 200,
                                  .curveEndX = 100 + 100 * std::cos(azimuth),
                                  .curveEndY = 100 * std::sin(azimuth)}});
    };
    EXPECT_FALSE(gapWhenTheSecondStraightRuns(0));
    const auto gap = gapWhenTheSecondStraightRuns(M_PI / 3);
    ASSERT_TRUE(gap);
    EXPECT_EQ(gap->station, 200);
    EXPECT_NEAR(gap->distance, 100, 1e-9);
}

TEST(StationText, ConvertsBothWaysAcrossEquations)
{
    const struct {
        ChainEquations equations;
        double station;
        const char* text;
    } cases[] = {
        {{}, 12.5, "12.500"},
        {{{1100, 1080}}, 1095, "A1095.000"},
        {{{1100, 1080}}, 1110, "B1090.000"},
        {{{1100, 1000}, {1080, 900}}, 1185, "C905.000"},
        {{{1000, 1500}, {1600, 1580}}, 1105, "C1585.000"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(FormatStationText(c.station, c.equations), c.text);
        EXPECT_EQ(ToContinuousStation(c.text, c.equations), c.station);
    }
    EXPECT_EQ(ToContinuousStation("b1080", {{1100, 1080}}), 1100);
    EXPECT_EQ(ToContinuousStation("1050", {{1100, 1000}}), 1150);
    EXPECT_EQ(ToContinuousStation("1000", {{1100, 1000}}), 1000);
    EXPECT_EQ(ToContinuousStation("1150", {{1000, 1100}}), 1050);
    EXPECT_EQ(ParseStationText("Ainf"), 0);
}

TEST(StationList, HoldsEachStationOnce)
{
    EXPECT_EQ(Listed({Span(60, 95), Span(95, 130, "3"), Span(130, 140, "3")}, {}, 20),
              "60 80 95 100 112.500 120 130 139.999");
    EXPECT_EQ(Listed({Span(0.3, 0.6), Span(0.6, 0.8)}, {}, 0.1),
              "0.300 0.400 0.500 0.600 0.700 0.799");
    EXPECT_EQ(Listed({Span(1040, 1100), Span(1100, 1260)}, {{1100, 1080}, {1200, 1190}}, 50),
              "A1040 A1050 A1100 B1100 B1150 B1200 C1200 C1229.999");
    EXPECT_EQ(Listed({Span(0, 1e12)}, {}, 0.1), "");
    EXPECT_EQ(Listed({Span(0, 100)}, {}, 0), "");
}

TEST(RoadProfile, FollowsGradesAndVerticalCurves)
{
    const auto crest = BuildProfile({{0, 100}, {100, 101, 1000}, {100.0001, 50}, {200, 100}}, true);
    for (const auto& [station, height] : {std::pair{50.0, 100.5},
                                          {95, 100.9375},
                                          {100, 100.95},
                                          {105, 100.9375},
                                          {250, 99.5},
                                          {-0.0005, 99.999995}}) // a start with rounded decimals
        EXPECT_NEAR(ProfileHeightAt(crest, station).value(), height, 1e-9) << station;
    EXPECT_FALSE(ProfileHeightAt(crest, 300) || ProfileHeightAt(crest, -1));
    const auto sag = BuildProfile({{0, 100}, {100, 99, 1000}, {200, 100}}, true);
    EXPECT_NEAR(ProfileHeightAt(sag, 100).value(), 99.05, 1e-9);
    EXPECT_NEAR(ProfileHeightAt(BuildProfile({{0, 10}, {100, 12}}, true), 50).value(), 11, 1e-9);
}

TEST(RoadProfile, NamesACurveWhoseHeightsJump)
{
    const struct {
        double firstRadius, secondRadius; // 300 m and 500 m from the start, both turning by 4 %
        std::optional<double> crowded;
    } cases[] = {{5000, 5000, {}},  // they touch
                 {5000, 5200, {}},  // 4 m too long, which is 2 mm
                 {5000, 6000, 500}, // 20 m: 33 mm
                 {10500, 0, 300}};  // beyond the next intersection
    for (const auto& [first, second, crowded] : cases) {
        const auto profile =
            BuildProfile({{0, 100}, {300, 109, first}, {500, 107, second}, {800, 116}}, true);
        EXPECT_EQ(FindCrowdedCurve(profile), crowded) << first << ' ' << second;
    }
    // The road begins and ends inside the curve.
    EXPECT_EQ(FindCrowdedCurve(BuildProfile({{0, 100}, {50, 101, 8000}, {90, 101}}, true)),
              std::nullopt);
}

TEST(TerrainThinning, KeepsBreaksWholeStationsAndThinWalls)
{
    const auto positions = [](const std::vector<TerrainPoint>& points) {
        std::vector<double> list;
        for (const auto& point : points)
            list.push_back(point.position);
        return list;
    };
    std::vector<TerrainPoint> line{{1000, 5}, {1010, 5.05}, {1020, 5}, {1040.001, 5},
                                   {1110, 5}, {1120, 5},    {1133, 5}, {1137, 9}};
    ThinGroundLine(line, 0.1, 20, {{1100, 1090}});
    EXPECT_THAT(positions(line), ElementsAre(1000, 1020, 1110, 1133, 1137));

    std::vector<TerrainPoint> lastMeasuredInside{{1, 5}, {11, 5}, {41, 5}, {21, 5}};
    ThinGroundLine(lastMeasuredInside, 0.1, 20, {});
    EXPECT_THAT(positions(lastMeasuredInside), ElementsAre(1, 41));

    std::vector<TerrainPoint> wall{{0, 0}, {0.01, 2}, {0, 0}};
    ThinSide(wall, 0.1);
    EXPECT_EQ(wall.size(), 3u);
}
