#pragma once

#include "raster/RasterPackageProcessor.h"

#include <memory>

namespace DeVozService {

class IRasterPackageService {
public:
    virtual ~IRasterPackageService() = default;
    virtual JqDomain::RasterPackageSourceInfo InspectSource(const std::string& path) const = 0;
    virtual JqDomain::RasterPackageConversionResult
    Build(const JqDomain::RasterPackageConversionRequest& request,
          JqDomain::RasterPackageProgressCallback progress,
          JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::RasterPackageInfo InspectPackage(const std::string& path) const = 0;
};

/// Orthophotos into .jdom pyramids.
class RasterPackageService final : public IRasterPackageService {
public:
    JqDomain::RasterPackageSourceInfo InspectSource(const std::string& path) const override;
    JqDomain::RasterPackageConversionResult
    Build(const JqDomain::RasterPackageConversionRequest& request,
          JqDomain::RasterPackageProgressCallback progress,
          JqShared::CancelCallback canceled) const override;
    JqDomain::RasterPackageInfo InspectPackage(const std::string& path) const override;

private:
    std::unique_ptr<DeVozIO::IRasterPackageProcessor> m_processor =
        std::make_unique<DeVozIO::RasterPackageProcessor>();
};

} // namespace DeVozService
