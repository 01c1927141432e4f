#include "coordinates/T47ParameterWorkflow.h"

namespace JqWorkflow {

using namespace JqDomain;

T47CalculationResult T47ParameterWorkflow::Calculate(const T47CalculationRequest& request) const
{
    return m_service->Calculate(request);
}

T47ParameterFileResult T47ParameterWorkflow::LoadParameterFile(const std::string& path) const
{
    return m_service->LoadParameterFile(path);
}

FileWriteResult
T47ParameterWorkflow::SaveParameterFile(const T47ParameterSaveRequest& request) const
{
    return m_service->SaveParameterFile(request);
}

T47TransformResult T47ParameterWorkflow::Transform(const T47TransformRequest& request) const
{
    return m_service->Transform(request);
}

std::string T47ParameterWorkflow::Description() const
{
    return "Terrolan T47 参数入口通过 JqWorkflow 串联";
}

} // namespace JqWorkflow
