#pragma once

#include "raster/TestRaster.h"

#include <string>
#include <vector>

namespace JqTest {

/// A picture of one colour, stored in one of the ways that scanners, cameras and satellites have.
struct ColourCase {
    std::string name;
    std::array<int, 3> colour;
    /// Fills a raster that is placed already.
    std::function<void(TestRaster raster, const std::string& path)> write;
};

inline std::vector<ColourCase> ColourCases()
{
    const auto bands = [](std::array<int, 3> values) {
        return [values](int, int, int band) { return double(values[band]); };
    };
    const auto write = [=](GDALDataType type, std::array<int, 3> values) {
        return [=](TestRaster raster, const std::string& path) {
            raster.type = type;
            raster.value = bands(values);
            raster.Write(path);
        };
    };
    return {
        {"11 of 16 bits", {149, 87, 37}, write(GDT_UInt16, {1200, 700, 300})},
        {"a palette",
         {250, 120, 20},
         [](TestRaster raster, const std::string& path) {
             raster.bands = 1;
             raster.value = [](int, int, int) { return 3; };
             GDALColorTable table;
             const GDALColorEntry entry{250, 120, 20, 255};
             table.SetColorEntry(3, &entry);
             raster.Write(path)->GetRasterBand(1)->SetColorTable(&table);
         }},
        {"blue, green, red",
         {200, 100, 30},
         [=](TestRaster raster, const std::string& path) {
             raster.value = bands({30, 100, 200});
             const auto file = raster.Write(path);
             file->GetRasterBand(1)->SetColorInterpretation(GCI_BlueBand);
             file->GetRasterBand(3)->SetColorInterpretation(GCI_RedBand);
         }},
        {"0 in one band, and 0 for no data",
         {0, 130, 90},
         [=](TestRaster raster, const std::string& path) {
             raster.noData = 0;
             raster.value = bands({0, 130, 90});
             raster.Write(path);
         }},
    };
}

} // namespace JqTest
