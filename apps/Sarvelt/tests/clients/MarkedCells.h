#pragma once

#include "Errors.h"
#include "GdalDataset.h"
#include "coordinates/CoordinateRecords.h"
#include "files/SiblingPath.h"
#include "files/TextFile.h"
#include "raster/JdomPackageFile.h"

#include <QString>

#include <algorithm>
#include <cmath>

namespace JqTest {

/// What a picture or surface holds: its first band, and where that lies.
struct MarkedCells {
    int width, height;
    JqDomain::GeoTransform grid;
    std::string system, systemBeside; // in the .prj
    bool isPicture = true;
    std::vector<double> values{};

    /// The middle of what is whiter or higher than the rest.
    JqDomain::UCoordinatePoint mark() const
    {
        const double least = std::ranges::max(values) - (isPicture ? 100 : 1);
        double column = 0, row = 0, count = 0;
        for (std::size_t i = 0; i < values.size(); ++i) {
            if (values[i] > least) {
                column += double(i % width) + 0.5;
                row += double(i / width) + 0.5;
                ++count;
            }
        }
        column /= count;
        row /= count;
        return {grid[3] + column * grid[4] + row * grid[5],
                grid[0] + column * grid[1] + row * grid[2]};
    }

    /// How far a side's end lies off the straight.
    double turnInPixels() const { return std::abs(grid[4] / grid[5]) * std::max(width, height); }

    double at(double north, double east) const
    {
        const double column = std::floor((east - grid[0]) / grid[1]),
                     row = std::floor((north - grid[3]) / grid[5]);
        const bool isInside = column >= 0 && column < width && row >= 0 && row < height;
        return isInside ? values[std::size_t(row * width + column)] : 0;
    }
};

inline MarkedCells CellsIn(const QString& path)
{
    const auto raster = JqGdal::OpenRaster(path.toStdString());
    Require(raster, "no raster " + path);
    MarkedCells cells{.width = raster->GetRasterXSize(),
                      .height = raster->GetRasterYSize(),
                      .system = raster->GetProjectionRef(),
                      .isPicture = raster->GetRasterBand(1)->GetRasterDataType() == GDT_Byte};
    cells.systemBeside =
        JqIO::ReadFileBytes(JqIO::SiblingPath(path, ".prj")).value_or("").toStdString();
    raster->GetGeoTransform(cells.grid.data());
    cells.values.resize(std::size_t(cells.width) * cells.height);
    Require(raster->GetRasterBand(1)->RasterIO(GF_Read, 0, 0, cells.width, cells.height,
                                               cells.values.data(), cells.width, cells.height,
                                               GDT_Float64, 0, 0) == CE_None,
            "unreadable raster");
    if (const GDALColorTable* palette = raster->GetRasterBand(1)->GetColorTable())
        for (double& value : cells.values)
            value = palette->GetColorEntry(int(value))->c1;
    return cells;
}

inline MarkedCells CellsOf(const JqRaster::JdomPackageFile& package, int levelNumber)
{
    const auto& info = package.info();
    const auto& level = info.levels.at(levelNumber);
    MarkedCells cells{.width = int(level.width),
                      .height = int(level.height),
                      .grid = info.geoTransform,
                      .system = info.projectionWkt};
    cells.grid[1] *= level.scale;
    cells.grid[5] *= level.scale;
    cells.values.resize(level.width * level.height);
    JqRaster::RgbImage tile;
    for (int i = 0; i < int(level.tileCount); ++i) {
        const int column = i % int(level.tilesX), row = i / int(level.tilesX);
        package.ReadTileRgb(levelNumber, column, row, tile);
        for (unsigned y = 0; y < tile.height; ++y)
            for (unsigned x = 0; x < tile.width; ++x)
                cells.values[(row * info.tileSize + y) * level.width + column * info.tileSize + x] =
                    tile.Row(y)[3 * x];
    }
    return cells;
}

} // namespace JqTest
