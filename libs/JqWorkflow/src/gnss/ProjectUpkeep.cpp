#include "gnss/ProjectUpkeep.h"

#include "gnss/GnssAdjustmentService.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/quality/CoordinateListings.h"

#include <QDateTime>

#include <algorithm>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqService::GnssAdjustmentService;

void AddToHistory(Project& project, const std::string& text)
{
    project.history.push_back(
        QDateTime::currentDateTime().toString("[yyyy-MM-dd HH:mm:ss] ").toStdString() + text);
}

void ApplySuggestedCentralMeridian(Project& project)
{
    if (project.projection.configured)
        return;
    if (const auto meridian = SuggestCentralMeridian(project)) {
        project.projection.centralMeridian = *meridian;
        project.projection.zoneWidth = 3;
        project.projection.configured = true;
    }
}

void RefreshRinexApproximateStations(Project& project)
{
    static constexpr char prefix[] = "RINEX:";
    auto& stations = project.approximateStations;
    std::erase_if(stations, [](const auto& station) { return station.source.starts_with(prefix); });
    std::set<std::string> known;
    for (const ApproximateStation& station : stations)
        known.insert(station.id);

    const auto offer = [&](const auto& site, const ObservationFile& file) {
        if (site.hasPosition && known.insert(site.station).second)
            stations.push_back({site.station,
                                GnssAdjustmentService::ConvertGeodetic(site.position, true,
                                                                       project.sourceEllipsoid),
                                prefix + file.id});
    };
    for (const ObservationFile& file : project.files)
        offer(file, file);
    for (const ObservationFile& file : project.files) {
        for (const ObservationOccupation& point : file.occupations)
            offer(point, file);
    }
    ApplySuggestedCentralMeridian(project);
}

ApproximateStation& ApproximateStationNamed(Project& project, const std::string& name)
{
    auto& stations = project.approximateStations;
    const auto found = std::ranges::find(stations, name, &ApproximateStation::id);
    return found != stations.end() ? *found
                                   : stations.emplace_back(ApproximateStation{name, {}, {}});
}

void FollowCoordinate(const Project& project, ControlPoint& control)
{
    control.geodeticInput =
        GnssAdjustmentService::ConvertGeodetic(control.coordinate, true, project.sourceEllipsoid);
    control.hasGeodeticInput = true;
}

} // namespace JqWorkflow
