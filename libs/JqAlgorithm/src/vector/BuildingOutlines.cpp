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

std::vector<int> TraceLabelBoundary(const LabelGrid& labels, int start)
{
    constexpr int Dx[] = {1, 1, 0, -1, -1, -1, 0, 1}, Dy[] = {0, 1, 1, 1, 0, -1, -1, -1};
    std::vector<int> boundary{start};
    int x = start % labels.width, y = start / labels.width, direction = 7;
    const auto leadsOn = [&] {
        const int u = x + Dx[direction], v = y + Dy[direction];
        return labels.Contains(u, v) && labels(u, v) == labels[start];
    };
    do {
        for (int tried = 1; !leadsOn(); ++tried, direction = (direction + 1) % 8)
            if (tried == 8)
                return boundary;
        x += Dx[direction];
        y += Dy[direction];
        boundary.push_back(y * labels.width + x);
        direction = (direction + 6) % 8;
    } while (boundary.back() != start && boundary.size() <= 2 * labels.cells.size());
    return boundary;
}

std::vector<JqDomain::BuildingFootprint>
ExtractBuildingOutlines(const SurfaceBlock& block, const LabelGrid& labels,
                        const HeightGrid& aboveGround, double minArea, double simplifyTolerance,
                        const JqShared::CancelCallback& canceled)
{
    std::vector<Region> regions(std::ranges::max(labels.cells) + 1);
    labels.ForEach(canceled, [&](int, int, int index) {
        if (!labels[index])
            return;
        Region& region = regions[labels[index]];
        if (region.pixels++ == 0)
            region.first = index;
        region.heightSum += aboveGround[index];
    });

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
