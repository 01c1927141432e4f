#include "coordinates/PlanePointDeformation.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/ProjectionDeformation.h"
#include "text/AngleText.h"

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::Attempt;

std::optional<double> PlanePointDeformation::Terms::Total() const
{
    return ellipsoid ? std::optional(*ellipsoid + height.value_or(0)) : std::nullopt;
}

bool PlanePointDeformation::Terms::IsOverLimit() const
{
    return ellipsoid && height && std::abs(*Total()) > DeformationLimitCmPerKm;
}

PlanePointDeformation::PlanePointDeformation(const Settings& settings) : m_settings(settings)
{
    double from = ReadAngleCell(settings.sourceMeridianText).value_or(0);
    double to = ReadAngleCell(settings.centralMeridianText).value_or(0);
    if (from == 0 || to == 0)
        from = to = from + to;
    m_meridiansDiffer = JqShared::CentralMeridiansDiffer(from, to);
    (void)Attempt(nullptr, [&] {
        m_source.emplace(MakeGaussProjectionSettings(from, 0));
        m_target.emplace(MakeGaussProjectionSettings(to, settings.projectionHeight));
    });
    if (settings.parameters)
        (void)Attempt(nullptr, [&] {
            m_reverse.emplace(*settings.parameters, CoordinateKind::Plane, CoordinateKind::Plane,
                              true);
        });
}

PlanePointDeformation::Terms PlanePointDeformation::Compute(const TextRow& cells) const
{
    const auto north = ReadNumberCell(cells[0]);
    const auto east = ReadNumberCell(cells[1]);
    const auto height = ReadNumberCell(cells[2]);
    if ((!east && !cells[1].empty()) || (!height && !cells[2].empty()))
        return {};
    UCoordinatePoint point{north.value_or(0), east.value_or(0), height.value_or(0)};
    if (m_settings.reverse != Reverse::Nothing &&
        (!north || (m_settings.parameters && !(east && TakeBack(point)))))
        return {};

    // Another height only scales the plane, but another meridian moves a point by its latitude.
    const bool placed = east && (north || !m_meridiansDiffer) && Reproject(point);
    const ProjectionDeformation both = DeformationOnPlane(point, m_settings.projectionHeight);
    return {placed ? std::optional(both.ellipsoidTerm) : std::nullopt,
            height ? std::optional(both.heightTerm) : std::nullopt};
}

bool PlanePointDeformation::TakeBack(UCoordinatePoint& point) const
{
    UCoordinatePoint result;
    bool done = false;
    (void)Attempt(nullptr, [&] { done = m_reverse && !m_reverse->Transform(point, result); });
    if (m_settings.reverse == Reverse::Height)
        point.z = result.z;
    else
        point = result;
    return done;
}

bool PlanePointDeformation::Reproject(UCoordinatePoint& point) const
{
    if (!m_meridiansDiffer && std::abs(m_settings.projectionHeight) <= 1e-10)
        return true;
    return m_target &&
           Attempt(nullptr, [&] { point.y = m_target->Forward(m_source->Inverse(point)).y; });
}

} // namespace JqAlgorithm
