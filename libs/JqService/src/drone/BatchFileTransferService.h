#pragma once

#include "drone/LocalBatchFileTransferRepository.h"

#include <memory>

namespace JqService {

class IBatchFileTransferService {
public:
    virtual ~IBatchFileTransferService() = default;
    virtual JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const = 0;
};

/// Gathers drone files of one type in one folder. Failures are in the result; nothing is thrown.
class BatchFileTransferService final : public IBatchFileTransferService {
public:
    JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const override
    {
        return Guarded<JqDomain::BatchFileTransferResult>(
            [&] { return m_files->TransferFiles(request, progress, canceled); });
    }

private:
    std::unique_ptr<JqIO::IBatchFileTransferRepository> m_files =
        std::make_unique<JqIO::LocalBatchFileTransferRepository>();
};

} // namespace JqService
