#include "gnss/ObservationSelectionCheck.h"

#include "gnss/GpsTime.h"

#include <set>

namespace JqAlgorithm::Gnss {

bool IsValidSatelliteId(std::string_view id)
{
    if (id.size() != 3 || id.find_first_not_of("0123456789", 1) != id.npos)
        return false;
    const int number = (id[1] - '0') * 10 + (id[2] - '0');
    if (id[0] == '1')
        return number >= 20 && number <= 58;
    return number > 0 && std::string_view("GRECJI").find(id[0]) != id.npos;
}

std::string
ValidateObservationSelections(const std::vector<JqDomain::Gnss::ObservationSelection>& selections)
{
    std::set<std::string_view> seen;
    for (const auto& selection : selections) {
        if (!IsValidSatelliteId(selection.satellite) || !seen.insert(selection.satellite).second)
            return "卫星编号无效或重复";
        double previousEnd = 0;
        for (const auto& [start, end] : selection.excluded) {
            if (!JqDomain::Gnss::IsValidGpsPeriod(start, end) || end > LatestEndGps ||
                start <= previousEnd)
                return "卫星剔除时段无效或重叠";
            previousEnd = end;
        }
    }
    return {};
}

} // namespace JqAlgorithm::Gnss
