#pragma once

#include "exchange/HuacePointPairExportService.h"

namespace JqWorkflow {

class IHuacePointPairExportWorkflow {
public:
    virtual ~IHuacePointPairExportWorkflow() = default;
    virtual JqDomain::HuacePointPairExportResult
    Export(const JqDomain::HuacePointPairExportRequest& request) const = 0;
};

/// One run of the export.
class HuacePointPairExportWorkflow final : public IHuacePointPairExportWorkflow {
public:
    JqDomain::HuacePointPairExportResult
    Export(const JqDomain::HuacePointPairExportRequest& request) const override
    {
        return m_service->Export(request);
    }

private:
    std::unique_ptr<JqService::IHuacePointPairExportService> m_service =
        std::make_unique<JqService::HuacePointPairExportService>();
};

} // namespace JqWorkflow
