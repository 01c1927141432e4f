#include "vector/WallExtraction.h"

#include "jobs/ParallelFor.h"
#include "raster/RasterFootprint.h"
#include "vector/PolylineGeometry.h"
#include "vector/RasterMorphology.h"
#include "vector/TextureStatistics.h"

#include <numbers>
#include <set>
#include <utility>

namespace JqAlgorithm {
namespace {

using JqDomain::WallSegment;

constexpr float LowestWall = 0.8f, HighestWall = 3.5f;
constexpr double ShortestWall = 3, WidestWall = 1.2, MostJunctionsPerPixel = 0.12;

struct Strip {
    double Width(double pixelSize) const { return pixels * pixelSize / skeletonLength; }

    bool HasWallShape(double pixelSize) const
    {
        return skeletonLength >= 2 && skeletonLength * pixelSize >= ShortestWall &&
               Width(pixelSize) <= WidestWall && 2 * crests >= pixels &&
               junctions / skeletonLength <= MostJunctionsPerPixel;
    }

    int pixels = 0;
    int crests = 0;
    int junctions = 0;
    double skeletonLength = 0; // in pixels
    double heightSum = 0;
    TextureStatistics texture;
};

bool IsCrest(const SurfaceBlock& block, int x, int y)
{
    const HeightGrid& heights = block.heights;
    const int reach = PixelCount(std::ceil(1.25 * WidestWall / block.pixelSize), 2);
    const auto falls = [&](int right, int down) {
        for (int i = reach; i > 0; i -= (reach + 3) / 4) {
            const int u = x + i * right, v = y + i * down;
            if (heights.Contains(u, v) && heights(x, y) - heights(u, v) > LowestWall / 2)
                return true;
        }
        return false;
    };
    return (falls(1, 0) && falls(-1, 0)) || (falls(0, 1) && falls(0, -1)) ||
           (falls(1, 1) && falls(-1, -1)) || (falls(1, -1) && falls(-1, 1));
}

/// A diagonal neighbour that is also reached round the corner is left out: otherwise every stair
/// step of an oblique wall would count as a junction.
std::vector<int> SkeletonNeighbours(const MaskGrid& skeleton, int index)
{
    const int x = index % skeleton.width, y = index / skeleton.width;
    std::vector<int> neighbours;
    for (int v = y - 1; v <= y + 1; ++v) {
        for (int u = x - 1; u <= x + 1; ++u) {
            if ((u == x && v == y) || !skeleton.Contains(u, v) || !skeleton(u, v))
                continue;
            if (u == x || v == y || !(skeleton(u, y) || skeleton(x, v)))
                neighbours.push_back(v * skeleton.width + u);
        }
    }
    return neighbours;
}

/// Cuts a skeleton into paths between its ends and junctions; each step is walked once.
class PathTracer {
public:
    explicit PathTracer(const MaskGrid& skeleton) : m_skeleton(skeleton) {}

    std::vector<std::vector<int>> Trace(const std::vector<int>& cells)
    {
        std::vector<std::vector<int>> paths;
        // From ends and junctions first; what is left then are rings.
        for (const bool onlyNodes : {true, false}) {
            for (const int cell : cells) {
                const auto neighbours = SkeletonNeighbours(m_skeleton, cell);
                if (onlyNodes && neighbours.size() == 2)
                    continue;
                for (const int next : neighbours)
                    if (Visit(cell, next))
                        paths.push_back(TraceSkeletonPath(cell, next));
            }
        }
        return paths;
    }

private:
    bool Visit(int a, int b) { return m_walked.insert(std::minmax(a, b)).second; }

    std::vector<int> TraceSkeletonPath(int first, int second)
    {
        std::vector<int> path{first, second};
        while (path.back() != first) {
            const auto neighbours = SkeletonNeighbours(m_skeleton, path.back());
            if (neighbours.size() != 2)
                break;
            const int next = neighbours[neighbours[0] == path[path.size() - 2] ? 1 : 0];
            if (!Visit(path.back(), next))
                break;
            path.push_back(next);
        }
        return path;
    }

