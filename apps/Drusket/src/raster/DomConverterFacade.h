#pragma once

#include "coordinates/T47ParameterWorkflow.h"
#include "raster/DomCoordinateTransformWorkflow.h"

namespace Drusket {

/// All that the transform page and its tasks ask of the layers below. Each makes its own.
class DomConverterFacade {
public:
    JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress, JqShared::CancelCallback canceled) const
    {
        return m_rasters.Transform(request, std::move(progress), std::move(canceled));
    }

    JqDomain::T47ParameterFileResult LoadParameterFile(const std::string& path) const
    {
        return m_parameters.LoadParameterFile(path);
    }

private:
    DeVozWorkflow::DomCoordinateTransformWorkflow m_rasters;
    JqWorkflow::T47ParameterWorkflow m_parameters;
};

} // namespace Drusket
