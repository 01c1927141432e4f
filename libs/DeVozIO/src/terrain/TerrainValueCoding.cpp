#include "terrain/TerrainValueCoding.h"

#include "terrain/TerrainPackageRecords.h"

#include <algorithm>
#include <numeric>

namespace DeVozIO {

using namespace JqDomain;

namespace {

using Vector6 = std::array<double, 6>;
using Matrix6 = std::array<Vector6, 6>;

/// By Cholesky, from the lower triangle; `b` becomes the solution.
bool SolveNormalEquations(Matrix6 a, Vector6& b)
{
    for (int i = 0; i < 6; ++i) {
        for (int j = 0; j <= i; ++j) {
            for (int k = 0; k < j; ++k)
                a[i][j] -= a[i][k] * a[j][k];
            if (i == j && !(a[i][i] > 0))
                return false;
            a[i][j] = i == j ? std::sqrt(a[i][i]) : a[i][j] / a[j][j];
        }
        for (int k = 0; k < i; ++k)
            b[i] -= a[i][k] * b[k];
        b[i] /= a[i][i];
    }
    for (int i = 5; i >= 0; --i) {
        for (int k = i + 1; k < 6; ++k)
            b[i] -= a[k][i] * b[k];
        b[i] /= a[i][i];
    }
    return true;
}

template <class Visit>
void ForEachObservation(std::span<const float> heights, int side, Visit visit)
{
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            const double x = column, y = row;
            if (const float height = heights[row * side + column]; IsValidHeight(height))
                visit(Vector6{1, x, y, x * x, y * y, x * y}, height,
                      IsInterior(row, column, side) ? 1.0 : 4.0);
        }
    }
}

/// For the value at `here`, from its neighbours to the west and north.
inline int PredictPaeth(const std::int16_t* here, int row, int column, int side)
{
    const int west = column > 0 ? here[-1] : NoDataValue16;
    const int north = row > 0 ? here[-side] : NoDataValue16;
    const int corner = row > 0 && column > 0 ? here[-side - 1] : NoDataValue16;
    if (west == NoDataValue16)
        return north != NoDataValue16 ? north : corner != NoDataValue16 ? corner : 0;
    if (north == NoDataValue16)
        return west;
    if (corner == NoDataValue16)
        return (west + north) / 2;
    const int toWest = std::abs(north - corner);
    const int toNorth = std::abs(west - corner);
    const int toCorner = std::abs(west + north - 2 * corner);
    const int other = toCorner < toNorth ? corner : north;
    return toWest <= std::min(toNorth, toCorner) ? west : other;
}

} // namespace

float FitQuadraticSurface(std::span<const float> heights, int side, QuadraticSurface& surface)
{
    Matrix6 normal{};
    Vector6 solution{};
    ForEachObservation(heights, side, [&](const Vector6& basis, double height, double weight) {
        for (int i = 0; i < 6; ++i) {
            solution[i] += weight * basis[i] * height;
            for (int j = 0; j <= i; ++j)
                normal[i][j] += weight * basis[i] * basis[j];
        }
    });
    const double weights = normal[0][0];
    if (weights < 6 || !SolveNormalEquations(normal, solution))
        return std::numeric_limits<float>::max();
    std::ranges::copy(solution, surface.c.begin());

    double squares = 0;
    ForEachObservation(heights, side, [&](const Vector6& basis, double height, double weight) {
        const double residual =
            height - std::inner_product(basis.begin(), basis.end(), surface.c.begin(), 0.0);
        squares += weight * residual * residual;
    });
    return float(std::sqrt(squares / weights));
}

std::vector<float> DownsampleHalfGrid(std::span<const float> heights, int side)
{
    std::vector<float> half;
    for (int top = 0; top < side; top += 2) {
        for (int left = 0; left < side; left += 2) {
            double sum = 0;
            int count = 0;
            for (int row = top; row < std::min(top + 2, side); ++row) {
                for (int column = left; column < std::min(left + 2, side); ++column) {
                    if (const float height = heights[row * side + column]; IsValidHeight(height)) {
                        sum += height;
                        ++count;
                    }
                }
            }
            half.push_back(count ? float(sum / count) : NoDataHeight);
        }
    }
    return half;
}

