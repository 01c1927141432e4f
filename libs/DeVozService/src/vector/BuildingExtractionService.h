#pragma once

#include "jobs/Progress.h"
#include "vector/BuildingRecords.h"

namespace DeVozService {

/// Building outlines and walls from a surface model in metres, and their DXF file when the request
/// names one. Both callbacks run on the calling thread.
class BuildingExtractionService {
public:
    static JqDomain::BuildingExtractionResult
    Extract(const JqDomain::BuildingExtractionRequest& request,
            JqDomain::BuildingProgressCallback progress = {},
            JqShared::CancelCallback canceled = {});
};

} // namespace DeVozService
