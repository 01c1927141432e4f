#pragma once

#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"

#include <functional>
#include <string>

namespace JqDomain {

/// One orthophoto or elevation raster that is to move into the target plane of a T47 set.
struct DomCoordinateTransformRequest {
    std::string inputPath{};
    std::string outputPath{};  ///< its suffix selects the format
    std::string t47FilePath{}; ///< read unless `parametersLoaded`; without either, a plain copy
    T47ParameterSet parameters{};
    bool parametersLoaded = false;
    SourceCoordinates source{}; ///< without a meridian it has the set's
    bool overwrite = false;
    bool elevationMode = false; ///< the cells are heights, and are transformed too
};

struct [[nodiscard]] DomCoordinateTransformResult {
    bool success = false;
    bool canceled = false;
    bool inputFound = false;
    bool geoTransformFromDataset = false;
    bool geoTransformFromWorldFile = false;
    bool projectionFromPrjFile = false;
    bool targetProjectionBuilt = false;
    bool t47Applied = false;
    std::string inputPath{};
    std::string outputPath{};
    std::string worldFilePath{};
    std::string projectionFilePath{}; ///< empty when none was written
    int processedBlocks = 0;          ///< of 4096 x 4096 cells and one band; GeoTIFF only
    int totalBlocks = 0;
    std::string message{};
};

struct DomCoordinateTransformProgress {
    int percentage = 0; ///< of the whole run
    int completed = 0;  ///< blocks, or 0 to 100 within a step
    int total = 0;      ///< 0 when nothing is counted
    /// "prepare", "warp", "palette", "write", "create", "copy", "process" or "finish"
    std::string stage{};
    std::string message{};
};

using DomProgressCallback = std::function<void(const DomCoordinateTransformProgress&)>;

} // namespace JqDomain
