#include "gnss/import/ImportedObservations.h"

#include "gnss/baselines/BaselineTasks.h"

#include <algorithm>
#include <utility>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

using Names = std::set<std::string>;

/// Works on files and on record points.
bool KeepSettledHeights(auto& fresh, const auto& old)
{
    const bool settled =
        old.antennaHeightReference == PhaseCenterReference || !old.antennaSnapshot.empty();
    if (settled)
        CopyAntennaHeights(fresh, old);
    return settled;
}

Names NetworkPointNames(const Project& project)
{
    Names names;
    for (const ApproximateStation& station : project.approximateStations)
        names.insert(station.id);
    for (const ControlPoint& control : project.controls)
        names.insert(control.id);
    for (const Baseline& baseline : project.baselines)
        names.insert({baseline.from, baseline.to});
    for (const BaselineTask& task : project.tasks)
        names.insert({task.from, task.to});
    if (project.hasReference)
        names.insert(project.referencePoint);
    return names;
}

/// `all` also holds the names that points further on will claim.
void SeparatePpkPointName(Names& taken, Names& all, ObservationFile& file, std::string& name)
{
    if (taken.insert(name).second)
        return;
    std::string candidate;
    int number = 2;
    do
        candidate = name + "_" + std::to_string(number++);
    while (!all.insert(candidate).second);
    taken.insert(candidate);
    file.importWarnings.push_back("PPK 同名点独立保留：" + name + " → " + candidate);
    name = candidate;
}

} // namespace

void ReplaceChangedObservation(ObservationFile& file, ObservationFile fresh)
{
    fresh.id = file.id;
    fresh.station = file.station;
    fresh.cacheId = file.cacheId;
    fresh.navigation = file.navigation;
    fresh.mode = fresh.occupations.empty() ? file.mode : ObservationMode::Kinematic;
    if (KeepSettledHeights(fresh, file))
        fresh.antenna = file.antenna;
    const std::size_t common = std::min(fresh.occupations.size(), file.occupations.size());
    for (std::size_t i = 0; i < common; ++i) {
        ObservationOccupation& point = fresh.occupations[i];
        if (const ObservationOccupation& old = file.occupations[i];
            old.startGps == point.startGps) {
            point.station = old.station;
            KeepSettledHeights(point, old);
        }
    }
    file = std::move(fresh);
}

void MoveObservationSource(Project& project, ObservationFile& file, const std::string& path)
{
    if (file.path == path)
        return;
    const std::string oldPath = std::exchange(file.path, path);
    file.name = path.substr(path.rfind('/') + 1);
    project.cachedFiles.erase(oldPath);
    if (!file.cacheId.empty())
        project.cachedFiles[path] = file.cacheId;
    for (ObservationFile& other : project.files)
        std::ranges::replace(other.navigation, oldPath, path);
    std::ranges::replace(project.navigationFiles, oldPath, path);
}

void MarkTasksOfFilesOutdated(Project& project, const std::set<std::string>& fileIds)
{
    for (BaselineTask& task : project.tasks) {
        if (fileIds.contains(task.fromFile) || fileIds.contains(task.toFile))
            MarkTaskOutdated(task);
    }
}

void SeparatePpkPointNames(Project& project, const std::set<std::string>& newFileIds)
{
    const auto isNewRover = [&](const ObservationFile& file) {
        return newFileIds.contains(file.id) && file.mode == ObservationMode::Kinematic;
    };
    Names taken = NetworkPointNames(project);
    Names all;
    for (const ObservationFile& file : project.files) {
        (isNewRover(file) && file.occupations.empty() ? all : taken).insert(file.station);
        for (const ObservationOccupation& point : file.occupations)
            (newFileIds.contains(file.id) ? all : taken).insert(point.station);
    }
    all.insert(taken.begin(), taken.end());

    for (ObservationFile& file : project.files) {
        if (!isNewRover(file))
            continue;
        if (file.occupations.empty())
            SeparatePpkPointName(taken, all, file, file.station);
        for (ObservationOccupation& point : file.occupations)
            SeparatePpkPointName(taken, all, file, point.station);
    }
}

} // namespace JqAlgorithm::Gnss
