#pragma once

#include "Errors.h"
#include "coordinates/CoordinateRecords.h"

#include <proj.h>

#include <memory>

namespace JqTest {

using JqDomain::UCoordinatePoint;

/// The independent reference: a PROJ pipeline. Each of its steps keeps our order and units.
class Reference {
public:
    explicit Reference(const std::string& steps)
        : m_pipeline(proj_create(nullptr, ("+proj=pipeline " + steps).c_str()), proj_destroy)
    {
        Require(m_pipeline, steps);
    }

    UCoordinatePoint operator()(const UCoordinatePoint& p) const
    {
        const auto result = proj_trans(m_pipeline.get(), PJ_FWD, proj_coord(p.x, p.y, p.z, 0));
        return {result.xyz.x, result.xyz.y, result.xyz.z};
    }

    static inline const std::string Swap = " +step +proj=axisswap +order=2,1 ";
    static inline const std::string FromDegrees =
        Swap + "+step +proj=unitconvert +xy_in=deg +xy_out=rad ";
    static inline const std::string Cgcs2000 = " +a=6378137 +rf=298.257222101 ";

private:
    std::unique_ptr<PJ, decltype(&proj_destroy)> m_pipeline;
};

} // namespace JqTest
