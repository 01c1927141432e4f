#include "CoordinateChecks.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/T47PointChain.h"
#include "coordinates/TargetPlaneTransform.h"

#include <numbers>

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace JqTest;
using enum CoordinateKind;

namespace {

constexpr T47SevenParameters Seven{10, -20, 30, 1e-6, 2e-6, -3e-6, 1e-6};
constexpr UCoordinatePoint Site{31.2345678, 118.4, 50};

T47ParameterSet At117(T47ParameterSet set, double projectionHeight = 500)
{
    set.centralMeridianText = "117:00:00.00000E";
    set.projectionHeight = projectionHeight;
    return set;
}

PlaneFitParameters Fit(int type, double a, double b = 0, double c = 0, double d = 0, double e = 0,
                       double f = 0)
{
    return {123.4, -56.7, 0.001, 1.00002, type, a, b, c, d, e, f};
}

std::vector<T47ParameterSet> EveryModel()
{
    auto onOtherEllipsoid = MakeSevenParameterSet({100, -200, 300, 1e-4, 2e-4, -3e-4, 5e-5});
    onOtherEllipsoid.coordinateSystem = {.targetEllipsoid = EllipsoidPresets()[3],
                                         .includeZone = true};
    auto legacy = MakeSevenParameterSet({10, -20, 30, 0, 0, 1e-6, 0});
    legacy.sevenParameterSpace = SevenParameterSpace::LegacyProjected;
    return {At117(MakeFourParameterSet(Fit(0, 2))),
            At117(MakeFourParameterSet(Fit(1, 2e-5, -1e-5, -60))),
            At117(MakeFourParameterSet(Fit(2, 1e-11, 2e-11, -1e-11, 2e-5, -1e-5, -160))),
            At117(MakeFourParameterSet(Fit(3, 2, 0.02, -0.01, 3450000, 630000))),
            At117(MakeCgcs2000Set()),
            At117(MakeSevenParameterSet(Seven)),
            At117(onOtherEllipsoid),
            At117(legacy)};
}

UCoordinatePoint Applied(const T47ParameterSet& set, CoordinateKind from, CoordinateKind to,
                         const UCoordinatePoint& point, bool inverse = false)
{
    UCoordinatePoint result;
    EXPECT_TRUE(ApplyT47Transform(set, from, to, point, inverse, result));
    return result;
}

UCoordinatePoint PointOf(const T47TransformResult& result)
{
    EXPECT_TRUE(result.success) << result.message;
    return {result.x, result.y, result.z};
}

} // namespace

TEST(T47Transform, GivesWorkedExamples)
{
    const auto planeToPlane = [](const PlaneFitParameters& fit, const UCoordinatePoint& point) {
        return Applied(MakeFourParameterSet(fit), Plane, Plane, point);
    };
    EXPECT_TRUE(Near(planeToPlane({7000, 6000, std::numbers::pi / 2, 1, 0, 2}, {1100, 2000, 10}),
                     {5000, 7100, 12}, 1e-9));
    EXPECT_TRUE(Near(Applied(At117(MakeFourParameterSet(Fit(0, 2)), 0), Geodetic, Plane, Site),
                     {3457383.7515, 636797.2912, 52}, 2e-4));
    EXPECT_TRUE(Near(Applied(MakeSevenParameterSet(Seven), Geodetic, Geocentric, {30, 114, 50}),
                     {-2248575.9002, 5050334.7743, 3170422.3582}, 1e-4));

    // Heights are taken at the source position (10, 20).
    EXPECT_NEAR(planeToPlane(Fit(1, 1, 2, 3), {10, 20, 5}).z, 5 + 10 + 40 + 3, 1e-12);
    EXPECT_NEAR(planeToPlane(Fit(2, 1, 2, 3, 4, 5, 6), {10, 20, 5}).z,
                5 + 100 + 800 + 600 + 40 + 100 + 6, 1e-12);
    EXPECT_NEAR(planeToPlane(Fit(3, 1, 2, 3, 4, 5), {10, 20, 5}).z, 6.057, 1e-12);
}

