#pragma once

#include "FileWriteResult.h"
#include "drone/DjiPhotoCoordinateRecords.h"
#include "jobs/Progress.h"

#include <span>

namespace JqService {

/// Turns the post-processed trajectories of a drone survey into one position and attitude for each
/// photo. Failures are in the results; nothing is thrown.
class DjiPhotoCoordinateService {
public:
    /// Starts only when every MRK file has a POS file of its own. The rows reach the listener in
    /// batches; a photo without a position gets a "WJ" row and an error line.
    static JqDomain::DjiPhotoCoordinateResult
    computePhotoCoordinates(const JqDomain::DjiPhotoCoordinateRequest& request,
                            const JqDomain::DjiPhotoRunListener& listener,
                            const JqShared::CancelCallback& canceled);

    static JqDomain::FileWriteResult ExportCsv(const std::string& path,
                                               std::span<const JqDomain::DjiPhotoResultRow> rows,
                                               bool geodetic);
};

} // namespace JqService
