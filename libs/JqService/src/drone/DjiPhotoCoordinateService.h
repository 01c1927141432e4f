#pragma once

#include "FileWriteResult.h"
#include "drone/DjiPhotoCoordinateRecords.h"
#include "jobs/Progress.h"

#include <span>

namespace JqService {

class IDjiPhotoCoordinateService {
public:
    virtual ~IDjiPhotoCoordinateService() = default;

    /// Starts only when every MRK file has a POS file of its own. The rows reach the listener in
    /// batches; a photo without a position gets a "WJ" row and an error line.
    virtual JqDomain::DjiPhotoCoordinateResult
    computePhotoCoordinates(const JqDomain::DjiPhotoCoordinateRequest& request,
                            const JqDomain::DjiPhotoRunListener& listener,
                            const JqShared::CancelCallback& canceled) const = 0;

    virtual JqDomain::FileWriteResult ExportCsv(const std::string& path,
                                                std::span<const JqDomain::DjiPhotoResultRow> rows,
                                                bool geodetic) const = 0;
};

/// Turns the post-processed trajectories of a drone survey into one position and attitude for
/// each photo. Failures are in the results; nothing is thrown. Any thread may use it.
class DjiPhotoCoordinateService final : public IDjiPhotoCoordinateService {
public:
    JqDomain::DjiPhotoCoordinateResult
    computePhotoCoordinates(const JqDomain::DjiPhotoCoordinateRequest& request,
                            const JqDomain::DjiPhotoRunListener& listener,
                            const JqShared::CancelCallback& canceled) const override;

    JqDomain::FileWriteResult ExportCsv(const std::string& path,
                                        std::span<const JqDomain::DjiPhotoResultRow> rows,
                                        bool geodetic) const override;
};

} // namespace JqService
