#pragma once

#include "coordinates/PointColumns.h"

#include <array>

// The two steps that conversion parameters describe. Neither checks anything; both are immutable.
namespace JqAlgorithm {

/// H − h of the group's height model at a point of the source plane; NaN for an unknown model.
double HeightCorrection(const JqDomain::PlaneFitParameters& fit, double north, double east);

/// Four parameters and height model on (north, east, height).
class PlaneFitStep {
public:
    /// With `reverse`, `group` is a reverse group: its height model, a function of the source
    /// plane, is then taken at the result instead of the input.
    PlaneFitStep(const JqDomain::PlaneFitParameters& group, bool reverse);

    JqDomain::UCoordinatePoint Apply(const JqDomain::UCoordinatePoint& point) const;
    void Apply(PointColumns points) const;

private:
    JqDomain::PlaneFitParameters m_group;
    bool m_reverse;
    double m_scaledCos;
    double m_scaledSin;
};

/// The linear Bursa model with coordinate-frame rotations, or its exact reverse.
class SevenParameterStep {
public:
    SevenParameterStep(const JqDomain::T47SevenParameters& group, bool reverse);

    JqDomain::UCoordinatePoint Apply(const JqDomain::UCoordinatePoint& point) const;
    void Apply(PointColumns points) const;

private:
    std::array<JqDomain::UCoordinatePoint, 3> m_rows;
    JqDomain::UCoordinatePoint m_shift;
};

} // namespace JqAlgorithm
