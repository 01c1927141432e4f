#include "CoordinateChecks.h"
#include "coordinates/CoordinateKindConverter.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/T47Transformer.h"
#include "text/AngleText.h"

#include <utility>

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace JqTest;
using enum CoordinateKind;

namespace {

T47CalculationResult Calculate(const T47CalculationRequest& request)
{
    return LegacyT47ParameterAlgorithm::Calculate(request);
}

/// Seven points of a site some kilometres wide, with the targets that `truth` gives them.
T47CalculationRequest RequestFor(T47ParameterSet truth, CoordinateKind from, CoordinateKind to)
{
    truth.centralMeridianText = "117";
    truth.projectionHeight = 300;
    T47CalculationRequest request{.method = truth.model == 7 ? T47CalculationMethod::SevenParameter
                                                             : T47CalculationMethod::FourParameter,
                                  .heightFittingType = truth.forward.Type,
                                  .sourceForm = from == Geodetic ? T47SourceForm::Degrees
                                                                 : T47SourceForm::Numbers,
                                  .centralMeridianText = truth.centralMeridianText,
                                  .projectionHeight = truth.projectionHeight,
                                  .sourceKind = from,
                                  .targetKind = to};
    const CoordinateKindConverter toSource(Geodetic, from, {},
                                           [&] { return T47ProjectionSettings(truth); });
    for (int i = 0; i < 7; ++i) {
        const auto source =
            toSource.Apply({31.2 + 0.01 * i, 118.4 + 0.01 * (i * i * i % 11), 20.0 + 9 * (i % 3)});
        UCoordinatePoint target;
        EXPECT_TRUE(ApplyT47Transform(truth, from, to, source, false, target));
        request.points.push_back({"P" + std::to_string(i), "", "", source.x, source.y, source.z,
                                  target.x, target.y, target.z});
    }
    return request;
}

T47CalculationRequest PlaneRequest(const std::vector<std::pair<double, double>>& places, int type)
{
    T47CalculationRequest request{.heightFittingType = type, .sourceForm = T47SourceForm::Numbers};
    for (const auto& [north, east] : places)
        request.points.push_back({.B = north, .L = east, .x = north, .y = east});
    return request;
}

} // namespace

TEST(T47Calculation, RecoversKnownParametersFromEveryKindOfCoordinates)
{
    const T47ParameterSet truths[] = {
        MakeFourParameterSet({123.4, -56.7, 0.001, 1.00002, 0, 2}),
        MakeFourParameterSet({123.4, -56.7, -0.001, 0.9999, 1, 2e-5, -1e-5, -60}),
        MakeFourParameterSet({123.4, -56.7, 0.001, 1, 2, 1e-9, 2e-9, -1e-9, -6e-3, 1e-3, 9500}),
        MakeFourParameterSet({123.4, -56.7, 0.001, 1, 3, 2, 0.02, -0.01, 3450000, 630000}),
        MakeSevenParameterSet({10, -20, 30, 1e-5, 2e-5, -3e-5, 4e-6})};
    for (const auto& truth : truths) {
        for (const auto from : {Geodetic, Plane, Geocentric}) {
            for (const auto to : {Geodetic, Plane, Geocentric}) {
                const auto result = Calculate(RequestFor(truth, from, to));
                ASSERT_EQ(result.message, "points=7,model=" + truth.modelIdentifier);
                const auto& set = result.parameters;
                EXPECT_EQ(set.centralMeridianText, "117:00:00.00000E");
                EXPECT_EQ(set.projectionHeight, 300);
                EXPECT_TRUE(set.computed);
                EXPECT_EQ(set.coefficients.size(), truth.coefficients.size());
                EXPECT_NEAR(set.forward.Ra, truth.forward.Ra, 1e-11);
                EXPECT_NEAR(set.parameters7.RY, truth.parameters7.RY, 1e-10);

                // Away from the control points too, the fitted set acts as the true one.
                const auto kind = truth.model == 7 ? Geocentric : Plane;
                const auto probe = kind == Plane ? UCoordinatePoint{3470000, 620000, 90}
                                                 : UCoordinatePoint{-2590000, 4800000, 3290000};
                UCoordinatePoint fitted, expected;
                ASSERT_TRUE(ApplyT47Transform(set, kind, kind, probe, false, fitted));
                ASSERT_TRUE(ApplyT47Transform(truth, kind, kind, probe, false, expected));
                EXPECT_TRUE(Near(fitted, expected, 1e-5));
            }
        }
    }
}

TEST(T47Calculation, ResidualsAreComputedMinusKnownForTheEnabledPoints)
{
    // At a corner of a square, least squares takes up half of a plane error and a quarter of a
    // height error.
    auto request = PlaneRequest({{5, 5}, {0, 0}, {100, 0}, {100, 100}, {0, 100}}, 0);
    request.points[0] = {.x = 999, .enabled = false};
    request.points[1] = {.name = "A", .x = 0.04, .h = 0.04};
    const auto result = Calculate(request);
    ASSERT_EQ(result.residuals.size(), 4u);
    const auto& [name, dx, dy, dh] = result.residuals[0];
    EXPECT_EQ(name, "A");
    EXPECT_TRUE(Near({dx, dy, dh}, {-0.02, 0, -0.03}, 1e-9));
}

