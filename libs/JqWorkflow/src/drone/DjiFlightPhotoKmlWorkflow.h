#pragma once

#include "drone/DjiFlightPhotoKmlService.h"

namespace JqWorkflow {

class IDjiFlightPhotoKmlWorkflow {
public:
    virtual ~IDjiFlightPhotoKmlWorkflow() = default;
    virtual JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const = 0;
};

/// What a window calls for the flights' KML; forwards to `JqService::DjiFlightPhotoKmlService`.
class DjiFlightPhotoKmlWorkflow final : public IDjiFlightPhotoKmlWorkflow {
public:
    JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const override
    {
        return m_service->WriteFlightPhotoKml(request);
    }

private:
    std::unique_ptr<JqService::IDjiFlightPhotoKmlService> m_service =
        std::make_unique<JqService::DjiFlightPhotoKmlService>();
};

} // namespace JqWorkflow
