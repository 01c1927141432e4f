#include "CoordinateChecks.h"
#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/ZoneNumber.h"

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace JqTest;

namespace {

std::vector<UCoordinatePoint> WholeZone(double meridian)
{
    std::vector<UCoordinatePoint> points;
    for (int row = -200; row <= 200; ++row) {
        for (int column = -25; column <= 25; ++column)
            points.push_back(
                {row * 85 / 200.0, std::remainder(meridian + column * 6 / 25.0, 360), 7});
    }
    return points;
}

} // namespace

TEST(GaussKruger, AgreesWithProjWithinAMicrometreOverTheWholeZone)
{
    const struct {
        GaussProjectionSettings settings;
        std::string options;
    } cases[] = {
        {{.centralMeridian = 117}, "+lon_0=117 +x_0=500000" + Reference::Cgcs2000},
        {{.centralMeridian = 177.1, .projectionHeight = 1000},
         "+lon_0=177.1 +x_0=500000 +a=6379137 +rf=298.257222101"},
        {{.centralMeridian = 111,
          .falseNorthing = 50,
          .ellipsoid = EllipsoidPresets()[3],
          .zoneWidth = 6,
          .scaleFactor = 0.9996,
          .includeZone = true},
         "+lon_0=111 +x_0=19500000 +y_0=50 +k=0.9996 +ellps=krass"},
        {{.centralMeridian = 114, .includeZone = true},
         "+lon_0=114 +x_0=38500000" + Reference::Cgcs2000},
        {{.centralMeridian = -75,
          .falseEasting = 0,
          .ellipsoid = {"flattest", 7000000, 250},
          .northPositive = false,
          .eastPositive = false},
         "+lon_0=-75 +a=7000000 +rf=250 +axis=wsu"},
    };
    for (const auto& [settings, options] : cases) {
        SCOPED_TRACE(options);
        const Reference reference(Reference::FromDegrees +
                                  "+step +proj=tmerc +algo=poder_engsager " + options +
                                  Reference::Swap);
        const GaussKrugerProjector projector(settings);
        const auto geodetic = WholeZone(settings.centralMeridian);
        std::vector<UCoordinatePoint> plane;
        for (const auto& point : geodetic)
            plane.push_back(reference(point));

        Columns projected(geodetic);
        Columns unprojected(plane);
        ASSERT_EQ(projector.ForwardColumns(projected), 0u);
        ASSERT_EQ(projector.InverseColumns(unprojected), 0u);
        constexpr double tolerance = 1e-7;
        for (std::size_t i = 0; i < plane.size(); ++i) {
            ASSERT_TRUE(Near(projector.Forward(geodetic[i]), plane[i], tolerance));
            ASSERT_TRUE(Near(projected[i], plane[i], tolerance));
            // A degree of longitude is 11 times shorter at 85° than `InMetres` counts it.
            const auto expected = InMetres(geodetic[i]);
            ASSERT_TRUE(Near(InMetres(projector.Inverse(plane[i])), expected, 10 * tolerance));
            ASSERT_TRUE(Near(InMetres(unprojected[i]), expected, 10 * tolerance));
        }
    }
}

TEST(GaussKruger, ProjectionHeightEnlargesTheEllipsoid)
{
    auto settings = MakeGaussProjectionSettings(117, 1000);
    EXPECT_TRUE(Near(GaussKrugerForward({31.2345678, 118.4, 5}, settings),
                     {3458368.4576, 633404.6579, 5}, 1e-4));
    settings.averageLatitude = 45; // M = 6367381.816 m, N = 6388838.290 m
    EXPECT_NEAR(ProjectionSemiMajorAxis(settings),
                6378137 * (1 + 1000 / std::sqrt(6367381.816 * 6388838.290)), 1e-6);
}

TEST(GaussKruger, RefusesWhatLiesOutsideTheZone)
{
    const GaussKrugerProjector projector(MakeGaussProjectionSettings(117, 0));
    const std::vector<UCoordinatePoint> outside{
        {85.001, 117}, {30, 123.001}, {30, 477}, {NAN, 117}, {30, 117, INFINITY}};
    for (const auto& point : outside) {
        EXPECT_EQ(ErrorOf([&] { projector.Forward(point); }),
                  "目标高斯投影要求纬度绝对值不超过 85 度、经差不超过 6 度，请核对投影参数");
    }
    // A zone prefix, too far east for the latitude, beyond 85°, and once round the earth.
    const std::vector<UCoordinatePoint> offPlane{
        {3457826, 39633383}, {6000000, 950000}, {9500000, 500000}, {43457826, 500000}};
    for (const auto& point : offPlane)
        EXPECT_EQ(ErrorOf([&] { projector.Inverse(point); }),
                  point.y > 1e7 ? OtherZoneMessage : "目标投影反算未收敛");
    EXPECT_EQ(ErrorOf([&] { projector.Inverse({0, NAN}); }), "目标坐标必须为有限数值");
    EXPECT_EQ(ErrorOf([] { GaussKrugerForward({}, {.scaleFactor = 0}); }),
              "比例尺因子必须为有限正数");

    Columns columns(outside);
    EXPECT_EQ(projector.ForwardColumns(columns), outside.size());
    columns = Columns(offPlane);
    columns.y[0] = 633383;
    EXPECT_EQ(projector.InverseColumns(columns), offPlane.size() - 1);
    EXPECT_TRUE(columns[0].IsFinite());
    EXPECT_TRUE(std::isnan(columns.z[1]));
}

TEST(GeodeticConversions, AgreeWithProjAllOverTheGlobe)
{
    const auto& ellipsoid = EllipsoidPresets()[3];
    const Reference reference(Reference::FromDegrees + "+step +proj=cart +ellps=krass");
    std::vector<UCoordinatePoint> geodetic;
    std::vector<UCoordinatePoint> geocentric;
    for (double latitude = -89.9; latitude < 90; latitude += 3.1) {
        for (double longitude = -179.5; longitude < 180; longitude += 7.3) {
            for (const double height : {-11000, 0, 8848, 400000}) {
                geodetic.push_back({latitude, longitude, height});
                geocentric.push_back(reference(geodetic.back()));
            }
        }
    }
    Columns there(geodetic);
    Columns back(geocentric);
    GeodeticColumnsToCartesian(there, ellipsoid);
    CartesianColumnsToGeodetic(back, ellipsoid);
    for (std::size_t i = 0; i < geodetic.size(); ++i) {
        const auto expected = InMetres(geodetic[i]);
        ASSERT_TRUE(Near(GeodeticToCartesian(geodetic[i], ellipsoid), geocentric[i], 1e-7));
        ASSERT_TRUE(Near(there[i], geocentric[i], 1e-7));
        ASSERT_TRUE(Near(InMetres(CartesianToGeodetic(geocentric[i], ellipsoid)), expected, 1e-6));
        ASSERT_TRUE(Near(InMetres(back[i]), expected, 1e-6));
    }
    EXPECT_EQ(CartesianToGeodetic({}), UCoordinatePoint{});
    EXPECT_TRUE(Near(CartesianToGeodetic({0, 0, 6356852.31414}), {90, 0, 100}, 1e-5));
}
