#pragma once

#include "raster/RasterPackageRecords.h"

#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// The bytes of a .jdom package: header, projection, level directory, tile directory, JPEG tiles.
// The three records are stored exactly as they lie in memory. See docs/formats/jdom.md.
namespace JqRaster {

inline constexpr std::array<char, 8> JdomMagic{'J', 'Q', 'F', 'R', 'A', 'S', 'T', 'R'};
inline constexpr std::uint64_t MaxDirectoryEnd = 512u << 20;
inline constexpr std::uint64_t MaxTileBytes = 64u << 20;
inline constexpr std::uint32_t MaxTileSize = 65535;
inline constexpr std::uint64_t MaxImageSize = 2147483647;

struct JdomHeader {
    std::array<char, 8> magic = JdomMagic;
    std::uint32_t version = 1;
    std::uint32_t headerSize = 256;
    std::uint32_t reserved1 = 0;
    std::uint32_t tileSize = 0;
    std::uint32_t pixelFormat = 1; // 8-bit R, G, B
    std::uint32_t compression = 1; // one JPEG stream a tile
    std::uint32_t levelCount = 0;
    std::uint32_t reserved2 = 0;
    std::uint64_t width = 0;
    std::uint64_t height = 0;
    JqDomain::GeoTransform geoTransform{};
    JqDomain::MapExtent extent;
    std::uint64_t metadataOffset = 256;
    std::uint64_t metadataLength = 0;
    std::uint64_t levelDirectoryOffset = 0;
    std::uint64_t tileDirectoryOffset = 0;
    std::uint64_t tileCount = 0;
    std::uint64_t dataOffset = 0;
    std::uint64_t fileSize = 0;
    std::uint32_t headerCrc32 = 0;
    std::array<std::uint8_t, 60> reserved3{};
};

struct JdomLevel {
    std::uint32_t index = 0; // 0 is the full resolution
    std::uint32_t reserved = 0;
    std::uint64_t width = 0;
    std::uint64_t height = 0;
    std::uint64_t tilesX = 0;
    std::uint64_t tilesY = 0;
    std::uint64_t firstTile = 0;
    std::uint64_t tileCount = 0;
    double scale = 1; // pixels of level 0 along one pixel of this level

    bool operator==(const JdomLevel&) const = default;
};

struct JdomTileRecord {
    std::uint64_t offset = 0;
    std::uint32_t size = 0; // 0 only while the package is being written
    std::uint32_t crc32 = 0;
    std::uint16_t width = 0;
    std::uint16_t height = 0;
    std::uint32_t level = 0;
    std::uint32_t column = 0;
    std::uint32_t row = 0;
};

static_assert(std::endian::native == std::endian::little);
static_assert(sizeof(JdomHeader) == 256 && sizeof(JdomLevel) == 64 && sizeof(JdomTileRecord) == 32);

/// Header and level directory of a package.
struct JdomDescription {
    std::uint32_t version = 1;
    std::uint32_t tileSize = 512;
    std::uint64_t width = 0;
    std::uint64_t height = 0;
    JqDomain::GeoTransform geoTransform = JqDomain::DefaultGeoTransform;
    JqDomain::MapExtent extent;
    std::string projectionWkt;
    std::vector<JdomLevel> levels;
    std::uint64_t tileCount = 0;
    std::uint64_t fileSize = 0;

    /// The tile's place in the directory. Throws when the package has no such tile.
    std::size_t FindTileIndex(int level, int column, int row) const;

    /// Width or height of the tile at `position` along a level's side: the last may be short.
    std::uint32_t TileSpan(std::uint64_t levelSide, std::uint64_t position) const;
};

/// Levels from the full size down to 1 × 1, each half the one before. Empty when a size is 0.
std::vector<JdomLevel> BuildLevelPlan(std::uint64_t width, std::uint64_t height,
                                      std::uint32_t tileSize);

std::uint64_t CountTiles(const std::vector<JdomLevel>& levels);

std::uint32_t Crc32(std::span<const std::uint8_t> bytes);

/// What belongs into `headerCrc32`.
std::uint32_t HeaderChecksum(JdomHeader header);

/// True for ".jdom" in any letter case.
bool HasJdomSuffix(const std::string& path);

} // namespace JqRaster
