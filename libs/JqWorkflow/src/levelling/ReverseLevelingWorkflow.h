#pragma once

#include "levelling/ReverseLevelingService.h"

namespace JqWorkflow {

class IReverseLevelingWorkflow {
public:
    virtual ~IReverseLevelingWorkflow() = default;
    virtual JqDomain::SegmentImportResult ImportSegments(const std::string& workbookPath) const = 0;
    virtual std::string CheckRequest(const JqDomain::ReverseLevelingRequest& request) const = 0;
    virtual JqDomain::ReverseLevelingResult
    Generate(const JqDomain::ReverseLevelingRequest& request) const = 0;
};

/// What the reverse-levelling window calls, made for one run; forwards to
/// `JqService::ReverseLevelingService`.
class ReverseLevelingWorkflow final : public IReverseLevelingWorkflow {
public:
    JqDomain::SegmentImportResult ImportSegments(const std::string& workbookPath) const override;
    std::string CheckRequest(const JqDomain::ReverseLevelingRequest& request) const override;
    JqDomain::ReverseLevelingResult
    Generate(const JqDomain::ReverseLevelingRequest& request) const override;

private:
    std::unique_ptr<JqService::IReverseLevelingService> m_service =
        std::make_unique<JqService::ReverseLevelingService>();
};

} // namespace JqWorkflow
