#include "gnss/conversion/MisnamedControls.h"

#include "gnss/LocalFrame.h"
#include "text/NameList.h"

#include <algorithm>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

std::string FindMisnamedControls(const Project& project, std::span<const CoordinateRow> rows)
{
    constexpr double OnePlace = 30; // metres; a free network may lie where its receivers say
    std::set<std::string> stations, controls;
    for (const CoordinateRow& row : rows)
        if (row.adjusted)
            stations.insert(row.name);
    for (const ControlPoint& control : project.controls)
        controls.insert(control.id);

    std::vector<std::string> pairs;
    for (const ControlPoint& control : project.controls) {
        if (stations.contains(control.id) || !control.HasKnownPosition() ||
            control.use == ControlPointUse::Excluded)
            continue;
        const auto liesThere = [&](const CoordinateRow& row) {
            if (!row.adjusted || !row.xyz || controls.contains(row.name))
                return false;
            const auto [east, north, up] =
                LocalDifference(*row.xyz, control.coordinate, project.sourceEllipsoid);
            return std::hypot(east, north) < OnePlace;
        };
        if (const auto row = std::ranges::find_if(rows, liesThere); row != rows.end())
            pairs.push_back(control.id + "（测站 " + row->name + "）");
    }
    return pairs.empty() ? ""
                         : "控制点 " + JqShared::ListNames(pairs, "点") +
                               "没有参与平差：位置与测站相符，点名却不同，请改成同样的点名";
}

} // namespace JqAlgorithm::Gnss
