#pragma once

#include "coordinates/T47Records.h"

namespace JqAlgorithm {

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
