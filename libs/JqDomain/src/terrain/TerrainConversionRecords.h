#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace JqDomain {

/// In the units of its coordinate system; x is east.
struct GeoBounds {
    double minX = 0;
    double maxX = 0;
    double minY = 0;
    double maxY = 0;

    bool isValid() const { return maxX > minX && maxY > minY; }
};

enum class TerrainDataType : std::int32_t { Float32, Int16Scaled };
enum class TerrainCompression : std::int32_t { None, LZ4, Zlib, Zstd };
enum class ProjectionTransformMode : std::int32_t { None, StandardProjection, T47Parameters };

enum class TerrainConversionStage : std::int32_t {
    SourceInspection,
    SpatialReference,
    LevelPlanning,
    FinestLevelTiles,
    ParentLevels,
    PackageWriting,
    Report,
};

struct TifSourceInspectionResult {
    bool fileExists = false;
    bool tfwExists = false;
    bool tfwValid = false;
    bool rasterSizeValid = false;
    bool hasSpatialReference = false;
    bool standardProjection = false;
    bool centralMeridianDetected = false;
    std::string filePath;
    std::string tfwPath; // the world file that was looked for
    std::int64_t sizeBytes = 0;
    int rasterWidth = 0;
    int rasterHeight = 0;
    int epsgCode = 0;
    double centralMeridian = 0;
    int coordinateKind = 0; // 0 not identified, 1 geographic, 2 projected
    bool geoTransformValid = false;
    std::array<double, 6> geoTransform = {}; // as in a world file, not in GDAL's order
    GeoBounds extent;
    bool isInDeclaredArea = true; // false: the system is in use elsewhere on Earth
    int recommendedMaxLod = -1;   // -1: none
    std::string coordinateSystemName;
    std::string projectionMethod;
    std::string coordinateSystem; // one line
    std::string gdalInspection;
    std::string metadataIssue;
    std::string sourceSummary;
};

struct TifToJqtConversionRequest {
    std::string sourceTifPath;
    std::string targetPath;
    bool overwriteExisting = false;
    int tileSampleCount = 33; // along a tile's edge
    int minLod = 0;
    int maxLod = -1; // negative: the recommended level
    TerrainDataType dataType = TerrainDataType::Float32;
    TerrainCompression compression = TerrainCompression::None;
    std::string targetProfile = "global-geodetic";
    std::string workspaceDirectory; // empty: the target's folder
    ProjectionTransformMode projectionTransformMode = ProjectionTransformMode::None;
    std::string t47ParameterFilePath;
    bool fineEncoding = false;
};

struct TerrainConversionStageResult {
    TerrainConversionStage stage = TerrainConversionStage::SourceInspection;
    bool ready = false;
    bool completed = false;
    std::string message;
};

struct [[nodiscard]] TifToJqtConversionResult {
    bool success = false;
    bool sourceValidated = false;
    bool sourceMetadataReady = false;
    bool workspaceReady = false;
    bool reportWritten = false;
    bool skeletonOnly = true; // until a conversion completes
    std::string sourcePath;
    std::string targetPath;
    std::uint64_t targetFileSizeBytes = 0;
    double targetToSourceSizeRatio = 0;
    TerrainCompression compression = TerrainCompression::None; // the one that was used
    TifSourceInspectionResult sourceInspection;
    int minLod = 0;
    int maxLod = -1;
    std::string workspaceDirectory;
    std::string metaDirectory;
    std::string tilesDirectory;
    std::string reportDirectory;
    std::string reportPath;
    std::vector<TerrainConversionStageResult> stageResults;
    std::string message;
};

} // namespace JqDomain
