#include "vector/KmlImportWorkflow.h"

namespace DeVozWorkflow {

JqDomain::KmlImportResult KmlImportWorkflow::Import(const JqDomain::KmlImportRequest& request) const
{
    return m_service->Import(request);
}

} // namespace DeVozWorkflow
