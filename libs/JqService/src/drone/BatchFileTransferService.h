#pragma once

#include "drone/LocalBatchFileTransferRepository.h"

namespace JqService {

/// Gathers drone files of one type in one folder. Failures are in the result; nothing is thrown.
class BatchFileTransferService {
public:
    static JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled)
    {
        return Guarded<JqDomain::BatchFileTransferResult>([&] {
            return JqIO::LocalBatchFileTransferRepository::TransferFiles(request, progress,
                                                                         canceled);
        });
    }
};

} // namespace JqService
