#pragma once

#include "coordinates/CoordinateRecords.h"

#include <optional>
#include <vector>

namespace JqDomain {

namespace T47ModelIdentifier {
inline constexpr char FourParameter[] = "t47-four-parameter";
inline constexpr char SevenParameter[] = "t47-seven-parameter";
inline constexpr char Cgcs2000[] = "t47-cgcs2000";
} // namespace T47ModelIdentifier

/// Where a set's seven parameters act. Any other value makes the set unusable.
namespace SevenParameterSpace {
inline constexpr std::int32_t LegacyProjected = 0;
inline constexpr std::int32_t Geocentric = 1;
} // namespace SevenParameterSpace

/// The system that lies on the plane of a four-parameter set's meridian, so that latitudes belong
/// to it. Two plane systems don't tell, nor do older files. Of seven parameters it's the system in
/// which the control points were latitudes.
namespace MeridianSide {
inline constexpr std::int32_t Unknown = 0;
inline constexpr std::int32_t Source = 1;
inline constexpr std::int32_t Target = 2;
} // namespace MeridianSide

/// The meridian text of a set that has not been given one.
inline constexpr char UnsetCentralMeridianText[] = "000:00:00.00000E";

/// The ellipsoids and projection options that the GNSS program adds to a set.
struct T47CoordinateSystemSettings {
    EllipsoidParameters sourceEllipsoid{};
    EllipsoidParameters targetEllipsoid{};
    std::int32_t zoneWidth = 3; ///< 0 reads as 3
    double falseNorthing = 0;
    double falseEasting = 500000.0;
    double averageLatitude = 0;
    double scaleFactor = 1.0;
    bool includeZone = false;
    bool northPositive = true;
    bool eastPositive = true;
    bool hasHeightAnomaly = false;
    double heightAnomaly = 0;
    bool heightFittingConfigured = false;

    bool operator==(const T47CoordinateSystemSettings&) const = default;
};

/// One coordinate conversion, as a T47 file holds it.
struct T47ParameterSet {
    std::string modelIdentifier{};
    std::int32_t model = ConversionModel::FourParameter;
    std::vector<double> coefficients{}; ///< for display, see `T47Coefficients`
    std::string centralMeridianText = UnsetCentralMeridianText;
    double projectionHeight = 0;
    std::int32_t meridianSide = MeridianSide::Unknown;
    PlaneFitParameters forward{}; ///< the file's groups parameters4 and parametersH
    PlaneFitParameters inverse{}; ///< the file's groups parameters4f and parametersHf
    T47SevenParameters parameters7{};
    T47SevenParameters parameters7f{}; ///< read by transforms only in the legacy space
    std::int32_t sevenParameterSpace = SevenParameterSpace::LegacyProjected;
    bool computed = false; ///< set by a parameter calculation
    std::optional<T47CoordinateSystemSettings> coordinateSystem{};

    bool IsUsable() const;
    bool operator==(const T47ParameterSet&) const = default;
};

/// The list that windows show for a set: CX, CY, Ra, Km and the height coefficients in use, or
/// the seven parameters.
std::vector<double> T47Coefficients(const T47ParameterSet& set);

/// Whether the set's parameters move heights. A projection alone doesn't.
bool ChangesHeights(const T47ParameterSet& set);

/// A four-parameter set that moves the plane alone.
T47ParameterSet WithoutHeightFit(T47ParameterSet set);

/// The identifier of model 4, 7 or 2000; empty for any other.
std::string T47IdentifierOf(std::int32_t model);

/// A usable four-parameter set with its reverse group and list; meridian and height are unset.
T47ParameterSet MakeFourParameterSet(const PlaneFitParameters& forward);

/// A usable geocentric seven-parameter set; meridian and height are unset.
T47ParameterSet MakeSevenParameterSet(const T47SevenParameters& forward);

/// The usable set that only projects; meridian and height are unset.
T47ParameterSet MakeCgcs2000Set();

/// The kinds describe input and output in both directions; `inverse` only selects parameters.
struct T47TransformRequest {
    T47ParameterSet parameters{};
    CoordinateKind sourceKind = CoordinateKind::Geodetic;
    CoordinateKind targetKind = CoordinateKind::Plane;
    UCoordinatePoint point{};
    bool inverse = false;
};

struct [[nodiscard]] T47TransformResult {
    bool success = false;
    double x = 0;
    double y = 0;
    double z = 0;
    std::string message{};
};

/// A point known in both systems. B, L, H hold the source triple of any kind, x, y, h the target.
struct T47ControlPoint {
    std::string name{};
    std::string latitudeText{};
    std::string longitudeText{};
    double B = 0;
    double L = 0;
    double H = 0;
    double x = 0;
    double y = 0;
    double h = 0;
    bool enabled = true;
};

enum class T47CalculationMethod : std::int32_t {
    FourParameter = 0, ///< with a height fit
    SevenParameter = 1,
    Standard2000 = 2,
};

/// Where a calculation finds the source coordinates of its points.
enum class T47SourceForm : std::int32_t {
    AngleTexts = 0, ///< latitudeText and longitudeText
    Degrees = 1,    ///< B and L
    Numbers = 2,    ///< B, L, H as plane or, by `sourceKind`, geocentric coordinates
};

struct T47CalculationRequest {
    bool useDefaultPoints = false;
    std::string controlPointFilePath{}; ///< read when `points` has no enabled point
    std::vector<T47ControlPoint> points{};
    T47CalculationMethod method = T47CalculationMethod::FourParameter;
    std::int32_t heightFittingType = HeightFittingType::Constant;
    T47SourceForm sourceForm = T47SourceForm::Degrees;
    std::string centralMeridianText = UnsetCentralMeridianText;
    double projectionHeight = 0;
    CoordinateKind sourceKind = CoordinateKind::Geodetic;
    CoordinateKind targetKind = CoordinateKind::Plane;
};

/// Computed minus known: north, east, height; geocentric X, Y, Z for seven parameters.
struct T47Residual {
    std::string name{};
    double dx = 0;
    double dy = 0;
    double dh = 0;
};

struct [[nodiscard]] T47CalculationResult {
    bool success = false;
    T47ParameterSet parameters{};
    std::vector<T47Residual> residuals{}; ///< one for each enabled point, in request order
    int pointCount = 0;                   ///< all points offered
    int usedPointCount = 0;               ///< the enabled ones
    std::string message{};
};

/// After a failure `parameters` still holds what could be read.
struct [[nodiscard]] T47ParameterFileResult {
    bool success = false;
    std::string path{};
    T47ParameterSet parameters{};
    std::string centralMeridianText{};
    std::string origin{}; ///< what the set was made from, if the file says so
    std::string message{};
};

struct T47ParameterSaveRequest {
    std::string path{};
    T47ParameterSet parameters{};
    std::string centralMeridianText{}; ///< used when the set's own is empty
    std::string summary{};             ///< written as comment lines
    std::string origin{};              ///< for whoever opens a copy of the file
};

} // namespace JqDomain
