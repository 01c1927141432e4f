#pragma once

#include "jobs/Progress.h"
#include "raster/DomCoordinateTransformRecords.h"

namespace DeVozService {

/// Transforms one raster, reading the T47 file first unless the request brings its parameters.
class DomCoordinateTransformService {
public:
    static JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress = {}, JqShared::CancelCallback canceled = {});
};

} // namespace DeVozService
