#include "Errors.h"
#include "terrain/TerrainTileCodec.h"
#include "terrain/TerrainValueCoding.h"

#include <algorithm>

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr double FlatTolerance = 1e-6;
constexpr double StepCount = 65534;
constexpr float InteriorRounding = 6;
constexpr float MaxQuadraticError = 6;
constexpr float MaxHalfGridRange = 15;

template <class Items>
void Append(ByteBlock& payload, const Items& items)
{
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(items.data());
    payload.insert(payload.end(), bytes, bytes + std::span(items).size_bytes());
}

/// To the nearest step above `offset`.
TileValues Quantise(std::span<const float> heights, double offset, double scale)
{
    TileValues values(heights.size(), NoDataValue16);
    for (std::size_t i = 0; i < heights.size(); ++i)
        if (IsValidHeight(heights[i]))
            values[i] =
                int(std::clamp((heights[i] - offset) / scale, 0.0, StepCount) + 0.5) - 32767;
    return values;
}

/// To the middle of four steps, which packs better.
TileValues QuantiseCoarsely(std::span<const float> heights, double offset, double scale)
{
    TileValues values = Quantise(heights, offset, scale);
    for (std::int16_t& value : values)
        if (value != NoDataValue16)
            value = (value + 32767) / 4 * 4 + 2 - 32767;
    return values;
}

/// The border stays, so that neighbouring tiles meet.
std::vector<float> RoundInterior(std::vector<float> heights, int side)
{
    for (int row = 1; row < side - 1; ++row)
        for (float& height : std::span(heights).subspan(row * side + 1, side - 2))
            if (IsValidHeight(height))
                height = std::round(height / InteriorRounding) * InteriorRounding;
    return heights;
}

void StoreDifferences(TileValues values, int side, bool asBytePlanes, EncodedTerrainTile& encoded)
{
    const TileValues differences = EncodePaethDelta(std::move(values), side);
    encoded.record.scale = -encoded.record.scale;
    if (asBytePlanes) {
        encoded.payload = PackBytePlanes(differences);
        encoded.record.flags |= TileDelta | TileBytePlanes;
        return;
    }
    const std::uint32_t planes = PackNibblePlanes(differences, encoded.payload);
    Require(planes != 0, "jqt Int16 半字节 plane 结果为空");
    encoded.record.flags |= TileDelta | TileNibblePlanes | planes;
}

void StoreQuadratic(const SampledTile& tile, int side, const QuadraticSurface& surface,
                    EncodedTerrainTile& encoded)
{
    SampledTile residuals = tile;
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            const float step = IsInterior(row, column, side) ? InteriorRounding : 1;
            if (float& value = residuals.samples[row * side + column]; IsValidHeight(value))
                value = std::round((value - surface.At(column, row)) / step) * step;
        }
    }
    residuals.Measure();

    TerrainTileRecord& record = encoded.record;
    record.flags |= TileQuadratic;
    record.offset = residuals.minHeight;
    // Equal residuals get scale 0: with any other, the middle of their bucket would lift the tile.
    record.scale = float((residuals.maxHeight - residuals.minHeight) / StepCount);
    const double unit = record.scale > 0 ? record.scale : 1;
    Append(encoded.payload, surface.c);
    Append(encoded.payload,
           EncodePaethDelta(QuantiseCoarsely(residuals.samples, record.offset, unit), side));
}

void StoreLightweight(const SampledTile& tile, int side, TerrainCompression compression,
                      EncodedTerrainTile& encoded)
{
    const auto coarsened = [&](std::vector<float> heights, int gridSide) {
        return QuantiseCoarsely(RoundInterior(std::move(heights), gridSide), encoded.record.offset,
                                encoded.record.scale);
    };
    if (QuadraticSurface surface;
        FitQuadraticSurface(tile.samples, side, surface) <= MaxQuadraticError) {
        StoreQuadratic(tile, side, surface, encoded);
    } else if (tile.maxHeight - tile.minHeight <= MaxHalfGridRange) {
        Append(encoded.payload, coarsened(DownsampleHalfGrid(tile.samples, side), (side + 1) / 2));
        encoded.record.flags |= TileHalfGrid;
    } else {
        // LZ4 has no entropy stage and gains nothing from half bytes.
        StoreDifferences(coarsened(tile.samples, side), side,
                         compression == TerrainCompression::LZ4, encoded);
    }
}

} // namespace

EncodedTerrainTile EncodeTerrainTile(TerrainDataType dataType, TerrainCompression compression,
                                     const SampledTile& tile, bool fineEncoding)
{
    EncodedTerrainTile encoded;
    TerrainTileRecord& record = encoded.record;
    record = {tile.key.level, tile.key.x,    tile.key.y, tile.hasData ? TileHasData : TileEmpty,
              tile.minHeight, tile.maxHeight};
    if (tile.spare)
        record.flags |= TileReserved8;
    if (tile.fromChildren)
        record.flags |= TileFromChildren;
    if (!tile.hasData)
        return encoded;

    const double range = double(tile.maxHeight) - tile.minHeight;
    Require(std::isfinite(range) && range >= 0, "jqt 瓦片范围无效");
    const bool level = range <= FlatTolerance;
    if (level && std::ranges::all_of(tile.samples, IsValidHeight)) {
        record.flags |= TileFlat;
        record.offset = tile.minHeight;
        return encoded;
    }
    if (dataType == TerrainDataType::Float32) {
        Append(encoded.payload, tile.samples);
        return encoded;
    }
    Require(dataType == TerrainDataType::Int16Scaled, "jqt 目前仅支持 Float32 或 Int16Scaled 写包");
    const int side = int(std::sqrt(tile.samples.size()));
    Require(side * side == std::ssize(tile.samples), "jqt Int16 差分编码样本数量不是正方形网格");

    record.offset = tile.minHeight;
    if (level) { // only where the holes are remains to be said
        Append(encoded.payload, Quantise(tile.samples, record.offset, 1));
        return encoded;
    }
    record.scale = float(range / StepCount);
    if (fineEncoding)
        StoreDifferences(Quantise(tile.samples, record.offset, record.scale), side, false, encoded);
    else
        StoreLightweight(tile, side, compression, encoded);
    return encoded;
}

void CompressTilePayload(TerrainCompression compression, ByteBlock& payload)
{
    if (compression == TerrainCompression::None)
        return;
    const auto compress = compression == TerrainCompression::LZ4    ? CompressLz4
                          : compression == TerrainCompression::Zlib ? CompressZlib
                                                                    : CompressZstd;
    ByteBlock packed;
    compress(payload, packed);
    payload = std::move(packed);
}

} // namespace DeVozIO
