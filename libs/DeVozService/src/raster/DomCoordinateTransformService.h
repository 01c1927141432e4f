#pragma once

#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "raster/DomCoordinateTransformer.h"

#include <memory>

namespace DeVozService {

class IDomCoordinateTransformService {
public:
    virtual ~IDomCoordinateTransformService() = default;
    virtual JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress, JqShared::CancelCallback canceled) const = 0;
};

/// Transforms one raster, reading the T47 file first unless the request brings its parameters.
class DomCoordinateTransformService final : public IDomCoordinateTransformService {
public:
    JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress,
              JqShared::CancelCallback canceled) const override;

private:
    std::unique_ptr<DeVozIO::IDomCoordinateTransformer> m_transformer =
        std::make_unique<DeVozIO::DomCoordinateTransformer>();
    std::unique_ptr<JqIO::IT47ParameterFileRepository> m_parameterFiles =
        std::make_unique<JqIO::MemoryT47ParameterFileRepository>();
};

} // namespace DeVozService
