#pragma once

#include "drone/BatchFileTransferService.h"

namespace JqWorkflow {

class IBatchFileTransferWorkflow {
public:
    virtual ~IBatchFileTransferWorkflow() = default;
    virtual JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const = 0;
};

/// What a window calls to gather drone files; forwards to `JqService::BatchFileTransferService`.
class BatchFileTransferWorkflow final : public IBatchFileTransferWorkflow {
public:
    JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const override
    {
        return m_service->TransferFiles(request, progress, canceled);
    }

private:
    std::unique_ptr<JqService::IBatchFileTransferService> m_service =
        std::make_unique<JqService::BatchFileTransferService>();
};

} // namespace JqWorkflow