TileValues UpsampleHalfGrid(const TileValues& half, int side)
{
    // The side is odd, so a value lies on a cell of the half grid or midway between cells.
    const int halfSide = (side + 1) / 2;
    TileValues values;
    values.reserve(side * side);
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            int sum = 0, count = 0;
            for (const int r : {row / 2, (row + 1) / 2}) {
                for (const int c : {column / 2, (column + 1) / 2}) {
                    if (const int value = half[r * halfSide + c]; value != NoDataValue16) {
                        sum += value;
                        ++count;
                    }
                }
            }
            values.push_back(count ? std::lround(float(sum) / count) : NoDataValue16);
        }
    }
    return values;
}

TileValues EncodePaethDelta(TileValues values, int side)
{
    TileValues differences(values.size(), NoDataValue16);
    for (int row = 0, i = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column, ++i) {
            if (values[i] == NoDataValue16)
                continue;
            const int predicted = PredictPaeth(&values[i], row, column, side);
            if (std::int16_t(values[i] - predicted) == NoDataValue16)
                values[i] += values[i] < predicted ? 1 : -1;
            differences[i] = std::int16_t(values[i] - predicted);
        }
    }
    return differences;
}

void DecodePaethDelta(TileValues& values, int side)
{
    for (int row = 0, i = 0; row < side; ++row)
        for (int column = 0; column < side; ++column, ++i)
            if (values[i] != NoDataValue16)
                values[i] = std::int16_t(values[i] + PredictPaeth(&values[i], row, column, side));
}

bool DecodeRowDelta(TileValues& values)
{
    constexpr std::size_t RowLength = 33;
    if (values.size() % RowLength != 0)
        return false;
    int previous = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (i % RowLength == 0 || values[i] == NoDataValue16)
            previous = 0;
        if (values[i] != NoDataValue16)
            previous = values[i] = std::int16_t(values[i] + previous);
    }
    return true;
}

std::uint32_t PackNibblePlanes(const TileValues& values, ByteBlock& planes)
{
    const std::size_t planeBytes = (values.size() + 1) / 2;
    std::vector<std::uint16_t> zigzag(2 * planeBytes);
    unsigned used = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        used |= zigzag[i] = std::uint16_t((values[i] * 2) ^ (values[i] >> 15));

    std::uint32_t flags = 0;
    planes.clear();
    for (int plane = 0; plane < 4; ++plane) {
        const int shift = 4 * plane;
        if ((used >> shift & 15) == 0)
            continue;
        flags |= TileNibblePlane0 << plane;
        planes.resize(planes.size() + planeBytes);
        std::uint8_t* bytes = planes.data() + planes.size() - planeBytes;
        for (std::size_t i = 0; i < planeBytes; ++i)
            bytes[i] = (zigzag[2 * i] >> shift & 15) | (zigzag[2 * i + 1] >> shift & 15) << 4;
    }
    return flags;
}

TileValues UnpackNibblePlanes(ByteView planes, std::uint32_t flags, std::size_t count)
{
    TileValues values(count);
    for (int plane = 0; plane < 4; ++plane) {
        if (!(flags & TileNibblePlane0 << plane))
            continue;
        for (std::size_t i = 0; i < count; ++i)
            values[i] |= (planes[i / 2] >> i % 2 * 4 & 15) << 4 * plane;
        planes = planes.subspan((count + 1) / 2);
    }
    for (std::int16_t& value : values)
        value = std::int16_t((std::uint16_t(value) >> 1) ^ -(value & 1));
    return values;
}

ByteBlock PackBytePlanes(const TileValues& values)
{
    ByteBlock planes(2 * values.size());
    for (std::size_t i = 0; i < values.size(); ++i) {
        planes[i] = std::uint8_t(values[i]);
        planes[values.size() + i] = std::uint8_t(values[i] >> 8);
    }
    return planes;
}

TileValues UnpackBytePlanes(ByteView planes)
{
    TileValues values(planes.size() / 2);
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = std::int16_t(planes[i] | planes[values.size() + i] << 8);
    return values;
}

} // namespace DeVozIO
