#include "vector/WallExtraction.h"

#include "raster/RasterFootprint.h"
#include "vector/PolylineGeometry.h"
#include "vector/RasterMorphology.h"
#include "vector/TextureStatistics.h"

#include <set>
#include <utility>

namespace JqAlgorithm {
namespace {

using JqDomain::WallSegment;

constexpr float LowestWall = 0.8f, HighestWall = 3.5f;
constexpr double ShortestWall = 3, WidestWall = 1.2, MostJunctionsPerPixel = 0.12;

struct Strip {
    bool HasWallShape(double pixelSize) const
    {
        return skeletonPixels >= 2 && skeletonPixels * pixelSize >= ShortestWall &&
               pixels * pixelSize / skeletonPixels <= WidestWall &&
               double(junctions) / skeletonPixels <= MostJunctionsPerPixel;
    }

    int pixels = 0;
    int skeletonPixels = 0;
    int junctions = 0;
    double heightSum = 0;
    TextureStatistics texture;
};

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

/// Houses and trees, with the soft flanks that image matching and resampling give them. A flank
/// looks like a thin wall all round.
class HigherThings {
public:
    HigherThings(const SurfaceBlock& block, const LabelGrid& buildings,
                 const HeightGrid& aboveGround, const JqShared::CancelCallback& canceled)
        : m_block(block), m_heights(aboveGround), m_reached(aboveGround.width, aboveGround.height)
    {
        std::vector<int> front;
        m_heights.ForEach(canceled, [&](int, int, int i) {
            if (buildings[i])
                m_heights[i] = 2 * HighestWall;
            m_reached[i] = m_heights[i] > HighestWall;
            if (m_reached[i])
                front.push_back(i);
        });
        // Down the flanks, but not along the top of a wall that begins there.
        const double leastDrop = GentlestFlank * block.pixelSize;
        while (!front.empty()) {
            JqShared::ThrowIfCanceled(canceled);
            for (const int from : std::exchange(front, {})) {
                m_heights.ForNeighbours(from, [&](int to) {
                    if (!m_reached[to] && m_heights[from] - m_heights[to] > leastDrop) {
                        m_reached[to] = 1;
                        front.push_back(to);
                    }
                });
            }
        }
    }

    bool Reach(int index) const { return m_reached[index]; }

    /// A wall ends where the flank of a house begins; the last side of one that runs into the house
    /// is made longer.
    void LeadUpTo(Polyline& corners) const
    {
        const auto end = corners.back(), before = corners[corners.size() - 2];
        const double steps = PlaneDistance(before, end) / m_block.pixelSize;
        for (int step = 1; step * m_block.pixelSize <= WidestFlank && steps > 0; ++step) {
            const JqDomain::CoordinatePoint point{end.x + step * (end.x - before.x) / steps,
                                                  end.y + step * (end.y - before.y) / steps, 0};
            const auto pixel = PixelAt(m_block.place, point.x, point.y);
            const int x = int(pixel.x), y = int(pixel.y);
            if (!m_heights.Contains(x, y) || !IsBesideWall(x, y))
                return;
            if (m_heights(x, y) > HighestWall) {
                corners.back() = point;
                return;
            }
        }
    }

private:
    static constexpr double GentlestFlank = 0.3; // metres down for each metre
    static constexpr double WidestFlank = 1.5;

    /// Thinning leaves the end of a wall up to a cell beside its middle.
    bool IsBesideWall(int x, int y) const
    {
        bool found = m_heights(x, y) >= LowestWall;
        m_heights.ForNeighbours(y * m_heights.width + x,
                                [&](int i) { found |= m_heights[i] >= LowestWall; });
        return found;
    }

    const SurfaceBlock& m_block;
    HeightGrid m_heights; // above ground; buildings count as high
    MaskGrid m_reached;
};

void EmitWallSegments(PolylineView axis, double pixelSize, const HigherThings& higher,
                      double height, std::vector<WallSegment>& walls)
{
    Polyline corners = SimplifyDouglasPeucker(axis, std::max(0.3, 0.75 * pixelSize));
    for (int end = 0; end < 2; ++end) {
        higher.LeadUpTo(corners);
        std::ranges::reverse(corners);
    }
    for (std::size_t i = 1; i < corners.size(); ++i)
        if (PlaneDistance(corners[i - 1], corners[i]) >= ShortestWall)
            walls.push_back({corners[i - 1], corners[i], height});
}

void ProcessWallPath(const std::vector<int>& path, const SurfaceBlock& block,
                     const HigherThings& higher, double height, std::vector<WallSegment>& walls)
{
    Polyline axis;
    for (const int index : path)
        axis.push_back(block.Centre(index));
    if (path.front() != path.back())
        return EmitWallSegments(axis, block.pixelSize, higher, height, walls);
    if (axis.size() <= 4)
        return;
    const auto farthest = std::ranges::max_element(
        axis, {}, [&](const auto& point) { return PlaneDistance(axis.front(), point); });
    EmitWallSegments({axis.begin(), farthest + 1}, block.pixelSize, higher, height, walls);
    EmitWallSegments({farthest, axis.end()}, block.pixelSize, higher, height, walls);
}

} // namespace

std::vector<WallSegment> ExtractWalls(const SurfaceBlock& block, const LabelGrid& buildings,
                                      const HeightGrid& aboveGround,
                                      const JqShared::CancelCallback& canceled)
{
    const HigherThings higher(block, buildings, aboveGround, canceled);
    MaskGrid skeleton = block.valid;
    skeleton.ForEach(canceled, [&](int, int, int i) {
        skeleton[i] &= !higher.Reach(i) && aboveGround[i] >= LowestWall;
    });
    const Components candidates = LabelComponents(skeleton, Neighbours::Eight, canceled);
    ThinZhangSuen(skeleton, canceled);

    std::vector<Strip> strips(candidates.count + 1);
    const auto stripAt = [&](int index) -> Strip& { return strips[candidates.labels[index]]; };
    std::vector<int> cells;
    skeleton.ForEach(canceled, [&](int, int, int index) {
        Strip& strip = stripAt(index);
        ++strip.pixels;
        strip.heightSum += aboveGround[index];
        if (skeleton[index]) {
            ++strip.skeletonPixels;
            strip.junctions += SkeletonNeighbours(skeleton, index).size() >= 3;
            cells.push_back(index);
        }
    });
    block.texture.ForEach(canceled, [&](int x, int y, int index) {
        if (stripAt(index).HasWallShape(block.pixelSize))
            stripAt(index).texture.Add(block.texture, x, y);
    });
    std::erase_if(cells, [&](int index) {
        return !stripAt(index).HasWallShape(block.pixelSize) ||
               stripAt(index).texture.IsCluttered();
    });

    std::vector<WallSegment> walls;
    for (const auto& path : PathTracer(skeleton).Trace(cells)) {
        const Strip& strip = stripAt(path.front());
        ProcessWallPath(path, block, higher, strip.heightSum / strip.pixels, walls);
    }
    return walls;
}

} // namespace JqAlgorithm
