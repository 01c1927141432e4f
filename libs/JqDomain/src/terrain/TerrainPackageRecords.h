#pragma once

#include "terrain/TerrainConversionRecords.h"

#include <cmath>
#include <compare>
#include <functional>
#include <limits>

namespace JqDomain {

/// The values of a request's `targetProfile`. Any other text counts as the last.
inline constexpr char PlanarLosslessProfile[] = "local-projected-lossless";
inline constexpr char PlanarDisplayProfile[] = "local-projected-display";
inline constexpr char GlobalGeodeticProfile[] = "global-geodetic";

/// The values of an inspection's `coordinateKind`.
enum SourceCoordinateKind { UnidentifiedSource, GeographicSource, ProjectedSource };

/// `done` and `total` are -1 where nothing is counted. May be empty.
using TerrainProgressCallback = std::function<void(
    int percent, TerrainConversionStage stage, const std::string& message, int done, int total)>;

inline constexpr float NoDataHeight = std::numeric_limits<float>::lowest();

/// Tile numbers of finer levels don't fit into 32 bits.
inline constexpr int MaxTerrainLevel = 30;

inline bool IsValidHeight(float height)
{
    return std::isfinite(height) && height != NoDataHeight;
}

/// Level L has 2^(L+1) columns, from 180° west, and 2^L rows, from the north pole.
struct TileKey {
    std::int32_t level = 0;
    std::int32_t x = 0;
    std::int32_t y = 0;

    auto operator<=>(const TileKey&) const = default;
};

/// n x n heights, row by row from the north-west corner; the outer ones lie on the tile's edges.
struct SampledTile {
    TileKey key{};
    std::vector<float> samples{};
    float minHeight = 0;
    float maxHeight = 0;
    bool hasData = false;
    bool spare = false;
    bool fromChildren = false;

    /// Sets the range and `hasData` from the samples.
    void Measure()
    {
        float low = std::numeric_limits<float>::max(), high = NoDataHeight;
        for (const float height : samples) {
            if (IsValidHeight(height)) {
                low = height < low ? height : low;
                high = height > high ? height : high;
            }
        }
        hasData = low <= high;
        minHeight = hasData ? low : 0;
        maxHeight = hasData ? high : 0;
    }
};

enum TerrainTileFlags : std::uint32_t {
    TileHasData = 0x1,
    TileEmpty = 0x2,
    TileFlat = 0x4,
    TileReserved8 = 0x8,
    TileFromChildren = 0x10,
    TileDelta = 0x20,
    TileBytePlanes = 0x40,
    TileNibblePlanes = 0x80,
    TileNibblePlane0 = 0x100,
    TileNibblePlane1 = 0x200,
    TileNibblePlane2 = 0x400,
    TileNibblePlane3 = 0x800,
    TileReserved1000 = 0x1000,
    TileHalfGrid = 0x2000,
    TileQuadratic = 0x4000,
};

/// An entry of a package's index, exactly as it is stored.
struct TerrainTileRecord {
    std::int32_t level = 0;
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::uint32_t flags = 0;
    float minHeight = 0; // as sampled, before encoding
    float maxHeight = 0;
    float scale = 0; // negative: the values are differences
    float offset = 0;
    std::uint64_t dataOffset = 0;
    std::uint64_t dataSize = 0;

    TileKey key() const { return {level, x, y}; }
    bool hasData() const { return flags & TileHasData; }
    bool empty() const { return flags & TileEmpty; }
    bool flat() const { return flags & TileFlat; }
    bool fromChildren() const { return flags & TileFromChildren; }
};

struct [[nodiscard]] TerrainPackageInfo {
    bool exists = false;
    bool valid = false; // only then are there tiles
    bool magicValid = false;
    bool versionSupported = false;
    std::string filePath{};
    std::int64_t fileSize = 0;
    int version = 0;
    int sampleCount = 0;
    TerrainDataType dataType = TerrainDataType::Float32;
    TerrainCompression compression = TerrainCompression::None;
    int minLod = 0;
    int maxLod = 0;
    double minX = 0; // degrees
    double maxX = 0;
    double minY = 0;
    double maxY = 0;
    std::uint64_t tileCount = 0;
    std::uint64_t indexOffset = 0;
    std::uint64_t dataOffset = 0;
    std::vector<TerrainTileRecord> tiles{}; // in the file's order
    std::string message{};                  // a summary, or the first fault
};

} // namespace JqDomain
