#pragma once

#include "coordinates/T47ParameterService.h"

namespace JqWorkflow {

class IT47ParameterWorkflow {
public:
    virtual ~IT47ParameterWorkflow() = default;
    virtual JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const = 0;
    virtual JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path) const = 0;
    virtual JqDomain::FileWriteResult
    SaveParameterFile(const JqDomain::T47ParameterSaveRequest& request) const = 0;
    virtual JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const = 0;
    virtual std::string Description() const = 0;
};

/// What windows call for T47 parameter sets; forwards to `JqService::T47ParameterService`.
class T47ParameterWorkflow final : public IT47ParameterWorkflow {
public:
    JqDomain::T47CalculationResult
    Calculate(const JqDomain::T47CalculationRequest& request) const override;
    JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path) const override;
    JqDomain::FileWriteResult
    SaveParameterFile(const JqDomain::T47ParameterSaveRequest& request) const override;
    JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const override;
    std::string Description() const override;

private:
    std::unique_ptr<JqService::IT47ParameterService> m_service =
        std::make_unique<JqService::T47ParameterService>();
};

} // namespace JqWorkflow
