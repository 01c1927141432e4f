#include "drone/NearestExposures.h"

namespace JqAlgorithm {
namespace {

double North(const FlightMoments::Exposure* exposure)
{
    return exposure->place.real();
}

} // namespace

NearestExposures::NearestExposures(const FlightMoments& moments)
{
    for (std::size_t lens = 0; lens < m_byLens.size(); ++lens) {
        for (const auto& exposure : moments.exposures[lens])
            if (exposure.line && std::isfinite(North(&exposure)))
                m_byLens[lens].push_back(&exposure);
        std::ranges::sort(m_byLens[lens], {}, North);
    }
}

const FlightMoments::Exposure* NearestExposures::Find(const FlightMoments::Photo& photo) const
{
    const Exposures& exposures = m_byLens[photo.lens];
    const double north = photo.place.real();
    const FlightMoments::Exposure* nearest = nullptr;
    double least = INFINITY;
    const auto look = [&](const FlightMoments::Exposure* exposure) { // false: none behind is nearer
        if (const double distance = std::abs(exposure->place - photo.place); distance < least) {
            least = distance;
            nearest = exposure;
        }
        return std::abs(North(exposure) - north) < least;
    };
    const auto next = std::ranges::lower_bound(exposures, north, {}, North);
    std::find_if_not(next, exposures.end(), look);
    std::find_if_not(std::reverse_iterator(next), exposures.rend(), look);
    return nearest;
}

} // namespace JqAlgorithm
