#include "levelstore/MapUnits.h"

#include "Errors.h"
#include "GdalSpatialReference.h"
#include "raster/RasterFootprint.h"

namespace Terrolan {

namespace {

/// An arc second, and as metres a third of a millimetre: no survey has such pixels.
constexpr double LargestPixelInDegrees = 3e-4;

bool LooksLikeDegrees(const JqDomain::GeoTransform& place, int width, int height)
{
    return JqDomain::MapExtent{-180, 180, -90, 90}.Contains(
               JqAlgorithm::GroundAround(place, {0, 0, width, height})) &&
           std::max(std::abs(place[1]), std::abs(place[5])) <= LargestPixelInDegrees;
}

} // namespace

void RequireMetres(const std::string& system, const JqDomain::GeoTransform& place, int width,
                   int height)
{
    OGRSpatialReference known;
    const bool inDegrees = JqGdal::ReadUntrustedSystem(system, known)
                               ? known.IsGeographic() != 0
                               : LooksLikeDegrees(place, width, height);
    Require(!inDegrees, "影像以经纬度（度）为坐标，平面视图和投影三维只显示投影坐标。"
                        "请先把它转换到高斯投影等投影坐标系");
}

} // namespace Terrolan
