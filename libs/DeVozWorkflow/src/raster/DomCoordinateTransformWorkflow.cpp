#include "raster/DomCoordinateTransformWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

DomCoordinateTransformResult
DomCoordinateTransformWorkflow::Transform(const DomCoordinateTransformRequest& request,
                                          DomProgressCallback progress,
                                          JqShared::CancelCallback canceled) const
{
    return m_service->Transform(request, std::move(progress), std::move(canceled));
}

std::string DomCoordinateTransformWorkflow::Description() const
{
    return "Drusket DOM 坐标转换入口通过 DeVozWorkflow 串联";
}

} // namespace DeVozWorkflow
