#include "gnss/ProjectUpkeep.h"

#include "ErrorText.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/quality/CoordinateListings.h"

#include <QDateTime>

#include <algorithm>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqDomain::GaussProjectionSettings;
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

void MoveComputedTarget(const ControlPoint& stored, const GaussProjectionSettings& storedProjection,
                        ControlPoint& edited, const GaussProjectionSettings& projection)
{
    constexpr double Rounding = 1e-6; // metres
    const auto onPlane = [](const Triple& coordinate, const GaussProjectionSettings& settings) {
        return ToTriple(JqAlgorithm::TransformToTargetPlane(ToPoint(coordinate), settings));
    };
    if (!stored.hasTarget || edited.target != stored.target || !storedProjection.configured ||
        (edited.coordinate == stored.coordinate && projection == storedProjection))
        return;
    (void)JqShared::Attempt(nullptr, [&] {
        const auto [dx, dy, dH] = onPlane(stored.coordinate, storedProjection) - stored.target;
        if (std::hypot(dx, dy) > Rounding)
            return;
        const Triple moved = onPlane(edited.coordinate, projection);
        edited.target = {moved[0], moved[1], stored.target[2]};
        if (!stored.hasTargetHeight || std::abs(dH) > Rounding)
            return; // none, or one that the user typed
        // A ticked one is known. Any other is an ellipsoidal height when nothing converts it.
        const bool isKnown = edited.targetVertical || HasTargetConversion(projection);
        edited.SetTargetHeight(isKnown ? std::optional(moved[2]) : std::nullopt);
    });
}

void FollowCoordinate(const Project& project, const ControlPoint& stored, ControlPoint& edited)
{
    edited.geodeticInput =
        GnssAdjustmentService::ConvertGeodetic(edited.coordinate, true, project.sourceEllipsoid);
    edited.hasGeodeticInput = true;
    MoveComputedTarget(stored, project.projection, edited, project.projection);
}

bool OutdateKinematicTasksOfBase(Project& project, const std::string& station)
{
    const NameIndex files(project.files, &ObservationFile::id);
    bool any = false;
    for (BaselineTask& task : project.tasks) {
        if (task.from != station)
            continue;
        const ObservationFile* rover = files.Find(task.toFile);
        if (IsKinematicTask(task, rover) || IsTrajectorySolution(task.result)) {
            MarkTaskOutdated(task);
            any = true;
        }
    }
    return any;
}

} // namespace JqWorkflow
