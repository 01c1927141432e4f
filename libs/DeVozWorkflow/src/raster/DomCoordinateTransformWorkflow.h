#pragma once

#include "raster/DomCoordinateTransformService.h"

namespace DeVozWorkflow {

class IDomCoordinateTransformWorkflow {
public:
    virtual ~IDomCoordinateTransformWorkflow() = default;
    virtual JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress, JqShared::CancelCallback canceled) const = 0;
    virtual std::string Description() const = 0;
};

/// One run of moving a raster into the plane of a T47 set, on the thread that calls it.
class DomCoordinateTransformWorkflow final : public IDomCoordinateTransformWorkflow {
public:
    JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress = {},
              JqShared::CancelCallback canceled = {}) const override;
    std::string Description() const override;

private:
    std::unique_ptr<DeVozService::IDomCoordinateTransformService> m_service =
        std::make_unique<DeVozService::DomCoordinateTransformService>();
};

} // namespace DeVozWorkflow