TEST(T47Transform, EveryModelGoesThereAndBackBetweenAllKinds)
{
    for (const auto& set : EveryModel()) {
        for (const auto from : {Geodetic, Plane, Geocentric}) {
            for (const auto to : {Geodetic, Plane, Geocentric}) {
                SCOPED_TRACE(testing::Message() << set.modelIdentifier << ' ' << set.forward.Type
                                                << ": " << int(from) << " to " << int(to));
                const auto start = from == Geodetic ? Site
                                   : from == Plane
                                       ? GaussKrugerForward(Site, T47ProjectionSettings(set))
                                       : GeodeticToCartesian(Site);
                const auto metres = [](const UCoordinatePoint& point, CoordinateKind kind) {
                    return kind == Geodetic ? InMetres(point) : point;
                };
                const auto there = Applied(set, from, to, start);
                const auto back = Applied(set, to, from, there, true);
                EXPECT_TRUE(Near(metres(back, from), metres(start, from), 1e-4));

                Columns columns(std::vector(19, start));
                columns.y[3] = NAN;
                EXPECT_EQ(T47Transformer(set, from, to, false).TransformColumns(columns), 1u);
                EXPECT_TRUE(Near(metres(columns[4], to), metres(there, to), 1e-6));
                EXPECT_EQ(T47Transformer(set, to, from, true).TransformColumns(columns), 1u);
                EXPECT_TRUE(Near(metres(columns[18], from), metres(start, from), 1e-4));
            }
        }
    }
}

TEST(T47Transform, SaysWhyItFails)
{
    const auto messageOf = [](const T47ParameterSet& set, CoordinateKind from,
                              UCoordinatePoint point) {
        return LegacyT47ParameterAlgorithm::Transform({set, from, Plane, point}).message;
    };
    auto set = MakeFourParameterSet({.Km = 10});
    set.centralMeridianText = "unread";
    EXPECT_EQ(messageOf(set, Plane, {}), "forward,model=t47-four-parameter");
    EXPECT_EQ(messageOf(set, Plane, {NAN}), "invalid input point");
    EXPECT_EQ(messageOf(set, Plane, {1e308}), "invalid output point");
    EXPECT_EQ(ErrorOf([&] { messageOf(set, Geodetic, Site); }), "T47 中央子午线格式无效");
    set.centralMeridianText = "117:00:00.00000W";
    EXPECT_THROW(messageOf(set, Geodetic, Site), std::runtime_error);
    set.model = ConversionModel::Combined;
    EXPECT_EQ(messageOf(set, Plane, {}), "invalid parameters");
    EXPECT_EQ(messageOf(MakeSevenParameterSet({.Km = -1}), Geodetic, Site), "invalid parameters");
    Columns columns({Site, Site});
    EXPECT_EQ(T47Transformer({}, Plane, Plane, false).TransformColumns(columns), 2u);
}

TEST(T47PointChain, ChangeOfMeridianWithSevenParametersAgreesWithProj)
{
    const Reference reference(
        "+step +inv +proj=tmerc +lon_0=120 +x_0=500000" + Reference::Cgcs2000 + "+step +proj=cart" +
        Reference::Cgcs2000 +
        "+step +proj=helmert +convention=coordinate_frame +x=10 +y=-20 +z=30"
        " +rx=0.206264806247 +ry=0.412529612494 +rz=-0.618794418741 +s=1 "
        "+step +inv +proj=cart" +
        Reference::Cgcs2000 +
        "+step +proj=tmerc +lon_0=117 +x_0=500000 +a=6378637 +rf=298.257222101");
    const T47PointChain chain(At117(MakeSevenParameterSet(Seven)), {120});
    EXPECT_TRUE(chain.ChangesPlane());
    EXPECT_TRUE(Near(PointOf(chain.TransformPointForward(350000, 3458000, 50)),
                     reference({350000, 3458000, 50}), 1e-4));
}

