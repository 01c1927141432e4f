#include "coordinates/GaussKrugerProjector.h"

#include "ErrorText.h"
#include "Errors.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/VectorMath.h"
#include "coordinates/ZoneNumber.h"

// The way is ellipsoid (B, l) → conformal sphere (χ, l) → its transverse Mercator plane (ξ′, η′)
// → Gauss plane (ξ, η); see C. Karney, "Transverse Mercator with an accuracy of a few
// nanometers", 2011. Within one zone the four latitudes B, χ, ξ′ and ξ differ by less than half a
// degree, so one sine and cosine a point is enough: the rest are series in small differences.
namespace JqAlgorithm {

using JqDomain::GaussProjectionSettings;
using JqDomain::UCoordinatePoint;
using namespace VectorMath;

namespace {

using Constants = GaussKrugerProjector::Constants;
using Series = std::array<double, 6>;
using SeriesTable = std::array<Series, 6>;

constexpr double LatitudeLimit = 85.0000000001;
constexpr double LongitudeLimit = 6.0000000001;

// Row j holds the factors of n, n², … n⁶ in coefficient j; n is the third flattening.
constexpr SeriesTable SphereToPlane{{
    {1. / 2, -2. / 3, 5. / 16, 41. / 180, -127. / 288, 7891. / 37800},
    {0, 13. / 48, -3. / 5, 557. / 1440, 281. / 630, -1983433. / 1935360},
    {0, 0, 61. / 240, -103. / 140, 15061. / 26880, 167603. / 181440},
    {0, 0, 0, 49561. / 161280, -179. / 168, 6601661. / 7257600},
    {0, 0, 0, 0, 34729. / 80640, -3418889. / 1995840},
    {0, 0, 0, 0, 0, 212378941. / 319334400},
}};
constexpr SeriesTable PlaneToSphere{{
    {1. / 2, -2. / 3, 37. / 96, -1. / 360, -81. / 512, 96199. / 604800},
    {0, 1. / 48, 1. / 15, -437. / 1440, 46. / 105, -1118711. / 3870720},
    {0, 0, 17. / 480, -37. / 840, -209. / 4480, 5569. / 90720},
    {0, 0, 0, 4397. / 161280, -11. / 504, -830251. / 7257600},
    {0, 0, 0, 0, 4583. / 161280, -108847. / 3991680},
    {0, 0, 0, 0, 0, 20648693. / 638668800},
}};
constexpr SeriesTable ConformalToGeodetic{{
    {2, -2. / 3, -2, 116. / 45, 26. / 45, -2854. / 675},
    {0, 7. / 3, -8. / 5, -227. / 45, 2704. / 315, 2323. / 945},
    {0, 0, 56. / 15, -136. / 35, -1262. / 105, 73814. / 2835},
    {0, 0, 0, 4279. / 630, -332. / 35, -399572. / 14175},
    {0, 0, 0, 0, 4174. / 315, -144838. / 6237},
    {0, 0, 0, 0, 0, 601676. / 22275},
}};

Series Coefficients(const SeriesTable& table, double n)
{
    Series series{};
    for (std::size_t j = 0; j < series.size(); ++j)
        series[j] = n * Polynomial(table[j], n);
    return series;
}

Constants Prepare(const GaussProjectionSettings& settings)
{
    RequireNoError(JqDomain::ValidateProjectionSettings(settings, false));
    const double n = 1 / (2 * settings.ellipsoid.inverseFlattening - 1);
    const double rectifyingRadius = ProjectionSemiMajorAxis(settings) / (1 + n) *
                                    Polynomial<4>({1, 1. / 4, 1. / 64, 1. / 256}, n * n);
    const double scale = settings.scaleFactor * rectifyingRadius;
    return {.eccentricitySquared = EccentricitySquared(settings.ellipsoid.inverseFlattening),
            .centralMeridian = settings.centralMeridian,
            .northScale = settings.northPositive ? scale : -scale,
            .eastScale = settings.eastPositive ? scale : -scale,
            .northOffset = settings.falseNorthing,
            .eastOffset = CentralEasting(settings),
            .sphereToPlane = Coefficients(SphereToPlane, n),
            .planeToSphere = Coefficients(PlaneToSphere, n),
            .conformalToGeodetic = Coefficients(ConformalToGeodetic, n)};
}

/// A value along the meridian and one across: the parts of a complex number, or B and L.
struct NorthEast {
    double north;
    double east;
};

/// Σ cⱼ·sin 2jx by Clenshaw's recurrence, from the sine and cosine of 2x.
JQ_INLINE double SineSum(const Series& c, SinCos twice)
{
    double last = c[5];
    double before = 0;
#pragma GCC unroll 5
    for (int j = 4; j >= 0; --j) {
        const double next = 2 * twice.cos * last + (c[j] - before);
        before = last;
        last = next;
    }
    return twice.sin * last;
}

/// The same for the complex x = ξ + iη, from sin and cos of 2ξ and sinh and cosh of 2η.
JQ_INLINE NorthEast ComplexSineSum(const Series& c, SinCos twiceXi, SinCos twiceEta)
{
    const NorthEast factor{2 * twiceXi.cos * twiceEta.cos, -2 * twiceXi.sin * twiceEta.sin};
    NorthEast last{factor.north * c[5] + c[4], factor.east * c[5]};
    NorthEast before{c[5], 0};
#pragma GCC unroll 4
    for (int j = 3; j >= 0; --j) {
        const NorthEast next{factor.north * last.north +
                                 (c[j] - before.north - factor.east * last.east),
                             factor.north * last.east + (factor.east * last.north - before.east)};
        before = last;
        last = next;
    }
    const NorthEast sine{twiceXi.sin * twiceEta.cos, twiceXi.cos * twiceEta.sin};
    return {sine.north * last.north - sine.east * last.east,
            sine.north * last.east + sine.east * last.north};
}

/// NaN outside the limits.
JQ_INLINE NorthEast Project(const Constants& k, double latitude, double longitude)
{
    const double fromMeridian = WrapDegrees(longitude - k.centralMeridian);
    const bool inside = (std::abs(latitude) <= LatitudeLimit) & (std::abs(longitude) <= 180) &
                        (std::abs(fromMeridian) <= LongitudeLimit);
    const double latitudeRad = latitude * RadiansPerDegree;
    const auto b = Circular<UpToQuarterTurn>(latitudeRad);
    const auto l = Circular<UpToZoneWidth>(fromMeridian * RadiansPerDegree);

    // w = e·artanh(e·sin B) is what the ellipsoid takes off the sphere's isometric latitude.
    constexpr auto atanhSeries = InverseOddNumbers<8>();
    const double e2Sin = k.eccentricitySquared * b.sin;
    const auto w = Hyperbolic<UpToFlattening>(e2Sin * Polynomial(atanhSeries, e2Sin * b.sin));

    // The point on the conformal sphere as a vector of length `radius`.
    const double polar = b.sin * w.cos - w.sin;
    const double meridional = b.cos * l.cos;
    const double across = b.cos * l.sin;
    const double radius = w.cos - b.sin * w.sin;

    const double xiMinusLatitude =
        SmallAtan<4>((polar * b.cos - meridional * b.sin) / (meridional * b.cos + polar * b.sin));
    const double eta = SmallAtanh<8>(across / radius);
    const double norm = 1 / (polar * polar + meridional * meridional);
    const auto twiceXi = Doubled({polar, meridional});
    const auto sum =
        ComplexSineSum(k.sphereToPlane, {twiceXi.sin * norm, twiceXi.cos * norm},
                       {2 * across * radius * norm, (radius * radius + across * across) * norm});

    const double north =
        k.northOffset + k.northScale * (latitudeRad + (xiMinusLatitude + sum.north));
    const double east = k.eastOffset + k.eastScale * (eta + sum.east);
    return {inside ? north : NotANumber, inside ? east : NotANumber};
}

/// ξ and η.
JQ_INLINE NorthEast Normalised(const Constants& k, double north, double east)
{
    return {(north - k.northOffset) * (1 / k.northScale),
            (east - k.eastOffset) * (1 / k.eastScale)};
}

/// NaN outside the limits. Inside them the series are so exact that no iteration follows.
JQ_INLINE NorthEast Unproject(const Constants& k, double north, double east)
{
    const auto plane = Normalised(k, north, east);
    const auto planeXi = Circular<UpToQuarterTurn>(plane.north);
    const auto planeEta = Hyperbolic<UpToZoneWidth>(plane.east);
    const auto sum =
        ComplexSineSum(k.planeToSphere, Doubled(planeXi),
                       {2 * planeEta.sin * planeEta.cos, 1 + 2 * planeEta.sin * planeEta.sin});

    const auto turn = Circular<UpToFlattening>(sum.north);
    const SinCos xi{planeXi.sin * turn.cos - planeXi.cos * turn.sin,
                    planeXi.cos * turn.cos + planeXi.sin * turn.sin};
    const auto eta = Hyperbolic<UpToZoneWidth>(plane.east - sum.east);

    // tan χ = sin ξ′ / fromAxis
    const double tanL = eta.sin / xi.cos;
    const double fromAxis = std::sqrt(eta.sin * eta.sin + xi.cos * xi.cos);
    const double chiMinusXi =
        SmallAtan<4>(xi.sin * (xi.cos - fromAxis) / (fromAxis * xi.cos + xi.sin * xi.sin));
    const double norm = 1 / (eta.cos * eta.cos);
    const auto twiceChi = Doubled({xi.sin, fromAxis});
    const double latitudeMinusChi =
        SineSum(k.conformalToGeodetic, {twiceChi.sin * norm, twiceChi.cos * norm});

    const double latitude =
        (plane.north + (chiMinusXi + latitudeMinusChi - sum.north)) * DegreesPerRadian;
    const double fromMeridian = SmallAtan<8>(tanL) * DegreesPerRadian;
    const bool seriesHold =
        (std::abs(plane.north) <= 1.5) & (std::abs(plane.east) <= 0.11) & (std::abs(tanL) <= 0.11);
    const bool inside = seriesHold & (std::abs(latitude) <= LatitudeLimit) &
                        (std::abs(fromMeridian) <= LongitudeLimit);
    const double longitude = WrapDegrees(k.centralMeridian + fromMeridian);
    return {inside ? latitude : NotANumber, inside ? longitude : NotANumber};
}

JQ_COLUMN_LOOP NorthEast ProjectOne(const Constants& k, double latitude, double longitude)
{
    return Project(k, latitude, longitude);
}

JQ_COLUMN_LOOP NorthEast UnprojectOne(const Constants& k, double north, double east)
{
    return Unproject(k, north, east);
}

JQ_COLUMN_LOOP void ProjectAll(const Constants& __restrict k, double* __restrict x,
                               double* __restrict y, std::size_t size)
{
    for (std::size_t i = 0; i < size; ++i) {
        const auto result = Project(k, x[i], y[i]);
        x[i] = result.north;
        y[i] = result.east;
    }
}

JQ_COLUMN_LOOP void UnprojectAll(const Constants& __restrict k, double* __restrict x,
                                 double* __restrict y, std::size_t size)
{
    for (std::size_t i = 0; i < size; ++i) {
        const auto result = Unproject(k, x[i], y[i]);
        x[i] = result.north;
        y[i] = result.east;
    }
}

} // namespace

GaussKrugerProjector::GaussKrugerProjector(const GaussProjectionSettings& settings)
    : m_constants(Prepare(settings))
{
}

UCoordinatePoint GaussKrugerProjector::Forward(const UCoordinatePoint& geodetic) const
{
    const auto [north, east] = ProjectOne(m_constants, geodetic.x, geodetic.y);
    const UCoordinatePoint plane{north, east, geodetic.z};
    Require(plane.IsFinite(),
            "目标高斯投影要求纬度绝对值不超过 85 度、经差不超过 6 度，请核对投影参数");
    return plane;
}

UCoordinatePoint GaussKrugerProjector::Inverse(const UCoordinatePoint& plane) const
{
    const auto [latitude, longitude] = UnprojectOne(m_constants, plane.x, plane.y);
    const UCoordinatePoint geodetic{latitude, longitude, plane.z};
    if (geodetic.IsFinite())
        return geodetic;
    Require(plane.IsFinite(), "目标坐标必须为有限数值");
    Require(ZoneNumber(plane.y) == ZoneNumber(m_constants.eastOffset), OtherZoneMessage);
    const auto [xi, eta] = Normalised(m_constants, plane.x, plane.y);
    Require(std::isfinite(xi) && std::isfinite(eta), "目标投影反算病态");
    ThrowRuntimeError("目标投影反算未收敛");
}

std::size_t GaussKrugerProjector::ForwardColumns(PointColumns points) const
{
    return TransformInPieces(points, [this](PointColumns piece) {
        ProjectAll(m_constants, piece.x.data(), piece.y.data(), piece.Size());
    });
}

std::size_t GaussKrugerProjector::InverseColumns(PointColumns points) const
{
    return TransformInPieces(points, [this](PointColumns piece) {
        UnprojectAll(m_constants, piece.x.data(), piece.y.data(), piece.Size());
    });
}

UCoordinatePoint GaussKrugerForward(const UCoordinatePoint& geodetic,
                                    const GaussProjectionSettings& settings)
{
    return GaussKrugerProjector(settings).Forward(geodetic);
}

double CentralEasting(const GaussProjectionSettings& settings)
{
    const double meridian = settings.centralMeridian;
    const double zone = std::round(settings.zoneWidth == 6 ? (meridian + 3) / 6 : meridian / 3);
    return settings.falseEasting + (settings.includeZone ? 1e6 * zone : 0);
}

double ProjectionSemiMajorAxis(const GaussProjectionSettings& settings)
{
    const double a = settings.ellipsoid.semiMajorAxis;
    if (settings.averageLatitude == 0)
        return a + settings.projectionHeight;
    const double e2 = EccentricitySquared(settings.ellipsoid.inverseFlattening);
    const double sin = std::sin(settings.averageLatitude * RadiansPerDegree);
    const double meanRadius = a * std::sqrt(1 - e2) / (1 - e2 * sin * sin); // √(M·N)
    return a * (1 + settings.projectionHeight / meanRadius);
}

} // namespace JqAlgorithm
