#pragma once

#include "coordinates/T47Records.h"

namespace JqAlgorithm {

class ILegacyT47ParameterAlgorithm {
public:
    virtual ~ILegacyT47ParameterAlgorithm() = default;

    /// Fits a set to the request's enabled points; reads no file. Never throws: a point outside
    /// the zone gives a failure with the projection's sentence.
    virtual JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const = 0;

    /// Throws the projection's sentence; other failures are in the result.
    virtual JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const = 0;
};

/// Computes and applies T47 parameter sets. Holds no state: any thread may use it.
class LegacyT47ParameterAlgorithm final : public ILegacyT47ParameterAlgorithm {
public:
    JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const override;
    JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const override;
};

} // namespace JqAlgorithm
