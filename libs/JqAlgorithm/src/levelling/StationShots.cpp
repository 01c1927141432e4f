#include "levelling/StationShots.h"

#include <algorithm>

namespace JqAlgorithm {

std::vector<StationShots> SplitAtStations(Shots observations)
{
    std::vector<StationShots> stations;
    for (auto next = observations.begin(); next != observations.end();) {
        const auto* record = next->isStation ? &*next++ : nullptr;
        const auto end = std::ranges::find_if(next, observations.end(),
                                              &JqDomain::TriangleHeightObservation::isStation);
        stations.push_back({record, {next, end}});
        next = end;
    }
    return stations;
}

} // namespace JqAlgorithm
