#pragma once

#include "FileWriteResult.h"
#include "coordinates/T47Records.h"

#include <memory>

namespace JqAlgorithm {
class ILegacyT47ParameterAlgorithm;
}
namespace JqIO {
class IT47ControlPointRepository;
class IT47ParameterFileRepository;
} // namespace JqIO

namespace JqService {

class IT47ParameterService {
public:
    virtual ~IT47ParameterService() = default;

    /// A request without an enabled point takes those of its file, or the default ones.
    virtual JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const = 0;
    virtual JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path) const = 0;
    virtual JqDomain::FileWriteResult
    SaveParameterFile(const JqDomain::T47ParameterSaveRequest& request) const = 0;
    virtual JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const = 0;
};

/// Computes, loads, saves and applies T47 parameter sets. Failures are in the results; nothing is
/// thrown. For many points use `JqAlgorithm::T47Transformer`.
class T47ParameterService final : public IT47ParameterService {
public:
    T47ParameterService();
    ~T47ParameterService() override;

    JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const override;
    JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path) const override;
    JqDomain::FileWriteResult
    SaveParameterFile(const JqDomain::T47ParameterSaveRequest& request) const override;
    JqDomain::FileWriteResult SaveParameterFile(const std::string& path,
                                                const JqDomain::T47ParameterSet& set) const;
    JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const override;

private:
    std::unique_ptr<JqAlgorithm::ILegacyT47ParameterAlgorithm> m_algorithm;
    std::unique_ptr<JqIO::IT47ControlPointRepository> m_controlPoints;
    std::unique_ptr<JqIO::IT47ParameterFileRepository> m_parameterFiles;
};

} // namespace JqService
