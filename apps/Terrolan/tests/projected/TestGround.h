#pragma once

#include "TestFiles.h"
#include "raster/RasterPackageWorkflow.h"
#include "raster/TestRaster.h"

#include <gmock/gmock.h>

namespace JqTest {

// With the zone number in front, where floats have steps of 4 m.
inline constexpr double West = 39500000;
inline constexpr double North = 4400000;

/// 200 m x 200 m from (West, North); `height` takes the metres east and south of that corner.
inline TestRaster surfaceModel(std::function<double(double east, double south)> height)
{
    TestRaster raster;
    raster.width = raster.height = 200;
    raster.bands = 1;
    raster.type = GDT_Float32;
    raster.geoTransform = {West, 1, 0, North, 0, -1};
    raster.epsg = 4527;
    raster.noData = -9999;
    raster.value = [=](int x, int y, int) { return height(x + 0.5, y + 0.5); };
    return raster;
}

inline TestRaster flatModel(double height)
{
    return surfaceModel([=](double, double) { return height; });
}

using Rgba = std::array<int, 4>;

/// The same ground in pixels of 0.5 m.
inline TestRaster orthophoto(std::function<Rgba(int x, int y)> color)
{
    TestRaster raster;
    raster.width = raster.height = 400;
    raster.geoTransform = {West, 0.5, 0, North, 0, -0.5};
    raster.epsg = 4527;
    raster.value = [=](int x, int y, int band) { return color(x, y)[band]; };
    return raster;
}

inline TestRaster plainPhoto(Rgba color)
{
    return orthophoto([=](int, int) { return color; });
}

inline std::string written(const TestRaster& raster, const std::string& path)
{
    raster.Write(path);
    return path;
}

inline std::string packed(const TestRaster& raster, const std::string& path)
{
    EXPECT_TRUE(DeVozWorkflow::RasterPackageWorkflow()
                    .Build({written(raster, path + ".tif"), path, true})
                    .success);
    return path;
}

} // namespace JqTest
