#pragma once

#include "raster/RasterGeometry.h"

#include <cstdint>
#include <functional>
#include <string>

namespace JqDomain {

struct RasterPackageConversionRequest {
    std::string source;
    std::string target;
    bool overwrite = false;
    int tileSize = 512;
    int quality = 92; // JPEG quality of the finest level, 50 to 100
};

struct RasterPackageConversionProgress {
    enum Stage { Inspecting, FinestLevel, ParentLevels, Committing, Done };

    int stage = Inspecting;
    int percentage = 0;
    std::uint64_t completedTileCount = 0;
    std::uint64_t totalTileCount = 0;
    int activeLevel = 0;
    std::string message;
};

using RasterPackageProgressCallback = std::function<void(const RasterPackageConversionProgress&)>;

/// Of a refused source, the fields that were read before the refusal are filled.
struct RasterPackageSourceInfo {
    bool valid = false;
    bool northUp = false;
    bool hasHoles = false; // a mask, alpha or nodata, all of which a package ignores
    std::string path;
    std::int64_t fileSize = -1;
    int width = 0;
    int height = 0;
    int bandCount = 0;
    int epsg = 0; // 0 when unknown
    int levelCount = 0;
    GeoTransform geoTransform = DefaultGeoTransform;
    MapExtent extent;
    std::string projectionWkt;
    std::string srsName;
    std::string dataTypeName;
    std::string message;
};

struct RasterPackageInfo {
    bool valid = false;
    bool verified = false; // header and directories; a tile is checked when it is read
    bool versionSupported = false;
    std::string path;
    std::uint32_t version = 0;
    std::uint32_t tileSize = 0;
    std::uint64_t fileSize = 0;
    std::uint64_t width = 0;
    std::uint64_t height = 0;
    std::uint64_t tileCount = 0;
    int levelCount = 0;
    GeoTransform geoTransform = DefaultGeoTransform;
    MapExtent extent;
    std::string projectionWkt;
    std::string message;
};

struct [[nodiscard]] RasterPackageConversionResult {
    bool success = false;
    bool canceled = false;
    std::string source;
    std::string target;
    std::uint64_t fileSizeBytes = 0;
    double compressionRatio = 0; // package size over source size
    RasterPackageSourceInfo sourceInfo;
    RasterPackageInfo packageInfo;
    std::string message;
};

} // namespace JqDomain
