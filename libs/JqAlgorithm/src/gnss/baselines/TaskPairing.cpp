#include "gnss/baselines/TaskPairing.h"

#include "gnss/GpsTime.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SatelliteEdits.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// A session can lie in two files. Between them there is no baseline.
bool IsOneReceiver(const ObservationFile& first, const ObservationFile& second)
{
    return first.hasPosition && second.hasPosition && first.position == second.position &&
           !first.receiverSerial.empty() && first.receiverSerial == second.receiverSerial;
}

struct StationPair {
    const ObservationFile& base;
    const ObservationFile& rover;
    double start = std::max(base.startGps, rover.startGps);
    double end = std::min(base.endGps, rover.endGps);

    /// A record point may be a single instant.
    bool MakesTask() const
    {
        return (start < end || (start == end && rover.recordPoint)) && IsStaticObservation(base) &&
               (rover.mode == ObservationMode::Static ||
                rover.mode == ObservationMode::Kinematic) &&
               base.station != rover.station && !IsOneReceiver(base, rover);
    }
};

/// Finds tasks, or deleted ones, by their two files and their window. Points into the list.
template <class Task>
class WindowIndex {
public:
    explicit WindowIndex(const std::vector<Task>& tasks)
    {
        for (const Task& task : tasks)
            m_tasks.emplace(Key{task.fromFile, task.toFile, task.startGps}, &task);
    }

    std::vector<const Task*> Find(std::string_view fromFile, std::string_view toFile, double start,
                                  double end) const
    {
        std::vector<const Task*> found;
        const auto last = m_tasks.upper_bound({fromFile, toFile, start + Tolerance});
        for (auto at = m_tasks.lower_bound({fromFile, toFile, start - Tolerance}); at != last;
             ++at) {
            if (std::abs(at->second->endGps - end) < Tolerance)
                found.push_back(at->second);
        }
        return found;
    }

private:
    static constexpr double Tolerance = 1e-6; // seconds
    using Key = std::tuple<std::string_view, std::string_view, double>;
    std::multimap<Key, const Task*> m_tasks;
};

/// Moves a task, new or continued, to its pair.
void PlaceTask(BaselineTask& task, const std::string& id, const StationPair& pair)
{
    const auto& [base, rover, start, end] = pair;
    bool inputsChanged = std::tie(task.from, task.to, task.fromFile, task.toFile) !=
                         std::tie(base.station, rover.station, base.id, rover.id);
    if (task.startGps != start || task.endGps != end) {
        const auto before = task.observationSelections;
        ClipObservationSelections(task.observationSelections, start, end);
        inputsChanged |= task.observationSelections != before;
    }
    task.id = id;
    task.recordIndex = rover.recordIndex;
    task.fromFile = base.id;
    task.toFile = rover.id;
    task.from = base.station;
    task.to = rover.station;
    task.startGps = start;
    task.endGps = end;
    task.startUtc = GpsSecondsToUtcText(start);
    task.endUtc = GpsSecondsToUtcText(end);
    if (task.hasResult)
        std::tie(task.result.id, task.result.from, task.result.to) =
            std::tie(id, task.from, task.to);
    if (inputsChanged)
        MarkTaskOutdated(task);
}

class TaskListBuilder {
public:
    explicit TaskListBuilder(const Project& project)
        : m_oldById(project.tasks, &BaselineTask::id), m_oldByWindow(project.tasks),
          m_deleted(project.deletedTasks)
    {
        for (const Baseline& baseline : project.importedBaselines)
            m_usedIds.insert(baseline.id);
        m_tasks.reserve(project.tasks.size());
    }

    void Offer(const ObservationFile& earlier, const ObservationFile& later)
    {
        const StationPair pair = IsKinematicObservation(earlier) ? StationPair{later, earlier}
                                                                 : StationPair{earlier, later};
        if (!pair.MakesTask() || WasDeleted(pair))
            return;
        const std::string id = MakeBaselineTaskId(pair.base, pair.rover, pair.start, m_usedIds);
        const BaselineTask* old = FindOldTask(pair, id);
        m_tasks.push_back(old ? *old : BaselineTask());
        PlaceTask(m_tasks.back(), id, pair);
    }

    std::vector<BaselineTask> TakeTasks() { return std::move(m_tasks); }

private:
    bool WasDeleted(const StationPair& pair) const
    {
        return !m_deleted.Find(pair.base.id, pair.rover.id, pair.start, pair.end).empty() ||
               !m_deleted.Find(pair.rover.id, pair.base.id, pair.start, pair.end).empty();
    }

    const BaselineTask* FindOldTask(const StationPair& pair, const std::string& id) const
    {
        const auto found = m_oldByWindow.Find(pair.base.id, pair.rover.id, pair.start, pair.end);
        if (found.empty())
            return m_oldById.Find(id);
        // Two record points of one file can have the same window.
        for (const BaselineTask* task : found) {
            if (task->recordIndex == pair.rover.recordIndex)
                return task;
        }
        return found.front();
    }

    NameIndex<BaselineTask> m_oldById;
    WindowIndex<BaselineTask> m_oldByWindow;
    WindowIndex<DeletedBaselineTask> m_deleted;
    std::set<std::string> m_usedIds;
    std::vector<BaselineTask> m_tasks;
};

/// Each record point, and each file that has none.
std::vector<ObservationFile> ListStations(const std::vector<ObservationFile>& files)
{
    std::vector<ObservationFile> stations;
    for (const ObservationFile& file : files) {
        if (file.occupations.empty())
            stations.push_back(file);
        for (int point = 1; point <= std::ssize(file.occupations); ++point)
            stations.push_back(ObservationForRecordPoint(file, point));
    }
    return stations;
}

std::vector<BaselineTask> DeriveTasks(const Project& project)
{
    const std::vector<ObservationFile> stations = ListStations(project.files);
    std::vector<const ObservationFile*> all;
    std::vector<const ObservationFile*> bases;
    for (const ObservationFile& station : stations) {
        all.push_back(&station);
        if (IsStaticObservation(station))
            bases.push_back(&station);
    }
    // Every task needs a static end, so thousands of record points never meet each other.
    TaskListBuilder builder(project);
    for (const ObservationFile& station : stations) {
        const auto& partners = IsStaticObservation(station) ? all : bases;
        for (auto at = std::ranges::upper_bound(partners, &station); at != partners.end(); ++at)
            builder.Offer(station, **at);
    }
    return builder.TakeTasks();
}

} // namespace

void PairBaselineTasks(Project& project)
{
    project.tasks = DeriveTasks(project);
}

} // namespace JqAlgorithm::Gnss
