#include "road/TerrainThinning.h"

#include "DouglasPeucker.h"
#include "road/StationText.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

using JqDomain::TerrainPoint;

/// To the whole line through both ends; to the one point when they coincide.
double DistanceToChord(const TerrainPoint& point, const TerrainPoint& from, const TerrainPoint& to)
{
    const double run = to.position - from.position, rise = to.elevation - from.elevation;
    const double along = point.position - from.position, above = point.elevation - from.elevation;
    const double length = std::sqrt(run * run + rise * rise);
    return length > 0 ? std::abs(rise * along - run * above) / length : std::hypot(along, above);
}

template <class Keep>
void Thin(std::vector<TerrainPoint>& points, double tolerance, const Keep& keepAnyway)
{
    if (points.size() <= 2)
        return;
    std::vector<bool> needed(points.size());
    for (const std::size_t i : DouglasPeucker(
             points.size(), tolerance, [&](std::size_t at, std::size_t a, std::size_t b) {
                 return DistanceToChord(points[at], points[a], points[b]);
             }))
        needed[i] = true;
    std::vector<TerrainPoint> kept;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (needed[i] || keepAnyway(points[i]))
            kept.push_back(std::move(points[i]));
    points = std::move(kept);
}

} // namespace

void ThinSide(std::vector<TerrainPoint>& side, double tolerance)
{
    Thin(side, tolerance, [](const TerrainPoint&) { return false; });
}

void ThinGroundLine(std::vector<TerrainPoint>& line, double tolerance, double spacing,
                    const JqDomain::ChainEquations& equations)
{
    std::ranges::stable_sort(line, {}, &TerrainPoint::position); // some were measured later
    Thin(line, tolerance, [&](const TerrainPoint& point) {
        const double millimetres =
            std::round(ToDisplayedStation(point.position, equations).number * 1000);
        return std::fmod(millimetres, std::trunc(spacing) * 1000) == 0;
    });
}

} // namespace JqAlgorithm
