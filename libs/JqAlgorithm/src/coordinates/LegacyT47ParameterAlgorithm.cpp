#include "coordinates/LegacyT47ParameterAlgorithm.h"

#include "Errors.h"
#include "coordinates/MeridianSide.h"
#include "coordinates/ParameterFitting.h"
#include "coordinates/T47Transformer.h"
#include "text/AngleText.h"

#include <algorithm>
#include <iterator>

namespace JqAlgorithm {

using namespace JqDomain;
using namespace JqShared;

namespace {

bool IsSevenParameter(const T47CalculationRequest& request)
{
    return request.method == T47CalculationMethod::SevenParameter;
}

/// The kind of coordinates in which the parameters act.
CoordinateKind WorkingKind(const T47CalculationRequest& request)
{
    return IsSevenParameter(request) ? CoordinateKind::Geocentric : CoordinateKind::Plane;
}

CoordinateKind SourceKind(const T47CalculationRequest& request)
{
    if (IsSevenParameter(request))
        return request.sourceKind;
    if (request.sourceForm != T47SourceForm::Numbers)
        return CoordinateKind::Geodetic;
    return request.sourceKind == CoordinateKind::Geocentric ? CoordinateKind::Geocentric
                                                            : CoordinateKind::Plane;
}

PointPair GivenCoordinates(const T47ControlPoint& point, const T47CalculationRequest& request)
{
    PointPair pair{{point.B, point.L, point.H}, {point.x, point.y, point.h}};
    if (request.sourceForm == T47SourceForm::AngleTexts &&
        SourceKind(request) == CoordinateKind::Geodetic) {
        // The readers that the windows use for the same cells when they convert.
        const auto read = IsSevenParameter(request) ? ParseDmsAngle : ParseAngleText;
        Require(read(point.latitudeText, pair.source.x) && read(point.longitudeText, pair.source.y),
                "invalid control point");
    }
    Require(pair.source.IsFinite() && pair.target.IsFinite(), "invalid control point");
    return pair;
}

UCoordinatePoint Converted(const CoordinateKindConverter& converter, const UCoordinatePoint& point,
                           CoordinateKind kind)
{
    // Swapped columns would otherwise give a fit of points on the other side of the earth.
    Require(kind != CoordinateKind::Geodetic || std::abs(point.x) <= 90, "invalid control point");
    return converter.Apply(point);
}

/// A fit can only take points of one zone, all with its number or all without.
int CommonZoneNumber(const std::vector<PointPair>& pairs, UCoordinatePoint PointPair::*side,
                     const char* refusal)
{
    const int zone = pairs.empty() ? 0 : ZoneNumber((pairs[0].*side).y);
    for (const auto& pair : pairs)
        Require(ZoneNumber((pair.*side).y) == zone, refusal);
    return zone;
}

/// The zone number of the plane that a plane fit starts from.
int SourceZone(const std::vector<PointPair>& given, const T47CalculationRequest& request)
{
    if (request.method != T47CalculationMethod::FourParameter)
        return 0;
    if (request.targetKind == CoordinateKind::Plane)
        CommonZoneNumber(given, &PointPair::target, "控制点目标坐标的带号不一致，请统一后再计算");
    return SourceKind(request) == CoordinateKind::Plane
               ? CommonZoneNumber(given, &PointPair::source,
                                  "控制点源坐标的带号不一致，请统一后再计算")
               : 0;
}

std::vector<PointPair> WorkingPairs(std::vector<PointPair> pairs,
                                    const T47CalculationRequest& request, double meridian, int zone)
{
    const auto plane = [&] {
        Require(TrimAsciiWhitespace(request.centralMeridianText) != UnsetCentralMeridianText,
                MissingMeridianMessage);
        auto settings = MakeGaussProjectionSettings(meridian, request.projectionHeight);
        settings.falseEasting = CentralEastingOf(zone);
        return settings;
    };
    const CoordinateKindConverter source(SourceKind(request), WorkingKind(request), {}, plane);
    const CoordinateKindConverter target(request.targetKind, WorkingKind(request), {}, plane);
    for (auto& pair : pairs)
        pair = {Converted(source, pair.source, SourceKind(request)),
                Converted(target, pair.target, request.targetKind)};
    return pairs;
}

T47ParameterSet FitSet(const std::vector<PointPair>& pairs, const T47CalculationRequest& request)
{
    if (request.method == T47CalculationMethod::Standard2000)
        return MakeCgcs2000Set();
    Require(!pairs.empty(), "no control points");
    if (IsSevenParameter(request)) {
        const auto seven = FitGeocentricSevenParameters(pairs);
        Require(seven, "calculation failed");
        auto set = MakeSevenParameterSet(*seven);
        set.meridianSide = FindMeridianSide(request.sourceKind, {}, request.targetKind, {});
        return set;
    }
    const auto fit = FitPlaneAndHeight(pairs, request.heightFittingType);
    Require(fit, "calculation failed");
    auto set = MakeFourParameterSet(*fit);
    set.meridianSide =
        FindMeridianSide(SourceKind(request), pairs[0].source, request.targetKind, pairs[0].target);
    return set;
}

std::string StoredMeridianText(const std::string& text, double meridian)
{
    if (IsValidCentralMeridianText(text))
        return TrimAsciiWhitespace(text);
    return FormatDmsAngle(std::abs(meridian), meridian < 0 ? 'W' : 'E');
}

std::vector<T47Residual> Residuals(const T47ParameterSet& set, CoordinateKind workingKind,
                                   const std::vector<T47ControlPoint>& points,
                                   const std::vector<PointPair>& pairs)
{
    const T47Transformer transformer(set, workingKind, workingKind, false);
    std::vector<T47Residual> residuals;
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        const auto& [source, known] = pairs[i];
        UCoordinatePoint computed;
        Require(transformer.Transform(source, computed) == nullptr, "calculation failed");
        residuals.push_back(
            {points[i].name, computed.x - known.x, computed.y - known.y, computed.z - known.z});
    }
    return residuals;
}

} // namespace

