#include "gnss/conversion/PointNames.h"

#include "gnss/LocalFrame.h"
#include "text/NameList.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

double SidewaysDistance(const Triple& a, const Triple& b, const Project& project)
{
    constexpr double FarAway = 100; // whatever the heights are
    if (const double distance = Length(a - b); distance > FarAway)
        return distance;
    const Triple difference = LocalDifference(a, b, project.sourceEllipsoid);
    return std::hypot(difference[0], difference[1]);
}

} // namespace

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
            return row.adjusted && row.xyz && !controls.contains(row.name) &&
                   SidewaysDistance(*row.xyz, control.coordinate, project) < OnePlace;
        };
        if (const auto row = std::ranges::find_if(rows, liesThere); row != rows.end())
            pairs.push_back(control.id + "（测站 " + row->name + "）");
    }
    return pairs.empty() ? ""
                         : "控制点 " + JqShared::ListNames(pairs, "点") +
                               "没有参与平差：位置与测站相符，点名却不同，请改成同样的点名";
}

std::string FindMarksOfTwoNames(const Project& project, std::span<const CoordinateRow> rows)
{
    constexpr double OneMark = 0.3;                                      // metres
    std::map<std::string, std::vector<const ObservationFile*>> sessions; // by station
    for (const ObservationFile& file : project.files | std::views::filter(IsStaticObservation))
        sessions[file.station].push_back(&file);
    std::vector<const CoordinateRow*> stations;
    for (const CoordinateRow& row : rows)
        if (row.adjusted && row.xyz && sessions.contains(row.name))
            stations.push_back(&row);
    const auto wereObservedTogether = [&](const std::string& a, const std::string& b) {
        return std::ranges::any_of(sessions[a], [&](const ObservationFile* first) {
            return std::ranges::any_of(sessions[b], [&](const ObservationFile* second) {
                return first->startGps < second->endGps && second->startGps < first->endGps;
            });
        });
    };

    std::vector<std::string> pairs;
    for (auto a = stations.begin(); a != stations.end(); ++a)
        for (auto b = a + 1; b != stations.end(); ++b)
            if (SidewaysDistance(*(*a)->xyz, *(*b)->xyz, project) < OneMark &&
                !wereObservedTogether((*a)->name, (*b)->name))
                pairs.push_back((*a)->name + " 和 " + (*b)->name);
    return pairs.empty() ? ""
                         : "测站 " + JqShared::ListNames(pairs, "对") +
                               " 在同一位置，可能是同一点输入了两个点名，各时段因此互不检核："
                               "请在“观测文件”页改成同样的点名，再解算";
}

} // namespace JqAlgorithm::Gnss
