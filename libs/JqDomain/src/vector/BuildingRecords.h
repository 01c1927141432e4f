#pragma once

#include "CoordinatePoint.h"

#include <functional>
#include <string>
#include <vector>

namespace JqDomain {

inline constexpr int DsmRasterSource = 2;

/// Coordinates are those of the surface model, x east.
struct BuildingExtractionRequest {
    int sourceKind = DsmRasterSource;
    std::string dsmPath;
    double heightThreshold = 2; // above the ground
    double minArea = 10;
    double simplifyTolerance = 0.3;
    std::vector<CoordinatePoint> polygon; // empty: the whole surface model
    std::string outputDxfPath;            // empty: no file
};

struct BuildingFootprint {
    std::vector<CoordinatePoint> outline; // the last vertex repeats the first
    double baseHeight = 0;                // both are the mean height above the ground
    double topHeight = 0;
    double area = 0;
    std::string code; // feature code of the map legend
};

struct WallSegment {
    CoordinatePoint start;
    CoordinatePoint end;
    double height = 0; // above the ground
};

struct BuildingExtractionProgress {
    int percent = 0;
    std::string message;
};

using BuildingProgressCallback = std::function<void(const BuildingExtractionProgress&)>;

struct [[nodiscard]] BuildingExtractionResult {
    bool success = false;
    bool canceled = false;
    std::vector<BuildingFootprint> buildings;
    std::vector<WallSegment> walls;
    int buildingCount = 0;
    int wallCount = 0;
    double pixelSize = 0;
    int windowWidth = 0;
    int windowHeight = 0;
    std::string dxfPath;
    std::string heightsNote; // for the user, of how the heights were read; mostly empty
    std::string message;
};

} // namespace JqDomain
