#include "coordinates/T47Transformer.h"

#include "Errors.h"
#include "text/AngleText.h"

#include <algorithm>
#include <limits>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// The kind of coordinates in which the parameters act.
CoordinateKind WorkingKind(const T47ParameterSet& set)
{
    return IsGeocentricModel(set) ? CoordinateKind::Geocentric : CoordinateKind::Plane;
}

std::variant<PlaneFitStep, SevenParameterStep> ParameterStep(const T47ParameterSet& set,
                                                             bool inverse)
{
    if (IsGeocentricModel(set))
        return SevenParameterStep(set.parameters7, inverse);
    if (set.model == ConversionModel::SevenParameter)
        return SevenParameterStep(inverse ? set.parameters7f : set.parameters7, false);
    if (set.model == ConversionModel::FourParameter)
        return PlaneFitStep(inverse ? set.inverse : set.forward, inverse);
    return PlaneFitStep({}, false);
}

ZoneExtent SourceExtent(const T47ParameterSet& set)
{
    if (IsGeocentricModel(set) || set.model == ConversionModel::Cgcs2000)
        return {};
    const auto system = set.coordinateSystem.value_or(T47CoordinateSystemSettings());
    // Without a zone number, a fit between two planes needs no meridian.
    return ZoneExtent(system.includeZone ? CentralEasting(T47ProjectionSettings(set))
                                         : system.falseEasting);
}

/// Only what has yet to pass a datum shift belongs to the source ellipsoid.
EllipsoidParameters EllipsoidFor(const T47ParameterSet& set, bool beforeShift)
{
    if (!set.coordinateSystem)
        return {};
    const bool isSource = beforeShift && IsGeocentricModel(set);
    return isSource ? set.coordinateSystem->sourceEllipsoid : set.coordinateSystem->targetEllipsoid;
}

CoordinateKindConverter KindConverter(const T47ParameterSet& set, CoordinateKind from,
                                      CoordinateKind to, bool beforeShift)
{
    const EllipsoidParameters ellipsoid = EllipsoidFor(set, beforeShift);
    const auto plane = [&] {
        Require(HasCentralMeridian(set), MissingMeridianMessage);
        auto settings = T47ProjectionSettings(set);
        settings.ellipsoid = ellipsoid;
        return settings;
    };
    return {from, to, ellipsoid, plane};
}

} // namespace

bool IsGeocentricModel(const T47ParameterSet& set)
{
    return set.model == ConversionModel::SevenParameter &&
           set.sevenParameterSpace == SevenParameterSpace::Geocentric;
}

T47Transformer::T47Transformer(const T47ParameterSet& set, CoordinateKind sourceKind,
                               CoordinateKind targetKind, bool inverse)
    : m_inverse(inverse)
{
    if (!CanTransform(set))
        return;
    const auto working = WorkingKind(set);
    m_steps = Steps{KindConverter(set, sourceKind, working, !inverse), ParameterStep(set, inverse),
                    KindConverter(set, working, targetKind, inverse), SourceExtent(set)};
}

const char* T47Transformer::Transform(const UCoordinatePoint& point, UCoordinatePoint& result) const
{
    if (!m_steps)
        return "invalid parameters";
    if (!point.IsFinite())
        return "invalid input point";
    const auto given = m_steps->input.Apply(point);
    if (!given.IsFinite())
        return "invalid input point";
    auto moved =
        std::visit([&](const auto& step) { return step.Apply(given); }, m_steps->parameters);
    if (moved.IsFinite()) {
        const auto& [north, east, height] = m_inverse ? moved : given;
        if (!m_steps->plane.Contains(north, east))
            return OtherZoneMessage;
        moved = m_steps->output.Apply(moved);
    }
    if (!moved.IsFinite())
        return "invalid output point";
    result = moved;
    return nullptr;
}

std::size_t T47Transformer::TransformColumns(PointColumns points) const
{
    return TransformInPieces(points, [this](PointColumns piece) {
        if (!m_steps) {
            std::ranges::fill(piece.x, std::numeric_limits<double>::quiet_NaN());
            return;
        }
        m_steps->input.Apply(piece);
        if (!m_inverse)
            m_steps->plane.DropOthers(piece);
        std::visit([piece](const auto& step) { step.Apply(piece); }, m_steps->parameters);
        if (m_inverse)
            m_steps->plane.DropOthers(piece);
        m_steps->output.Apply(piece);
    });
}

bool CanTransform(const T47ParameterSet& set)
{
    return set.IsUsable() && !T47IdentifierOf(set.model).empty();
}

bool HasCentralMeridian(const T47ParameterSet& set)
{
    const auto text = JqShared::TrimAsciiWhitespace(set.centralMeridianText);
    return !text.empty() && text != UnsetCentralMeridianText;
}

bool NeedsProjection(const T47ParameterSet& set, CoordinateKind sourceKind,
                     CoordinateKind targetKind)
{
    const bool worksOnPlane = WorkingKind(set) == CoordinateKind::Plane;
    return (sourceKind == CoordinateKind::Plane) != worksOnPlane ||
           (targetKind == CoordinateKind::Plane) != worksOnPlane;
}

GaussProjectionSettings T47ProjectionSettings(const T47ParameterSet& set)
{
    double meridian = 0;
    Require(JqShared::ReadCentralMeridian(set.centralMeridianText, meridian),
            "T47 中央子午线格式无效");
    auto settings = MakeGaussProjectionSettings(meridian, set.projectionHeight);
    if (const auto& system = set.coordinateSystem) {
        settings.ellipsoid = system->targetEllipsoid;
        settings.zoneWidth = system->zoneWidth == 0 ? 3 : system->zoneWidth;
        settings.falseNorthing = system->falseNorthing;
        settings.falseEasting = system->falseEasting;
        settings.averageLatitude = system->averageLatitude;
        settings.scaleFactor = system->scaleFactor;
        settings.includeZone = system->includeZone;
        settings.northPositive = system->northPositive;
        settings.eastPositive = system->eastPositive;
    }
    return settings;
}

bool ApplyT47Transform(const T47ParameterSet& set, CoordinateKind sourceKind,
                       CoordinateKind targetKind, const UCoordinatePoint& point, bool inverse,
                       UCoordinatePoint& result)
{
    return T47Transformer(set, sourceKind, targetKind, inverse).Transform(point, result) == nullptr;
}

} // namespace JqAlgorithm
