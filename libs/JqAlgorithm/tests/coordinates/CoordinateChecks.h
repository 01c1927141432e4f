#pragma once

#include "ErrorOf.h"
#include "Errors.h"
#include "coordinates/PointColumns.h"

#include <gtest/gtest.h>
#include <proj.h>

#include <memory>
#include <vector>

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

inline testing::AssertionResult Near(const UCoordinatePoint& a, const UCoordinatePoint& b,
                                     double tolerance)
{
    if (std::hypot(a.x - b.x, a.y - b.y, a.z - b.z) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << b.x << ", " << b.y << ", " << b.z << ") missed by "
                                       << a.x - b.x << ", " << a.y - b.y << ", " << a.z - b.z;
}

/// Latitude and longitude as lengths on a sphere, so that one tolerance serves all three values.
inline UCoordinatePoint InMetres(const UCoordinatePoint& geodetic)
{
    return {geodetic.x * 111320, geodetic.y * 111320, geodetic.z};
}

struct Columns {
    explicit Columns(const std::vector<UCoordinatePoint>& points)
    {
        for (const auto& point : points) {
            x.push_back(point.x);
            y.push_back(point.y);
            z.push_back(point.z);
        }
    }

    operator JqAlgorithm::PointColumns() { return {x, y, z}; }
    UCoordinatePoint operator[](std::size_t i) const { return {x[i], y[i], z[i]}; }

    std::vector<double> x, y, z;
};

} // namespace JqTest
