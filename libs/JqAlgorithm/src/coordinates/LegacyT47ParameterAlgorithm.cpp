#include "coordinates/LegacyT47ParameterAlgorithm.h"

#include "Errors.h"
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

std::vector<PointPair> WorkingPairs(const std::vector<T47ControlPoint>& points,
                                    const T47CalculationRequest& request, double meridian)
{
    const auto plane = [&] {
        Require(TrimAsciiWhitespace(request.centralMeridianText) != UnsetCentralMeridianText,
                MissingMeridianMessage);
        return MakeGaussProjectionSettings(meridian, request.projectionHeight);
    };
    const CoordinateKindConverter source(SourceKind(request), WorkingKind(request), {}, plane);
    const CoordinateKindConverter target(request.targetKind, WorkingKind(request), {}, plane);
    std::vector<PointPair> pairs;
    for (const auto& point : points) {
        const auto given = GivenCoordinates(point, request);
        pairs.push_back({Converted(source, given.source, SourceKind(request)),
                         Converted(target, given.target, request.targetKind)});
    }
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
        return MakeSevenParameterSet(*seven);
    }
    const auto fit = FitPlaneAndHeight(pairs, request.heightFittingType);
    Require(fit, "calculation failed");
    return MakeFourParameterSet(*fit);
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
        const auto pairs = WorkingPairs(points, request, meridian);

        auto set = FitSet(pairs, request);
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
