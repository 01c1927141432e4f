#include "coordinates/PointColumns.h"

#include "Errors.h"
#include "coordinates/VectorMath.h"

namespace JqAlgorithm {
namespace {

JQ_COLUMN_LOOP std::size_t MarkColumns(double* __restrict x, double* __restrict y,
                                       double* __restrict z, std::size_t size)
{
    std::size_t failed = 0;
    for (std::size_t i = 0; i < size; ++i) {
        const double zeroOrNan = 0 * x[i] + 0 * y[i] + 0 * z[i];
        x[i] += zeroOrNan;
        y[i] += zeroOrNan;
        z[i] += zeroOrNan;
        failed += zeroOrNan != 0;
    }
    return failed;
}

} // namespace

std::size_t PointColumns::Size() const
{
    Require(x.size() == y.size() && x.size() == z.size(), "坐标列的长度不一致");
    return x.size();
}

std::size_t MarkFailedPoints(PointColumns points)
{
    return MarkColumns(points.x.data(), points.y.data(), points.z.data(), points.Size());
}

} // namespace JqAlgorithm
