#pragma once

#include "GdalSetup.h"

#include <gdal_priv.h>
#include <ogr_spatialref.h>

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace JqTest {

/// A made-up GeoTIFF, for tests and benchmarks. Whoever includes this links JqGdal.
struct TestRaster {
    int width = 64;
    int height = 64;
    int bands = 3;
    GDALDataType type = GDT_Byte;
    std::array<double, 6> geoTransform{500000, 0.5, 0, 3400000, 0, -0.5};
    int epsg = 4548; // CGCS2000, central meridian 117°; 0 for none
    std::optional<double> noData;
    std::vector<const char*> options;
    /// Bands count from 0.
    std::function<double(int x, int y, int band)> value = [](int, int, int) { return 0.0; };

    /// The dataset stays open while the result is held.
    GDALDatasetUniquePtr Write(const std::string& path) const
    {
        JqGdal::InitializeGdalOnce();
        auto optionList = options;
        optionList.push_back(nullptr);
        GDALDatasetUniquePtr dataset(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
            path.c_str(), width, height, bands, type, const_cast<char**>(optionList.data())));
        if (!dataset)
            throw std::runtime_error(CPLGetLastErrorMsg());
        dataset->SetGeoTransform(std::array(geoTransform).data());
        if (OGRSpatialReference system; epsg && system.importFromEPSG(epsg) == OGRERR_NONE)
            dataset->SetSpatialRef(&system);
        for (int band = 1; noData && band <= bands; ++band)
            dataset->GetRasterBand(band)->SetNoDataValue(*noData);

        std::vector<double> row(std::size_t(width) * bands);
        for (int y = 0; y < height; ++y) {
            for (int i = 0; i < width * bands; ++i)
                row[i] = value(i % width, y, i / width);
            if (dataset->RasterIO(GF_Write, 0, y, width, 1, row.data(), width, 1, GDT_Float64,
                                  bands, nullptr, 0, 0, 0, nullptr) != CE_None)
                throw std::runtime_error(CPLGetLastErrorMsg());
        }
        return dataset;
    }
};

/// A grid of square pixels that is turned counter-clockwise about its first corner.
inline std::array<double, 6> TurnedGrid(double east, double north, double pixel, double degrees)
{
    const double along = pixel * std::cos(degrees * M_PI / 180);
    const double across = pixel * std::sin(degrees * M_PI / 180);
    return {east, along, across, north, across, -along};
}

/// Fields with some grain: packs about as well as an aerial picture.
inline double Landscape(int x, int y, int band)
{
    const unsigned field = (x / 310 * 7919u + y / 170 * 104729u) * (band + 3) % 150;
    const unsigned grain = (x / 2 * 2654435761u ^ y / 2 * 2246822519u) * 2654435761u >> 27;
    return 40 + field + grain;
}

} // namespace JqTest
