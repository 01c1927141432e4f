#pragma once

#include "jobs/ParallelFor.h"
#include "jobs/Progress.h"
#include "raster/RasterPackageRecords.h"

namespace DeVozIO {

/// Packs a north-up 8-bit image into a .jdom pyramid. The package is the same byte for byte with
/// any number of threads; both callbacks run only on the caller's. Nothing is thrown, and a build
/// that fails or is cancelled leaves the target as it was.
class RasterPackageProcessor {
public:
    explicit RasterPackageProcessor(unsigned threads = JqShared::HardwareThreads())
        : m_threads(threads)
    {
    }

    JqDomain::RasterPackageSourceInfo InspectSource(const std::string& path) const;
    JqDomain::RasterPackageConversionResult
    Build(const JqDomain::RasterPackageConversionRequest& request,
          JqDomain::RasterPackageProgressCallback progress = {},
          JqShared::CancelCallback canceled = {}) const;
    JqDomain::RasterPackageInfo InspectPackage(const std::string& path) const;

private:
    unsigned m_threads;
};

} // namespace DeVozIO