TEST(T47Calculation, ReadsAngleTexts)
{
    auto request = RequestFor(MakeFourParameterSet({.CX = 5}), Geodetic, Plane);
    request.sourceForm = T47SourceForm::AngleTexts;
    for (auto& point : request.points) {
        point.latitudeText = JqShared::FormatDms(std::exchange(point.B, 0), 2);
        point.longitudeText = JqShared::FormatDmsAngle(std::exchange(point.L, 0), 'E');
    }
    EXPECT_NEAR(Calculate(request).parameters.forward.CX, 5, 1e-4);
    request.points[2].latitudeText = "北纬";
    EXPECT_EQ(Calculate(request).message, "invalid control point");
}

TEST(T47Calculation, RefusesPointsThatDontDetermineTheModel)
{
    const std::vector<std::pair<double, double>> line{
        {3450000, 630000}, {3450100, 630033.333}, {3450200, 630066.667}, {3450300, 630100}};
    auto sevenOnALine = PlaneRequest(line, 0);
    sevenOnALine.method = T47CalculationMethod::SevenParameter;
    sevenOnALine.sourceKind = sevenOnALine.targetKind = Geocentric;
    const T47CalculationRequest requests[] = {
        PlaneRequest({{1, 2}}, 0),
        PlaneRequest({{1, 2}, {1, 2}}, 0),
        PlaneRequest(line, 1),
        PlaneRequest(line, 3),
        PlaneRequest({{0, 0}, {9, 0}, {0, 9}, {9, 9}, {4, 5}}, 2),
        PlaneRequest({{5, 0}, {3, 4}, {0, 5}, {-4, 3}, {-5, 0}, {0, -5}}, 2), // on a circle
        sevenOnALine};
    for (const auto& request : requests) {
        const auto result = Calculate(request);
        EXPECT_FALSE(result.success);
        EXPECT_EQ(result.message, "calculation failed") << &request - requests;
    }
    EXPECT_TRUE(Calculate(PlaneRequest(line, 0)).success);
    const std::string meridian = "100:00:00.00000E";
    EXPECT_EQ(Calculate({.centralMeridianText = meridian}).message, "no control points");
    EXPECT_EQ(Calculate({.points = {{.B = 30, .L = 0.5}}}).message, "请先输入中央子午线");
    EXPECT_EQ(Calculate({.centralMeridianText = "?"}).message, "invalid central meridian");
    EXPECT_TRUE(Calculate({.points = {{.B = 30, .L = 117}}, .centralMeridianText = meridian})
                    .message.starts_with("目标高斯投影要求"));
}

TEST(T47Calculation, Standard2000NeedsNoPoints)
{
    const auto result =
        Calculate({.method = T47CalculationMethod::Standard2000, .centralMeridianText = "-75.5"});
    EXPECT_EQ(result.message, "points=0,model=t47-cgcs2000");
    EXPECT_EQ(result.parameters.centralMeridianText, "075:30:00.00000W");
}

TEST(T47Calculation, AFitTakesEastingsOnlyWithTheZoneNumberOfItsPoints)
{
    const auto truth = MakeFourParameterSet({.CX = 12, .CY = -34, .Ra = 1e-5, .Km = 1.00002});
    const auto transform = [](const T47TransformRequest& request) {
        return LegacyT47ParameterAlgorithm::Transform(request);
    };
    for (const auto to : {Plane, Geodetic}) {
        for (const double zone : {0, 39000000}) {
            auto request = RequestFor(truth, Plane, to);
            for (auto& point : request.points) {
                point.L += zone;
                point.y += to == Plane ? zone : 0;
            }
            const auto set = Calculate(request).parameters;
            const auto& known = request.points[3];
            for (const double given : {0, 38000000, 39000000}) {
                SCOPED_TRACE(testing::Message() << int(to) << ' ' << zone << ' ' << given);
                const auto there =
                    transform({set, Plane, to, {known.B, known.L - zone + given, known.H}});
                EXPECT_EQ(there.message == OtherZoneMessage, given != zone);
                if (there.success) {
                    const double metres = to == Plane ? 1 : 111000;
                    EXPECT_NEAR(there.x * metres, known.x * metres, 1e-3);
                    EXPECT_NEAR(there.y * metres, known.y * metres, 1e-3);
                }
                if (to == Plane) {
                    const auto back = transform(
                        {set, Plane, Plane, {known.x, known.y - zone + given, known.h}, true});
                    EXPECT_EQ(back.message == OtherZoneMessage, given != zone);
                }
            }
            request.points[2].L += 39000000;
            EXPECT_EQ(Calculate(request).message, "控制点源坐标的带号不一致，请统一后再计算");
        }
    }
}
