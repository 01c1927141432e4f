#include "levelstore/MapUnits.h"

#include "Errors.h"
#include "GdalSpatialReference.h"
#include "raster/RasterFootprint.h"

namespace Terrolan {

void RequireMetres(const std::string& system, const JqDomain::GeoTransform& place, int width,
                   int height)
{
    const auto numbersSay = JqAlgorithm::LiesInDegrees(place, width, height);
    OGRSpatialReference known;
    const bool isInDegrees = JqGdal::ReadUntrustedSystem(system, known)
                                 ? known.IsGeographic() && numbersSay.value_or(true)
                                 : numbersSay.value_or(false);
    Require(!isInDegrees, "影像以经纬度（度）为坐标，平面视图和投影三维只显示投影坐标。"
                          "请先把它转换到高斯投影等投影坐标系");
}

} // namespace Terrolan
