#include "vector/BuildingOutlines.h"

#include "vector/OutlineRegularization.h"

namespace JqAlgorithm {
namespace {

constexpr const char* OrdinaryBuildingCode = "141100";

struct Region {
    int first = 0;
    int pixels = 0;
    double heightSum = 0;
};

} // namespace

std::vector<int> TraceLabelBoundary(const LabelRuns& labels, int start)
{
    constexpr int Dx[] = {1, 1, 0, -1, -1, -1, 0, 1}, Dy[] = {0, 1, 1, 1, 0, -1, -1, -1};
    std::vector<int> boundary{start};
    int x = start % labels.width, y = start / labels.width, direction = 7;
    const auto leadsOn = [&, label = labels.At(x, y)] {
        return labels.At(x + Dx[direction], y + Dy[direction]) == label;
    };
    do {
        for (int tried = 1; !leadsOn(); ++tried, direction = (direction + 1) % 8)
            if (tried == 8)
                return boundary;
        x += Dx[direction];
        y += Dy[direction];
        boundary.push_back(y * labels.width + x);
        direction = (direction + 6) % 8;
    } while (boundary.back() != start);
    return boundary;
}

std::vector<JqDomain::BuildingFootprint>
ExtractBuildingOutlines(const SurfaceBlock& block, const LabelRuns& labels, double minArea,
                        double simplifyTolerance, const JqShared::CancelCallback& canceled)
{
    std::vector<Region> regions(labels.count + 1);
    for (const auto& [begin, end, label] : labels.runs) {
        Region& region = regions[label];
        if (region.pixels == 0)
            region.first = begin;
        region.pixels += end - begin;
        for (int index = begin; index < end; ++index)
            region.heightSum += block.heights[index];
    }

    const int leastPixels = PixelCount(minArea / (block.pixelSize * block.pixelSize), 4);
    std::vector<JqDomain::BuildingFootprint> buildings;
    for (const Region& region : regions) {
        if (region.pixels < leastPixels)
            continue;
        JqShared::ThrowIfCanceled(canceled);
        Polyline contour;
        for (const int index : TraceLabelBoundary(labels, region.first))
            contour.push_back(block.Centre(index));
        const Polyline outline =
            RegularizeOutline(SimplifyDouglasPeucker(contour, simplifyTolerance), contour);
        const double area = PolygonArea(outline), height = region.heightSum / region.pixels;
        if (outline.size() > 3 && area >= minArea)
            buildings.push_back({outline, height, height, area, OrdinaryBuildingCode});
    }
    return buildings;
}

} // namespace JqAlgorithm
