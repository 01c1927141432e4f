#include "coordinates/DeformationCalculator.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/MeridianSide.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/ProjectionDeformation.h"
#include "text/AngleText.h"

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::Attempt;

namespace {

/// Throws for an easting such as 39589347, whose zone number would pass for a distance.
const UCoordinatePoint& WithoutZone(const UCoordinatePoint& point)
{
    Require(ZoneNumber(point.y) == 0, "东坐标带有带号，请去掉最前面的两位");
    return point;
}

/// Plane rows keep their place on any meridian, as long as it is that of both planes.
DeformationSettings WithBothMeridians(DeformationSettings settings)
{
    if (!settings.centralMeridian)
        settings.centralMeridian = settings.sourceMeridian;
    if (!settings.centralMeridian && settings.sourceKind == CoordinateKind::Plane)
        settings.centralMeridian = 0;
    if (!settings.sourceMeridian)
        settings.sourceMeridian = settings.centralMeridian;
    return settings;
}

} // namespace

std::optional<double> DeformationCalculator::Terms::Total() const
{
    return ellipsoid ? std::optional(*ellipsoid + height.value_or(0)) : std::nullopt;
}

bool DeformationCalculator::Terms::IsOverLimit() const
{
    return ellipsoid && height && std::abs(*Total()) > DeformationLimitCmPerKm;
}

DeformationCalculator::Plane::Plane(std::optional<double> centralMeridian, double projectionHeight)
{
    (void)Attempt(&m_error, [&] {
        Require(centralMeridian, MissingMeridianMessage);
        m_projector.emplace(MakeGaussProjectionSettings(*centralMeridian, projectionHeight));
    });
}

const GaussKrugerProjector* DeformationCalculator::Plane::operator->() const
{
    Require(m_projector, m_error);
    return &*m_projector;
}

DeformationCalculator::DeformationCalculator(const DeformationSettings& settings)
    : m_settings(settings),
      m_source(WithBothMeridians(settings).sourceMeridian, settings.sourceHeight),
      m_target(WithBothMeridians(settings).centralMeridian, settings.projectionHeight),
      m_meridianChanges(
          settings.sourceMeridian && settings.centralMeridian &&
          JqShared::CentralMeridiansDiffer(*settings.sourceMeridian, *settings.centralMeridian)),
      m_samePlane(!m_meridianChanges &&
                  std::abs(settings.sourceHeight - settings.projectionHeight) <= 1e-10)
{
    if (settings.reversal != SiteReversal::Nothing) {
        (void)Attempt(nullptr, [&] {
            const auto& set = settings.siteParameters;
            m_site.emplace(set, CoordinateKind::Plane, CoordinateKind::Plane,
                           LeadsBack(set, CoordinateKind::Plane, CoordinateKind::Geodetic));
        });
    }
}

DeformationCalculator::Terms DeformationCalculator::Deformation(const TextRow& row,
                                                                std::string* refusal) const
{
    Terms terms;
    const auto values = Read(row);
    if (!values)
        return terms;
    // Each term is kept when the next one fails.
    (void)Attempt(refusal, [&] {
        const double planeHeight = m_settings.projectionHeight;
        const auto point = Prepared(*values);
        if (values->given[2])
            terms.height = DeformationOnPlane(point, planeHeight).heightTerm;
        // Another height only scales the plane, but another meridian moves a point by its latitude.
        if (values->given[1] && (values->given[0] || !m_meridianChanges))
            terms.ellipsoid = DeformationOnPlane(Projected(point), planeHeight).ellipsoidTerm;
    });
    return terms;
}

std::optional<UCoordinatePoint> DeformationCalculator::ProjectedPoint(const TextRow& row,
                                                                      std::string* refusal) const
{
    const auto values = Read(row);
    UCoordinatePoint point;
    if (!values || !values->HasPosition() ||
        !Attempt(refusal, [&] { point = Projected(Prepared(*values)); }))
        return {};
    return point;
}

std::optional<UCoordinatePoint> DeformationCalculator::GeodeticPoint(const TextRow& row,
                                                                     std::string* refusal) const
{
    const auto values = Read(row, true);
    UCoordinatePoint point;
    if (!values || !values->HasPosition() || !Attempt(refusal, [&] {
            Require(!IsPlane() || m_settings.sourceMeridian, MissingMeridianMessage);
            point = IsPlane() ? m_source->Inverse(WithoutZone(values->point)) : Prepared(*values);
        }))
        return {};
    return point;
}

std::optional<DeformationCalculator::Values> DeformationCalculator::Read(const TextRow& row,
                                                                         bool anyHeight) const
{
    const CoordinateKind kind = m_settings.sourceKind;
    Values values;
    double* const numbers[] = {&values.point.x, &values.point.y, &values.point.z};
    for (std::size_t i = 0; i < 3 && i + 1 < row.size(); ++i) {
        const auto& cell = row[i + 1];
        const bool isAngle = i < 2 && kind == CoordinateKind::Geodetic;
        const auto value = isAngle ? ReadAngleCell(cell) : ReadNumberCell(cell);
        if (!value && !cell.empty() && !(i == 2 && anyHeight))
            return {};
        values.given[i] = value.has_value();
        *numbers[i] = value.value_or(0);
    }
    const bool complete =
        values.HasPosition() && (values.given[2] || kind != CoordinateKind::Geocentric);
    const bool mayLackValues = IsPlane() && m_settings.reversal == SiteReversal::Nothing;
    return complete || mayLackValues ? std::optional(values) : std::nullopt;
}

UCoordinatePoint DeformationCalculator::Prepared(const Values& values) const
{
    if (m_settings.sourceKind == CoordinateKind::Geocentric)
        return CartesianToGeodetic(values.point);
    if (!IsPlane() || m_settings.reversal == SiteReversal::Nothing)
        return values.point;
    UCoordinatePoint result;
    const char* fault = m_site ? m_site->Transform(values.point, result) : "invalid parameters";
    Require(!fault, ExplainT47Failure(fault ? fault : ""));
    if (m_settings.reversal == SiteReversal::Height)
        return {values.point.x, values.point.y, result.z};
    return result;
}

UCoordinatePoint DeformationCalculator::Projected(const UCoordinatePoint& prepared) const
{
    if (!IsPlane())
        return m_target->Forward(prepared);
    const auto& point = WithoutZone(prepared);
    return m_samePlane ? point : m_target->Forward(m_source->Inverse(point));
}

} // namespace JqAlgorithm
