#pragma once

#include "drone/BatchFileTransferRecords.h"
#include "jobs/Progress.h"

namespace JqIO {

class IBatchFileTransferRepository {
public:
    virtual ~IBatchFileTransferRepository() = default;

    /// Throws when the folders don't allow a start. A file that fails never stops the others;
    /// after a cancel those not yet done count as skipped.
    virtual JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const = 0;
};

/// Gathers the files of one type from a folder tree into one flat folder, never replacing a file.
/// Holds no state: any thread may use it.
class LocalBatchFileTransferRepository final : public IBatchFileTransferRepository {
public:
    JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled) const override;
};

} // namespace JqIO
