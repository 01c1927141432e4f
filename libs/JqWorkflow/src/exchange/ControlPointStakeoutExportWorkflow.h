#pragma once

#include "exchange/ControlPointStakeoutExportService.h"

namespace JqWorkflow {

class IControlPointStakeoutExportWorkflow {
public:
    virtual ~IControlPointStakeoutExportWorkflow() = default;
    virtual JqDomain::ControlPointStakeoutExportResult
    Export(const JqDomain::InputOutputPaths& request) const = 0;
};

/// One run of the export.
class ControlPointStakeoutExportWorkflow final : public IControlPointStakeoutExportWorkflow {
public:
    JqDomain::ControlPointStakeoutExportResult
    Export(const JqDomain::InputOutputPaths& request) const override
    {
        return m_service->Export(request);
    }

private:
    std::unique_ptr<JqService::IControlPointStakeoutExportService> m_service =
        std::make_unique<JqService::ControlPointStakeoutExportService>();
};

} // namespace JqWorkflow
