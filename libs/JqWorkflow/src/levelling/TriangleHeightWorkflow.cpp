#include "levelling/TriangleHeightWorkflow.h"

namespace JqWorkflow {

using namespace JqDomain;

TriangleHeightSingleResult
TriangleHeightWorkflow::ComputeSingle(const TriangleHeightSingleRequest& request) const
{
    return m_service->ComputeSingle(request);
}

HvsConversionResult TriangleHeightWorkflow::ConvertGt3ToHvs(const InputOutputPaths& paths) const
{
    return m_service->ConvertGt3ToHvs(paths);
}

CalculationDataResult
TriangleHeightWorkflow::ConvertHvsToCalculationData(const TriangleHeightFileRequest& request) const
{
    return m_service->ConvertHvsToCalculationData(request);
}

SegmentCalculationResult
TriangleHeightWorkflow::CalculateTriangleHeights(const TriangleHeightFileRequest& request) const
{
    return m_service->CalculateTriangleHeights(request);
}

ServiceRunResult TriangleHeightWorkflow::WriteObservationBook(const InputOutputPaths& paths) const
{
    return m_service->WriteObservationBook(paths);
}

RoundTripBookResult TriangleHeightWorkflow::CreateRoundTripBook(const InputOutputPaths& paths) const
{
    return m_service->CreateRoundTripBook(paths);
}

ServiceRunResult TriangleHeightWorkflow::CreateOneWayBook(const InputOutputPaths& paths) const
{
    return m_service->CreateOneWayBook(paths);
}

TriangleHeightBookResult
TriangleHeightWorkflow::CreateBookFromGt3(const TriangleHeightBookRequest& request) const
{
    return m_service->CreateBookFromGt3(request);
}

TriangleHeightBookResult
TriangleHeightWorkflow::CreateBookFromHvs(const TriangleHeightBookRequest& request) const
{
    return m_service->CreateBookFromHvs(request);
}

std::string TriangleHeightWorkflow::Description() const
{
    return "Jq 三角高程入口通过 JqWorkflow 串联";
}

} // namespace JqWorkflow
