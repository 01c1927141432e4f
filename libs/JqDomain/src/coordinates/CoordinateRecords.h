#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <string>

namespace JqDomain {

/// What the three values of a point mean.
enum class CoordinateKind : std::int32_t {
    Geodetic = 0,   ///< latitude B, longitude L in degrees, height H
    Plane = 1,      ///< x north, y east, height h
    Geocentric = 2, ///< X, Y, Z
};

/// A point of any `CoordinateKind`: (B, L, H), (north, east, h) or (X, Y, Z).
struct UCoordinatePoint {
    double x = 0;
    double y = 0;
    double z = 0;

    bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
    bool operator==(const UCoordinatePoint&) const = default;
};

/// A reference ellipsoid; CGCS2000 unless set otherwise.
struct EllipsoidParameters {
    std::string name = "CGCS2000";
    double semiMajorAxis = 6378137.0;
    double inverseFlattening = 298.257222101;

    bool operator==(const EllipsoidParameters&) const = default;
};

/// CGCS2000, WGS84, Xi'an 1980 and Beijing 1954, in the order in which windows offer them.
const std::array<EllipsoidParameters, 4>& EllipsoidPresets();

/// Conversion model codes of files. They stay plain numbers because those may hold any value.
namespace ConversionModel {
inline constexpr std::int32_t Combined = 0; ///< seven parameters, then plane and height fit
inline constexpr std::int32_t FourParameter = 4;
inline constexpr std::int32_t SevenParameter = 7;
inline constexpr std::int32_t Cgcs2000 = 2000; ///< the projection alone
} // namespace ConversionModel

/// Height models; X and Y are the plane coordinates before the four-parameter step.
namespace HeightFittingType {
inline constexpr std::int32_t Constant = 0;  ///< H = h + a
inline constexpr std::int32_t Plane = 1;     ///< H = h + aX + bY + c
inline constexpr std::int32_t Quadratic = 2; ///< H = h + aX² + bY² + cXY + dX + eY + f
inline constexpr std::int32_t Tgo = 3;       ///< H = h + a + b(X − d)/1000 + c(Y − e)/1000
} // namespace HeightFittingType

/// A plane similarity with its height model. The default changes nothing.
struct PlaneFitParameters {
    double CX = 0; ///< north shift
    double CY = 0; ///< east shift
    double Ra = 0; ///< rotation in radians
    double Km = 1; ///< scale factor
    std::int32_t Type = HeightFittingType::Constant;
    double a = 0;
    double b = 0;
    double c = 0;
    double d = 0;
    double e = 0;
    double f = 0;

    bool IsFinite() const;
    bool operator==(const PlaneFitParameters&) const = default;
};

/// Bursa parameters in the coordinate-frame convention. The default changes nothing.
struct T47SevenParameters {
    double CX = 0;
    double CY = 0;
    double CZ = 0;
    double RX = 0; ///< rotations in radians
    double RY = 0;
    double RZ = 0;
    double Km = 0; ///< scale difference m: the factor is 1 + m

    bool IsFinite() const;
    bool operator==(const T47SevenParameters&) const = default;
};

/// A scale factor must exceed this, or the transform could not be reversed.
inline constexpr double SmallestScaleFactor = 1e-12;

/// A Gauss-Krüger plane and the conversion that leads onto it. The field names are the keys of
/// the GNSS project file.
struct GaussProjectionSettings {
    bool configured = false;
    double centralMeridian = 0;
    double projectionHeight = 0;
    double falseEasting = 500000.0;
    double falseNorthing = 0;
    bool hasHeightAnomaly = false;
    double heightAnomaly = 0; ///< ζ = h − H
    EllipsoidParameters ellipsoid{};
    std::int32_t zoneWidth = 3; ///< 3, 6, or 0 for a custom zone
    double averageLatitude = 0; ///< 0: not set
    double scaleFactor = 1.0;
    bool includeZone = false; ///< eastings carry the zone number as their millions
    bool northPositive = true;
    bool eastPositive = true;
    std::int32_t modelCode = ConversionModel::Combined; ///< others only in files
    bool heightFittingConfigured = false;
    PlaneFitParameters forward{};
    PlaneFitParameters inverse{};
    T47SevenParameters sevenForward{};
    T47SevenParameters sevenInverse{}; ///< only stored: transforms invert `sevenForward`

    bool operator==(const GaussProjectionSettings&) const = default;
};

/// The plain CGCS2000 plane of a central meridian, ready to use.
GaussProjectionSettings MakeGaussProjectionSettings(double centralMeridian,
                                                    double projectionHeight);

/// The same conversion in the combined form, for settings that come from a file: groups that their
/// model ignored become neutral. An unknown code stays, so that the check can name it.
GaussProjectionSettings NormalizeConversionModel(GaussProjectionSettings settings);

/// The plane and height fit in force: a constant height anomaly takes the place of a height fit.
PlaneFitParameters EffectiveFit(const GaussProjectionSettings& settings);

/// The height fit alone.
PlaneFitParameters WithoutFourParameters(PlaneFitParameters fit);

/// Whether the settings turn, shift or scale the plane.
bool HasFourParameters(const GaussProjectionSettings& settings);

/// Whether the settings hold a height fit; a constant anomaly is none.
bool HasHeightFitting(const GaussProjectionSettings& settings);

/// Whether the settings turn ellipsoidal heights into target heights.
bool HasTargetConversion(const GaussProjectionSettings& settings);

/// The first fault of the ellipsoid as a sentence for the user, or an empty text.
std::string ValidateEllipsoid(const EllipsoidParameters& ellipsoid);

/// The first fault of the settings as a sentence for the user, or an empty text.
std::string ValidateProjectionSettings(const GaussProjectionSettings& settings,
                                       bool requireConfigured);

/// The group that undoes `forward`. Its height model is still a function of the source plane.
PlaneFitParameters InvertFourParameters(const PlaneFitParameters& forward);

/// The meridian of the three-degree zone that holds an eastern longitude; 0 when not finite.
double NearestThreeDegreeCentralMeridian(double longitude);

} // namespace JqDomain
