#include "gnss/RecordPointPositions.h"

#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/quality/CoordinateListings.h"
#include "text/Utf8.h"

#include <algorithm>
#include <map>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

const char* PpkSolutionClass(const Baseline& solution)
{
    const QString status = ToQString(solution.solutionStatus).toLower();
    return status == "fixed"    ? "PPK固定解"
           : status == "float"  ? "PPK浮动解"
           : status == "single" ? "PPK单点解"
                                : "PPK解算";
}

struct SolvedPosition {
    Triple xyz;
    const Baseline* solution;
};

/// By the record points' names.
std::multimap<std::string_view, SolvedPosition> ParticipatingPositions(const Project& project)
{
    const NameIndex files(project.files, &ObservationFile::id);
    std::map<std::string_view, Triple> bases; // by file
    std::multimap<std::string_view, SolvedPosition> positions;
    for (const BaselineTask& task : project.tasks) {
        const ObservationFile* file = files.Find(task.fromFile);
        if (!file || !HasCurrentResult(task) || !task.result.enabled ||
            !IsRecordPointSolution(task.result))
            continue;
        const auto [base, isNew] = bases.try_emplace(task.fromFile);
        if (isNew)
            base->second = JqService::Gnss::ResolveStationCoordinate(project, *file).position;
        positions.emplace(task.to, SolvedPosition{base->second + task.result.delta, &task.result});
    }
    return positions;
}

} // namespace

void TakePointPosition(Project& project, const std::string& name,
                       const BaselineProcessingResult& result)
{
    if (result.canceled || !result.hasPointCoordinate || !IsRecordPointSolution(result.solution))
        return;
    ApproximateStationNamed(project, name) = {
        name,
        {result.pointLatitude, result.pointLongitude, result.pointHeight},
        PpkSolutionClass(result.solution)};
}

void FollowRecordPointBaselines(Project& project)
{
    constexpr double SamePosition = 0.001; // metres
    const auto solved = ParticipatingPositions(project);
    for (ApproximateStation& station : project.approximateStations) {
        const auto [first, last] = solved.equal_range(station.id);
        if (first == last || !IsPpkStationSource(station.source))
            continue;
        const Triple stored = ToGeocentric(station.geodetic, project.sourceEllipsoid);
        const bool isGiven = std::any_of(first, last, [&](const auto& entry) {
            return Length(entry.second.xyz - stored) < SamePosition;
        });
        if (isGiven)
            continue;
        const auto& [xyz, solution] = std::prev(last)->second;
        station.geodetic = ToGeodetic(xyz, project.sourceEllipsoid);
        station.source = PpkSolutionClass(*solution);
    }
}

void KeepRecordPointBaselines(Project& project)
{
    constexpr double LargestMove = 10; // metres, which change a vector of 10 km by 5 mm
    JqService::Gnss::ObservationSignatureCache cache;
    for (BaselineTask& task : project.tasks) {
        const ObservationFile* file = FindObservationFile(project, task.fromFile);
        if (!file || !task.current || task.recordIndex < 1)
            continue;
        const Triple base = JqService::Gnss::ResolveStationCoordinate(project, *file).position;
        const Triple solved = ToGeocentric(task.result.ppkBaseGeodetic, project.sourceEllipsoid);
        if (Length(base - solved) < LargestMove)
            task.inputSignature = JqService::Gnss::TaskInputSignature(project, task, cache);
    }
}

} // namespace JqWorkflow
