#include "levelling/ReverseLevelingWorkflow.h"

namespace JqWorkflow {

using namespace JqDomain;

SegmentImportResult ReverseLevelingWorkflow::ImportSegments(const std::string& workbookPath) const
{
    return m_service->ImportSegments(workbookPath);
}

std::string ReverseLevelingWorkflow::CheckRequest(const ReverseLevelingRequest& request) const
{
    return m_service->CheckRequest(request);
}

ReverseLevelingResult ReverseLevelingWorkflow::Generate(const ReverseLevelingRequest& request) const
{
    return m_service->Generate(request);
}

} // namespace JqWorkflow