TEST(T47PointChain, ReturnsToTheStartDespiteAProjectionHeight)
{
    for (const auto& set : EveryModel()) {
        const T47PointChain chain(set, {120});
        const UCoordinatePoint start{350000, 3458000, 50};
        const auto there = PointOf(chain.TransformPointForward(start.x, start.y, start.z));
        EXPECT_TRUE(
            Near(PointOf(chain.TransformPointInverse(there.x, there.y, there.z)), start, 1e-4));

        Columns columns(std::vector(2500, start));
        columns.x[1500] = 9e6;
        EXPECT_EQ(chain.TransformColumnsForward(columns.x, columns.y, columns.z), 1u);
        EXPECT_TRUE(Near(columns[2499], there, 1e-6));
        EXPECT_EQ(chain.TransformColumnsInverse(columns.x, columns.y, columns.z), 1u);
        EXPECT_TRUE(Near(columns[2499], start, 1e-4));
        EXPECT_EQ(chain.TransformPointForward(9e6, start.y, 0).message, "原坐标反算经纬度失败");
        EXPECT_EQ(chain.TransformPointForward(39e6 + start.x, start.y, 0).message,
                  OtherZoneMessage);
        EXPECT_EQ(chain.TransformPointInverse(9e6, start.y, 0).message, "目标坐标逆变换失败");
    }
}

TEST(T47PointChain, ASetThatWasMadeTheOtherWayRoundMovesDataOfAnotherMeridianAlike)
{
    auto set = At117(MakeFourParameterSet(Fit(0, 2)), 0);
    set.meridianSide = MeridianSide::Source;
    auto turned = set;
    std::swap(turned.forward, turned.inverse);
    turned.meridianSide = MeridianSide::Target;
    const T47PointChain chain(set, {120}), other(turned, {120});
    const auto there = PointOf(chain.TransformPointForward(350000, 3458000, 50));
    EXPECT_TRUE(Near(PointOf(other.TransformPointForward(350000, 3458000, 50)), there, 1e-4));
    EXPECT_TRUE(Near(PointOf(other.TransformPointInverse(there.x, there.y, there.z)),
                     {350000, 3458000, 50}, 1e-4));
}

TEST(T47PointChain, EqualOrMissingMeridianSkipsTheProjection)
{
    auto set = MakeFourParameterSet({.CX = 1, .CY = 2});
    for (const std::string text : {"114", "114:00:00.00000E", "", UnsetCentralMeridianText}) {
        set.centralMeridianText = text;
        const T47PointChain chain(set, {114});
        EXPECT_EQ(PointOf(chain.TransformPointForward(9e6, 20, 5)),
                  (UCoordinatePoint{9e6 + 2, 21, 5}));
    }
    set.centralMeridianText = "东经";
    EXPECT_EQ(ErrorOf([&] { T47PointChain(set, {114}); }), "T47 中央子午线格式无效");

    const auto seven = MakeSevenParameterSet(Seven);
    EXPECT_EQ(PointOf(T47PointChain(seven, {117}).TransformPointForward(6e5, 3e6, 0)),
              PointOf(T47PointChain(At117(seven, 0), {117}).TransformPointForward(6e5, 3e6, 0)));
}

