#include "coordinates/DeformationCalculator.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/PointTables.h"
#include "text/AngleText.h"

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::Attempt;

DeformationCalculator::Plane::Plane(double centralMeridian, double projectionHeight)
{
    (void)Attempt(&m_error, [&] {
        m_projector.emplace(MakeGaussProjectionSettings(centralMeridian, projectionHeight));
    });
}

const GaussKrugerProjector* DeformationCalculator::Plane::operator->() const
{
    Require(m_projector, m_error);
    return &*m_projector;
}

DeformationCalculator::DeformationCalculator(const DeformationSettings& settings)
    : m_settings(settings), m_source(settings.sourceMeridian.value_or(0), settings.sourceHeight),
      m_target(settings.centralMeridian, settings.projectionHeight),
      m_samePlane(!JqShared::CentralMeridiansDiffer(settings.sourceMeridian.value_or(0),
                                                    settings.centralMeridian) &&
                  std::abs(settings.sourceHeight - settings.projectionHeight) <= 1e-10)
{
    if (const auto& set = settings.reverseParameters) {
        (void)Attempt(nullptr, [&] {
            m_reverse.emplace(*set, CoordinateKind::Plane, CoordinateKind::Plane, true);
        });
    }
}

std::optional<UCoordinatePoint> DeformationCalculator::ProjectedPoint(const TextRow& row,
                                                                      std::string* refusal) const
{
    auto point = Read(row);
    if (!point || (row.size() > 3 && !row[3].empty() && !ReadNumberCell(row[3])))
        return {};
    if (m_settings.sourceKind == CoordinateKind::Plane) {
        point = Reversed(*point);
        if (m_samePlane)
            return point;
    }
    if (!Attempt(refusal, [&] { point = m_target->Forward(ToGeodetic(*point)); }))
        return {};
    return point;
}

std::optional<UCoordinatePoint> DeformationCalculator::GeodeticPoint(const TextRow& row) const
{
    auto point = Read(row);
    if (!point || (m_settings.sourceKind == CoordinateKind::Plane && !m_settings.sourceMeridian) ||
        !Attempt(nullptr, [&] { point = ToGeodetic(*point); }))
        return {};
    return point;
}

std::optional<UCoordinatePoint> DeformationCalculator::Read(const TextRow& row) const
{
    const auto read = ReadPoint(row, 1, {.kind = m_settings.sourceKind, .heightOptional = true});
    return read ? std::optional(read.point) : std::nullopt;
}

UCoordinatePoint DeformationCalculator::ToGeodetic(const UCoordinatePoint& point) const
{
    if (m_settings.sourceKind == CoordinateKind::Plane)
        return m_source->Inverse(point);
    return m_settings.sourceKind == CoordinateKind::Geocentric ? CartesianToGeodetic(point) : point;
}

/// A point that the parameters can't take back stays as it is.
UCoordinatePoint DeformationCalculator::Reversed(const UCoordinatePoint& point) const
{
    UCoordinatePoint result = point;
    if (m_reverse)
        (void)Attempt(nullptr, [&] { m_reverse->Transform(point, result); });
    return m_settings.reverseHeightOnly ? UCoordinatePoint{point.x, point.y, result.z} : result;
}

} // namespace JqAlgorithm