T47CalculationResult LegacyT47ParameterAlgorithm::Calculate(const T47CalculationRequest& request)
{
    return Guarded<T47CalculationResult>([&] {
        double meridian = 0;
        Require(ReadCentralMeridian(request.centralMeridianText, meridian),
                "invalid central meridian");
        std::vector<T47ControlPoint> points;
        std::ranges::copy_if(request.points, std::back_inserter(points), &T47ControlPoint::enabled);
        std::vector<PointPair> given;
        for (const auto& point : points)
            given.push_back(GivenCoordinates(point, request));
        const int zone = SourceZone(given, request);
        const auto pairs = WorkingPairs(std::move(given), request, meridian, zone);

        auto set = FitSet(pairs, request);
        SetZoneNumber(set, zone);
        set.centralMeridianText = StoredMeridianText(request.centralMeridianText, meridian);
        set.projectionHeight = request.projectionHeight;
        set.computed = true;
        return T47CalculationResult{
            .success = true,
            .parameters = set,
            .residuals = Residuals(set, WorkingKind(request), points, pairs),
            .pointCount = static_cast<int>(request.points.size()),
            .usedPointCount = static_cast<int>(points.size()),
            .message = "points=" + std::to_string(points.size()) + ",model=" + set.modelIdentifier};
    });
}

T47TransformResult LegacyT47ParameterAlgorithm::Transform(const T47TransformRequest& request)
{
    const T47Transformer transformer(request.parameters, request.sourceKind, request.targetKind,
                                     request.inverse);
    UCoordinatePoint point;
    if (const char* fault = transformer.Transform(request.point, point))
        return Failed<T47TransformResult>(fault);
    return {true, point.x, point.y, point.z,
            (request.inverse ? "inverse,model=" : "forward,model=") +
                request.parameters.modelIdentifier};
}

} // namespace JqAlgorithm
