#pragma once

#include "FileWriteResult.h"
#include "coordinates/T47Records.h"

namespace JqService {

/// Computes, loads, saves and applies T47 parameter sets. Failures are in the results; nothing is
/// thrown. For many points use `JqAlgorithm::T47Transformer`.
class T47ParameterService {
public:
    /// A request without an enabled point takes those of its file, or the default ones.
    static JqDomain::T47CalculationResult Calculate(const JqDomain::T47CalculationRequest& request);
    static JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path);
    static JqDomain::FileWriteResult
    SaveParameterFile(const JqDomain::T47ParameterSaveRequest& request);
    static JqDomain::FileWriteResult SaveParameterFile(const std::string& path,
                                                       const JqDomain::T47ParameterSet& set);
    static JqDomain::T47TransformResult Transform(const JqDomain::T47TransformRequest& request);
};

} // namespace JqService
