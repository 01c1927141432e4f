#include "Errors.h"
#include "terrain/TerrainTileCodec.h"
#include "terrain/TerrainValueCoding.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr double MinScale = 1e-12;

enum class Layout { Float32, Plain, HalfGrid, Quadratic, NibblePlanes, BytePlanes, Differences };

/// Nothing when the flags contradict each other.
std::optional<Layout> LayoutOf(TerrainDataType dataType, const TerrainTileRecord& record)
{
    const std::uint32_t packing =
        record.flags & (TileBytePlanes | TileNibblePlanes | TileHalfGrid | TileQuadratic);
    const bool namesPlanes = record.flags & NibblePlaneBits;
    const bool paeth = record.flags & TileDelta;
    if (namesPlanes != (packing == TileNibblePlanes))
        return {};
    if (dataType == TerrainDataType::Float32 && packing == 0 && !paeth)
        return Layout::Float32;
    if (dataType != TerrainDataType::Int16Scaled)
        return {};
    if (record.scale < -MinScale) {
        if (packing == 0)
            return Layout::Differences;
        if (packing == TileNibblePlanes)
            return Layout::NibblePlanes;
        if (packing == TileBytePlanes)
            return Layout::BytePlanes;
    } else if (!paeth) {
        if (packing == 0)
            return Layout::Plain;
        if (packing == TileHalfGrid)
            return Layout::HalfGrid;
        if (packing == TileQuadratic)
            return Layout::Quadratic;
    }
    return {};
}

std::size_t DecodedLength(Layout layout, std::uint32_t flags, std::size_t side)
{
    const std::size_t count = side * side, halfSide = (side + 1) / 2;
    switch (layout) {
    case Layout::Float32:
        return 4 * count;
    case Layout::HalfGrid:
        return 2 * halfSide * halfSide;
    case Layout::Quadratic:
        return sizeof(QuadraticSurface) + 2 * count;
    case Layout::NibblePlanes:
        return std::popcount(flags & NibblePlaneBits) * ((count + 1) / 2);
    default:
        return 2 * count;
    }
}

bool Unpack(TerrainCompression compression, ByteView stored, std::size_t length, ByteBlock& payload)
{
    payload.resize(length);
    const auto unpacks = [&](auto decompress) {
        return JqShared::Attempt(nullptr, [&] { decompress(stored, payload); });
    };
    switch (compression) {
    case TerrainCompression::None:
        payload.assign(stored.begin(), stored.end());
        return stored.size() == length;
    case TerrainCompression::LZ4:
        return unpacks(DecompressLz4);
    case TerrainCompression::Zlib:
        return unpacks(DecompressZlib);
    case TerrainCompression::Zstd:
        return unpacks(DecompressZstd);
    }
    return false;
}

template <class Value>
std::vector<Value> ValuesOf(ByteView bytes)
{
    std::vector<Value> values(bytes.size() / sizeof(Value));
    std::memcpy(values.data(), bytes.data(), values.size() * sizeof(Value));
    return values;
}

std::optional<TileValues> RestoreValues(Layout layout, std::uint32_t flags, ByteView payload,
                                        int side)
{
    TileValues values;
    switch (layout) {
    case Layout::Plain:
        return ValuesOf<std::int16_t>(payload);
    case Layout::HalfGrid:
        return UpsampleHalfGrid(ValuesOf<std::int16_t>(payload), side);
    case Layout::Quadratic:
        values = ValuesOf<std::int16_t>(payload.subspan(sizeof(QuadraticSurface)));
        break;
    case Layout::NibblePlanes:
        values = UnpackNibblePlanes(payload, flags, side * side);
        break;
    case Layout::BytePlanes:
        values = UnpackBytePlanes(payload);
        break;
    default:
        values = ValuesOf<std::int16_t>(payload);
    }
    if (flags & (TileDelta | TileQuadratic))
        DecodePaethDelta(values, side);
    else if (!DecodeRowDelta(values))
        return {};
    return values;
}

/// Turns the rows over; `heightAt(column, row)` counts from the north.
template <class HeightAt>
std::vector<float> SouthFirst(int side, HeightAt heightAt)
{
    std::vector<float> heights;
    heights.reserve(side * side);
    for (int row = side - 1; row >= 0; --row) {
        for (int column = 0; column < side; ++column) {
            const float height = heightAt(column, row);
            heights.push_back(std::isfinite(height) && height > -3e38f ? height : NoDataHeight);
        }
    }
    return heights;
}

} // namespace

std::optional<std::vector<float>> DecodeTerrainTile(const TerrainPackageInfo& package,
                                                    const TerrainTileRecord& record,
                                                    ByteView stored)
{
    const int side = package.sampleCount;
    if (record.empty() || !record.hasData())
        return std::vector(side * side, NoDataHeight);
    if (record.level < package.minLod || record.level > package.maxLod)
        return {};
    if (record.flat())
        return SouthFirst(side, [&](int, int) {
            return std::isfinite(record.offset) ? record.offset : record.minHeight;
        });

    thread_local ByteBlock payload;
    const auto layout = LayoutOf(package.dataType, record);
    if (!layout ||
        !Unpack(package.compression, stored, DecodedLength(*layout, record.flags, side), payload))
        return {};
    if (layout == Layout::Float32) {
        const auto heights = ValuesOf<float>(payload);
        return SouthFirst(side, [&](int column, int row) { return heights[row * side + column]; });
    }

    const auto values = RestoreValues(*layout, record.flags, payload, side);
    if (!values)
        return {};
    QuadraticSurface surface;
    if (layout == Layout::Quadratic)
        std::memcpy(surface.c.data(), payload.data(), sizeof surface.c);
    const double step = std::abs(record.scale) <= MinScale ? 0 : std::abs(record.scale);
    return SouthFirst(side, [&](int column, int row) {
        const int value = (*values)[row * side + column];
        if (value == NoDataValue16)
            return NoDataHeight;
        return float((value + 32767) * step + record.offset + surface.At(column, row));
    });
}

} // namespace DeVozIO