TEST(T47PointChain, DataOnEitherPlaneOfTheSetsMeridianLandWithTheirLatitudeAndLongitude)
{
    const EllipsoidParameters beijing1954 = EllipsoidPresets()[3];
    const auto four = MakeFourParameterSet(Fit(0, 2));
    const auto seven = MakeSevenParameterSet(Seven);
    const struct {
        const char* name;
        T47ParameterSet set;
        T47CoordinateSystemSettings system;
        bool leavesOpen;
    } cases[] = {
        {"ordinary plane", At117(four, 0), {}, false},
        {"datum shift to another ellipsoid",
         At117(seven, 0),
         {.targetEllipsoid = beijing1954},
         false},
        {"projection height", At117(four, 500), {}, true},
        {"projection height alone", At117(MakeCgcs2000Set(), 500), {}, true},
        {"projection height and datum shift", At117(seven, 500), {}, true},
        {"plane on another ellipsoid", At117(four, 0), {beijing1954, beijing1954}, true},
        {"false easting", At117(four, 0), {.falseEasting = 300000}, true},
        {"zone number", At117(four, 0), {.includeZone = true}, true},
    };
    for (auto [name, set, system, leavesOpen] : cases) {
        SCOPED_TRACE(name);
        set.coordinateSystem = system;
        auto ownPlane = T47ProjectionSettings(set);
        if (set.model == ConversionModel::SevenParameter)
            ownPlane.ellipsoid = system.sourceEllipsoid;
        const auto truth = Applied(set, Geodetic, Plane, Site);
        const auto errorOn = [&](const GaussProjectionSettings& plane,
                                 std::optional<SourcePlane> answer) {
            const auto source = GaussKrugerForward(Site, plane);
            const auto moved = PointOf(T47PointChain(set, {117, answer})
                                           .TransformPointForward(source.y, source.x, source.z));
            return std::hypot(moved.y - truth.x, moved.x - truth.y, moved.z - truth.z);
        };
        EXPECT_LT(errorOn(MakeGaussProjectionSettings(117, 0), SourcePlane::Ordinary), 1e-4);
        EXPECT_LT(errorOn(ownPlane, SourcePlane::OfSet), 1e-4);

        EXPECT_EQ(LeavesSourcePlaneOpen(set, 117), leavesOpen);
        EXPECT_FALSE(LeavesSourcePlaneOpen(set, 120));
        EXPECT_EQ(ErrorOf([&] { T47PointChain(set, {117}); }),
                  leavesOpen ? "请选择原始坐标所在平面" : "");
    }
}

TEST(T47PointChain, AsksForTheMeridianOnlyWhereSomethingIsProjected)
{
    EXPECT_EQ(MissingSourceDetail(MakeFourParameterSet(Fit(0, 2)), {}), "");
    for (const auto& set : {At117(MakeFourParameterSet(Fit(0, 2))), MakeSevenParameterSet(Seven)})
        EXPECT_EQ(MissingSourceDetail(set, {}), "请填写原始坐标中央子午线");
}

TEST(TargetPlaneTransform, AppliesTheGroupsThatAFilesModelUsed)
{
    auto settings = MakeGaussProjectionSettings(117, 500);
    settings.forward = Fit(1, 2e-5, -1e-5, -60);
    settings.sevenForward = Seven;
    const auto start = GeodeticToCartesian(Site);
    const auto fit = At117(MakeFourParameterSet(settings.forward));
    const auto shifted = Applied(At117(MakeSevenParameterSet(Seven)), Geocentric, Plane, start);
    const std::pair<int, UCoordinatePoint> cases[] = {{0, Applied(fit, Plane, Plane, shifted)},
                                                      {4, Applied(fit, Geocentric, Plane, start)},
                                                      {7, shifted},
                                                      {2000, GaussKrugerForward(Site, settings)}};
    for (const auto& [model, expected] : cases) {
        settings.modelCode = model;
        const auto combined = NormalizeConversionModel(settings);
        EXPECT_TRUE(Near(TransformToTargetPlane(start, combined), expected, 1e-6)) << model;
        EXPECT_TRUE(Near(TransformToTargetPlane(expected, combined, true), start, 1e-6)) << model;
    }

    settings.modelCode = 0;
    EXPECT_TRUE(Near(GeocentricToSourcePlane(start, settings), shifted, 1e-6));
    settings.forward.a = 1e308;
    EXPECT_EQ(ErrorOf([&] { TransformToTargetPlane(start, settings); }),
              "坐标转换结果超出有限数值范围");
    settings.hasHeightAnomaly = true;
    settings.heightAnomaly = 12;
    EXPECT_NEAR(TransformToTargetPlane(start, settings).z, shifted.z - 12, 1e-6);
    EXPECT_EQ(ErrorOf([] { MakeTargetPlaneTransform({}); }), "请先在工程设置中填写目标投影参数");
}
