#pragma once

#include "vector/KmlImportService.h"

namespace DeVozWorkflow {

/// One import of a KML file.
class KmlImportWorkflow {
public:
    JqDomain::KmlImportResult Import(const JqDomain::KmlImportRequest& request) const;

private:
    std::unique_ptr<DeVozService::IKmlImportService> m_service =
        std::make_unique<DeVozService::KmlImportService>();
};

} // namespace DeVozWorkflow
