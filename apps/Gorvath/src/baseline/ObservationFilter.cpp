#include "baseline/ObservationFilter.h"

#include <algorithm>

namespace Gorvath {

using JqDomain::Gnss::ObservationSelection;

ObservationFilter::ObservationFilter(const std::vector<ObservationSelection>& selections)
{
    for (const ObservationSelection& selection : selections) {
        if (const int system = SystemOfLetter(selection.satellite[0]); system >= 0) {
            const int prn = std::stoi(selection.satellite.substr(1));
            m_selections[{std::uint8_t(system), std::uint8_t(prn)}] = &selection;
        }
    }
}

bool ObservationFilter::Uses(Satellite satellite, double time) const
{
    const auto found = m_selections.find(satellite);
    if (found == m_selections.end())
        return true;
    constexpr double HalfStep = 0.0005; // periods are entered to the millisecond
    const auto covers = [time](const std::pair<double, double>& period) {
        return time >= period.first - HalfStep && time <= period.second + HalfStep;
    };
    return found->second->enabled && std::ranges::none_of(found->second->excluded, covers);
}

} // namespace Gorvath
