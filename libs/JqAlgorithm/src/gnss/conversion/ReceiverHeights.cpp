#include "gnss/conversion/ReceiverHeights.h"

#include "OrderStatistics.h"
#include "gnss/LocalFrame.h"
#include "text/NumberText.h"

#include <ranges>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

std::string FindHeightsAboveSea(const Project& project, std::span<const CoordinateRow> rows)
{
    constexpr std::size_t FewestReceivers = 3;
    std::array<std::vector<double>, 3> away; // east, north, up
    for (const ObservationFile& file : project.files | std::views::filter(IsStaticObservation)) {
        const auto row = std::ranges::find(rows, file.station, &CoordinateRow::name);
        const bool isReceivers = std::ranges::count(file.importWarnings, EditedPositionNote) == 0;
        if (!file.hasPosition || !isReceivers || row == rows.end() || !row->xyz ||
            !IsPlausibleGeocentric(*row->xyz))
            continue;
        const Triple difference =
            LocalDifference(*row->xyz, file.position, project.sourceEllipsoid);
        for (std::size_t i = 0; i < away.size(); ++i)
            away[i].push_back(difference[i]);
    }
    if (away[2].size() < FewestReceivers)
        return {};
    const auto median = [&](std::size_t i) { return std::abs(MedianOf(away[i])); };
    if (median(0) > MostReceiverError || median(1) > MostReceiverError ||
        median(2) <= MostReceiverError)
        return {};
    return "控制点的大地高与各接收机单点定位的高度相差约 " +
           JqShared::FormatFixedNumber(median(2), 0) +
           " m，请核实填写的是不是大地高，而不是 1985 国家高程";
}

} // namespace JqAlgorithm::Gnss
