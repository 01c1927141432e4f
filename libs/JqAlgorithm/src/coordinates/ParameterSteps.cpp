#include "coordinates/ParameterSteps.h"

#include <limits>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

double Dot(const UCoordinatePoint& a, const UCoordinatePoint& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

/// The step is a copy, so the compiler knows that writing a point doesn't change it.
template <class Step>
void ApplyToEach(const Step step, PointColumns points)
{
    const std::size_t size = points.Size();
    for (std::size_t i = 0; i < size; ++i) {
        const auto result = step.Apply(UCoordinatePoint{points.x[i], points.y[i], points.z[i]});
        points.x[i] = result.x;
        points.y[i] = result.y;
        points.z[i] = result.z;
    }
}

} // namespace

double HeightCorrection(const PlaneFitParameters& fit, double north, double east)
{
    switch (fit.Type) {
    case HeightFittingType::Constant:
        return fit.a;
    case HeightFittingType::Plane:
        return fit.a * north + fit.b * east + fit.c;
    case HeightFittingType::Quadratic:
        return (fit.a * north + fit.c * east + fit.d) * north + (fit.b * east + fit.e) * east +
               fit.f;
    case HeightFittingType::Tgo:
        return fit.a + (fit.b * (north - fit.d) + fit.c * (east - fit.e)) / 1000;
    default:
        return std::numeric_limits<double>::quiet_NaN();
    }
}

PlaneFitStep::PlaneFitStep(const PlaneFitParameters& group, bool reverse)
    : m_group(group), m_reverse(reverse), m_scaledCos(group.Km * std::cos(group.Ra)),
      m_scaledSin(group.Km * std::sin(group.Ra))
{
}

UCoordinatePoint PlaneFitStep::Apply(const UCoordinatePoint& point) const
{
    const double north = m_group.CX + (m_scaledCos * point.x - m_scaledSin * point.y);
    const double east = m_group.CY + (m_scaledSin * point.x + m_scaledCos * point.y);
    const double correction =
        HeightCorrection(m_group, m_reverse ? north : point.x, m_reverse ? east : point.y);
    return {north, east, point.z + correction};
}

void PlaneFitStep::Apply(PointColumns points) const
{
    ApplyToEach(*this, points);
}

SevenParameterStep::SevenParameterStep(const T47SevenParameters& group, bool reverse)
    : m_shift{group.CX, group.CY, group.CZ}
{
    const double k = 1 + group.Km;
    const double rx = group.RX;
    const double ry = group.RY;
    const double rz = group.RZ;
    if (!reverse) {
        m_rows = {{{k, rz, -ry}, {-rz, k, rx}, {ry, -rx, k}}};
        return;
    }
    // The adjugate over the determinant.
    const double s = 1 / (k * (k * k + rx * rx + ry * ry + rz * rz));
    m_rows = {{{s * (k * k + rx * rx), s * (rx * ry - k * rz), s * (rx * rz + k * ry)},
               {s * (rx * ry + k * rz), s * (k * k + ry * ry), s * (ry * rz - k * rx)},
               {s * (rx * rz - k * ry), s * (ry * rz + k * rx), s * (k * k + rz * rz)}}};
    m_shift = {-Dot(m_rows[0], m_shift), -Dot(m_rows[1], m_shift), -Dot(m_rows[2], m_shift)};
}

UCoordinatePoint SevenParameterStep::Apply(const UCoordinatePoint& point) const
{
    return {m_shift.x + Dot(m_rows[0], point), m_shift.y + Dot(m_rows[1], point),
            m_shift.z + Dot(m_rows[2], point)};
}

void SevenParameterStep::Apply(PointColumns points) const
{
    ApplyToEach(*this, points);
}

} // namespace JqAlgorithm
