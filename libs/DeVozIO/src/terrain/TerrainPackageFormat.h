#pragma once

#include "terrain/TerrainPackageRecords.h"

#include <bit>
#include <string_view>

// The bytes of a .jdem tile package: header, index, payloads. Header and index entries are stored
// exactly as they lie in memory. See docs/formats/jdem.md.
namespace DeVozIO {

inline constexpr std::uint64_t MaxTilePayloadBytes = 65536;
inline constexpr char UnsupportedSampleCountText[] =
    "jqt 采样尺寸不受支持：当前正式格式仅支持 33×33 或 17×17";

struct TerrainPackageHeader {
    std::array<char, 4> magic{'J', 'Q', 'T', '1'};
    std::uint32_t reserved = 0;
    std::int32_t version = 2;
    std::int32_t sampleCount = 0;
    JqDomain::TerrainDataType dataType{};
    JqDomain::TerrainCompression compression{};
    std::int32_t minLod = 0;
    std::int32_t maxLod = 0;
    JqDomain::GeoBounds extent{};
    double noDataValue = JqDomain::NoDataHeight;
    std::uint64_t tileCount = 0;
    std::uint64_t indexOffset = 96;
    std::uint64_t dataOffset = 96;
};

using TerrainTileIndexEntry = JqDomain::TerrainTileRecord;

static_assert(std::endian::native == std::endian::little);
static_assert(sizeof(TerrainPackageHeader) == 96 && sizeof(TerrainTileIndexEntry) == 48);

constexpr bool IsSupportedSampleCount(int count)
{
    return count == 17 || count == 33;
}

/// In any letter case.
bool HasJdemSuffix(std::string_view path);

} // namespace DeVozIO
