#pragma once

#include "BlockCompression.h"

#include <array>

// The steps from which the encodings of a terrain tile are made. Grids are square, row by row;
// `side` is the length of a row. See docs/formats/jdem.md.
namespace DeVozIO {

using TileValues = std::vector<std::int16_t>;
inline constexpr std::int16_t NoDataValue16 = -32768;
inline constexpr std::uint32_t NibblePlaneBits = 0xF00;

constexpr bool IsInterior(int row, int column, int side)
{
    return row > 0 && column > 0 && row < side - 1 && column < side - 1;
}

/// Of 1, x, y, x², y² and xy, where x is the column and y the row.
struct QuadraticSurface {
    std::array<float, 6> c{};

    float At(float x, float y) const
    {
        return c[0] + c[1] * x + c[2] * y + c[3] * x * x + c[4] * y * y + c[5] * x * y;
    }
};

/// Least squares over the valid heights, those on the border counting four times. Returns the
/// weighted RMS of the residuals, or the largest float when the heights fix no surface.
float FitQuadraticSurface(std::span<const float> heights, int side, QuadraticSurface& surface);

/// Means of 2 x 2 valid heights; the result has (side + 1) / 2 a row.
std::vector<float> DownsampleHalfGrid(std::span<const float> heights, int side);
/// Bilinear, leaving out corners without data.
TileValues UpsampleHalfGrid(const TileValues& half, int side);

/// Differences from PNG's Paeth prediction, modulo 65536. A value whose difference would read as
/// "no data" is moved by one step.
TileValues EncodePaethDelta(TileValues values, int side);
void DecodePaethDelta(TileValues& values, int side);
/// Older packages: differences along rows of 33. False for another count.
[[nodiscard]] bool DecodeRowDelta(TileValues& values);

/// Zigzag values in planes of four bits; planes of zeros are left out. Returns the flags of those
/// that are stored.
std::uint32_t PackNibblePlanes(const TileValues& values, ByteBlock& planes);
/// `planes` holds (count + 1) / 2 bytes for each plane in `flags`.
TileValues UnpackNibblePlanes(ByteView planes, std::uint32_t flags, std::size_t count);

/// All low bytes, then all high bytes.
ByteBlock PackBytePlanes(const TileValues& values);
TileValues UnpackBytePlanes(ByteView planes);

} // namespace DeVozIO