    const MaskGrid& m_skeleton;
    std::set<std::pair<int, int>> m_walked;
};

/// The cells of houses and trees, with the soft flanks that image matching and resampling give
/// them: a flank looks like a thin wall all round.
MaskGrid FindHigherThings(const SurfaceBlock& block, const JqShared::CancelCallback& canceled)
{
    constexpr double gentlestFlank = 0.3; // metres down for each metre
    const HeightGrid& heights = block.heights;
    MaskGrid reached(heights.width, heights.height, 0, canceled);
    heights.ForEach(canceled, [&](int, int, int i) { reached[i] = heights[i] > HighestWall; });

    // Down the flanks, but not along the top of a wall that begins there.
    std::vector<int> front;
    const auto spread = [&, leastDrop = gentlestFlank * block.pixelSize](int from) {
        heights.ForNeighbours(from, [&](int to) {
            if (!reached[to] && heights[from] - heights[to] > leastDrop) {
                reached[to] = 1;
                front.push_back(to);
            }
        });
    };
    heights.ForEach(canceled, [&](int, int, int i) {
        if (heights[i] > HighestWall)
            spread(i);
    });
    while (!front.empty()) {
        JqShared::ThrowIfCanceled(canceled);
        for (const int from : std::exchange(front, {}))
            spread(from);
    }
    return reached;
}

/// Thinning leaves the end of a wall up to a cell beside its middle.
bool IsBesideWall(const HeightGrid& heights, int x, int y)
{
    bool found = heights(x, y) >= LowestWall;
    heights.ForNeighbours(y * heights.width + x, [&](int i) { found |= heights[i] >= LowestWall; });
    return found;
}

/// A wall ends where the flank of a house begins; the last side of one that runs into the house is
/// made longer.
void LeadUpToHouse(Polyline& corners, const SurfaceBlock& block)
{
    constexpr double widestFlank = 1.5;
    const auto end = corners.back(), before = corners[corners.size() - 2];
    const double steps = PlaneDistance(before, end) / block.pixelSize;
    for (int step = 1; step * block.pixelSize <= widestFlank && steps > 0; ++step) {
        const JqDomain::CoordinatePoint point{end.x + step * (end.x - before.x) / steps,
                                              end.y + step * (end.y - before.y) / steps, 0};
        const auto pixel = PixelAt(block.place, point.x, point.y);
        const int x = int(pixel.x), y = int(pixel.y);
        if (!block.heights.Contains(x, y) || !IsBesideWall(block.heights, x, y))
            return;
        if (block.heights(x, y) > HighestWall) {
            corners.back() = point;
            return;
        }
    }
}

void EmitWallSegments(PolylineView axis, const SurfaceBlock& block, const Strip& strip,
                      std::vector<WallSegment>& walls)
{
    // Thinning goes in steps, and ends in the strip's corners.
    const double tolerance = strip.Width(block.pixelSize) / 2 + block.pixelSize;
    Polyline corners = SimplifyDouglasPeucker(axis, std::max(0.3, tolerance));
    for (int end = 0; end < 2; ++end) {
        LeadUpToHouse(corners, block);
        std::ranges::reverse(corners);
    }
    for (std::size_t i = 1; i < corners.size(); ++i)
        if (PlaneDistance(corners[i - 1], corners[i]) >= ShortestWall)
            walls.push_back({corners[i - 1], corners[i], strip.heightSum / strip.pixels});
}

void ProcessWallPath(const std::vector<int>& path, const SurfaceBlock& block, const Strip& strip,
                     std::vector<WallSegment>& walls)
{
    Polyline axis;
    for (const int index : path)
        axis.push_back(block.Centre(index));
    if (path.front() != path.back())
        return EmitWallSegments(axis, block, strip, walls);
    if (axis.size() <= 4)
        return;
    const auto farthest = std::ranges::max_element(
        axis, {}, [&](const auto& point) { return PlaneDistance(axis.front(), point); });
    EmitWallSegments({axis.begin(), farthest + 1}, block, strip, walls);
    EmitWallSegments({farthest, axis.end()}, block, strip, walls);
}

} // namespace

void MarkCrests(SurfaceBlock& block, int firstRow, const HeightGrid& above,
                const JqShared::CancelCallback& canceled)
{
    JqShared::ParallelFor(
        above.height, JqShared::HardwareThreads(), [&](std::size_t row, unsigned worker) {
            if (worker == 0)
                JqShared::ThrowIfCanceled(canceled);
            for (int x = 0, y = row; x < above.width; ++x) {
                std::uint8_t& valid = block.valid(x, firstRow + y);
                if (valid && above(x, y) >= LowestWall && IsCrest(block, x, firstRow + y))
                    valid |= SurfaceBlock::Crest;
            }
        });
}

std::vector<WallSegment> ExtractWalls(SurfaceBlock block, const LabelRuns& buildings,
                                      const JqShared::CancelCallback& canceled)
{
    for (const LabelRun& run : buildings.runs)
        std::fill_n(&block.heights[run.begin], run.end - run.begin, 2 * HighestWall);
    MaskGrid skeleton(block.valid.width, block.valid.height, 0, canceled);
    {
        const MaskGrid higher = FindHigherThings(block, canceled);
        skeleton.ForEach(canceled, [&](int, int, int i) {
            skeleton[i] = block.valid[i] && !higher[i] && block.heights[i] >= LowestWall;
        });
    }
    const LabelRuns candidates = LabelComponents(skeleton, Neighbours::Eight, canceled);
    ThinZhangSuen(skeleton, canceled);

    std::vector<Strip> strips(candidates.count + 1);
    for (const auto& [begin, end, label] : candidates.runs) {
        Strip& strip = strips[label];
        strip.pixels += end - begin;
        for (int index = begin; index < end; ++index) {
            strip.heightSum += block.heights[index];
            strip.crests += (block.valid[index] & SurfaceBlock::Crest) != 0;
            if (skeleton[index]) {
                const auto neighbours = SkeletonNeighbours(skeleton, index);
                strip.junctions += neighbours.size() >= 3;
                const auto diagonals = std::ranges::count_if(neighbours, [&](int other) {
                    const int step = std::abs(other - index);
                    return step != 1 && step != skeleton.width;
                });
                strip.skeletonLength += 1 + diagonals * (std::numbers::sqrt2 - 1) / 2;
            }
        }
    }
    const auto forWallCells = [&](const auto& visit) {
        for (const auto& [begin, end, label] : candidates.runs)
            if (strips[label].HasWallShape(block.pixelSize))
                for (int index = begin; index < end; ++index)
                    visit(index, strips[label]);
    };
    if (const int width = block.texture.width)
        forWallCells([&](int index, Strip& strip) {
            strip.texture.Add(block.texture, index % width, index / width);
        });
    std::vector<int> cells;
    forWallCells([&](int index, const Strip& strip) {
        if (skeleton[index] && !strip.texture.IsCluttered())
            cells.push_back(index);
    });

    std::vector<WallSegment> walls;
    for (const auto& path : PathTracer(skeleton).Trace(cells)) {
        const int x = path.front() % skeleton.width, y = path.front() / skeleton.width;
        ProcessWallPath(path, block, strips[candidates.At(x, y)], walls);
    }
    return walls;
}

} // namespace JqAlgorithm
