#pragma once

#include "jobs/Progress.h"
#include "vector/BuildingRecords.h"

namespace DeVozService {

class IBuildingExtractionService {
public:
    virtual ~IBuildingExtractionService() = default;
    virtual JqDomain::BuildingExtractionResult
    Extract(const JqDomain::BuildingExtractionRequest& request,
            JqDomain::BuildingProgressCallback progress,
            JqShared::CancelCallback canceled) const = 0;
};

/// Building outlines and walls from a surface model in metres, and their DXF file when the request
/// names one. Both callbacks run on the calling thread.
class BuildingExtractionService final : public IBuildingExtractionService {
public:
    JqDomain::BuildingExtractionResult Extract(const JqDomain::BuildingExtractionRequest& request,
                                               JqDomain::BuildingProgressCallback progress,
                                               JqShared::CancelCallback canceled) const override;
};

} // namespace DeVozService
