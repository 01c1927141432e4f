#include "projected/GroundSites.h"

#include <algorithm>

namespace Terrolan {

namespace {

double LongerSide(const MapExtent& extent)
{
    return std::max(extent.Width(), extent.Height());
}

/// True as well for all that overlap.
bool BelongTogether(const MapExtent& a, const MapExtent& b)
{
    return LongerSide(a.United(b)) <= 1.25 * (LongerSide(a) + LongerSide(b));
}

} // namespace

std::vector<MapExtent> FindGroundSites(const ImageLayers& layers)
{
    std::vector<MapExtent> sites;
    for (const ImageLayerEntry* layer : VisibleLayers(layers, RasterRole::Dsm)) {
        MapExtent site = layer->extent;
        const auto isNear = [&](const MapExtent& other) { return BelongTogether(site, other); };
        // What has grown may reach further ones.
        for (auto other = std::ranges::find_if(sites, isNear); other != sites.end();
             other = std::ranges::find_if(sites, isNear)) {
            site = site.United(*other);
            sites.erase(other);
        }
        sites.push_back(site);
    }
    return sites;
}

} // namespace Terrolan
