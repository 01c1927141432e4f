#pragma once

#include "coordinates/T47Records.h"

#include <cmath>

namespace JqAlgorithm {

/// Whether a fit changes lengths by some ten times what projections and projection heights do. Two
/// points fit at any scale, so nothing else would show a wrong one.
inline bool StretchesLengths(const JqDomain::PlaneFitParameters& fit)
{
    constexpr double largestChange = 0.01;
    return std::abs(fit.Km - 1) > largestChange;
}

/// The only one there is, whatever its name says: computes and applies T47 parameter sets.
class LegacyT47ParameterAlgorithm {
public:
    /// Fits a set to the request's enabled points; reads no file. Never throws: a point outside
    /// the zone gives a failure with the projection's sentence.
    static JqDomain::T47CalculationResult Calculate(const JqDomain::T47CalculationRequest& request);

    /// Throws the projection's sentence; other failures are in the result.
    static JqDomain::T47TransformResult Transform(const JqDomain::T47TransformRequest& request);
};

} // namespace JqAlgorithm
