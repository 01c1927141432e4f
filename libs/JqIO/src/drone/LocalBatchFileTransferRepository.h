#pragma once

#include "drone/BatchFileTransferRecords.h"
#include "jobs/Progress.h"

namespace JqIO {

/// Gathers the files of one type from a folder tree into one flat folder, never replacing a file.
class LocalBatchFileTransferRepository {
public:
    /// Throws when the folders don't allow a start. A file that fails never stops the others;
    /// after a cancel those not yet done count as skipped.
    static JqDomain::BatchFileTransferResult
    TransferFiles(const JqDomain::BatchFileTransferRequest& request,
                  const JqShared::ProgressCallback& progress,
                  const JqShared::CancelCallback& canceled);
};

} // namespace JqIO
