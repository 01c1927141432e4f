#include "gnss/BaselineBatch.h"

#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/TaskSignatures.h"
#include "jobs/ParallelFor.h"

#include <unordered_map>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

using Ids = std::vector<std::string>;

/// Each worker program takes a core and much memory.
constexpr unsigned MaxWorkers = 4;

std::vector<Ids> GroupTasks(const Project& project, const Ids& ids)
{
    const NameIndex tasks(project.tasks, &BaselineTask::id);
    const std::string sharedSettings =
        JqService::Gnss::ProcessingSettingsSignature(project.processingSettings);
    std::map<std::array<std::string, 4>, std::size_t> groupOfRun;
    std::vector<Ids> groups;
    for (const std::string& id : ids) {
        std::size_t group = groups.size();
        const BaselineTask* task = tasks.Find(id);
        if (task && task->recordIndex > 0 && task->observationSelections.empty()) {
            const std::array run{
                task->fromFile, task->toFile, task->solutionMode,
                task->hasOwnSettings
                    ? JqService::Gnss::ProcessingSettingsSignature(task->processingSettings)
                    : sharedSettings};
            group = groupOfRun.try_emplace(run, group).first->second;
        }
        if (group == groups.size())
            groups.emplace_back();
        groups[group].push_back(id);
    }
    return groups;
}

/// Collects the results of one group and passes its news on. Used by one thread.
class GroupRun {
public:
    GroupRun(const Project& project, const Ids& ids, const BatchProgressCallback& progress,
             const BatchFinishedCallback& finished)
        : m_project(project), m_ids(ids), m_progress(progress), m_finished(finished)
    {
    }

    /// The first task's run solves the whole group. Each later one only fetches its own point,
    /// which is no news for the others.
    void Tick(int percent, const std::string& phase)
    {
        const std::size_t next = m_results.size();
        if (!m_progress || next >= m_ids.size() || m_lastTick == std::pair(percent, phase))
            return;
        m_lastTick = {percent, phase};
        m_progress(next == 0 ? m_ids : Ids{m_ids[next]}, "处理中", percent, phase);
    }

    void Finish(const BaselineProcessingResult& result)
    {
        m_results.push_back(result);
        m_lastTick.reset();
        if (m_finished)
            m_finished(result, result.success ? AssessBaselineQuality(m_project, result.solution)
                                              : BaselineQualityAssessment());
        if (m_progress)
            m_progress({result.taskId}, TaskStateText(result), result.success ? 100 : 0,
                       result.message);
    }

    void FailRemaining(const std::string& message)
    {
        for (std::size_t next = m_results.size(); next < m_ids.size(); ++next) {
            BaselineProcessingResult failed;
            failed.taskId = m_ids[next];
            failed.message = message;
            // A listener that throws again must not cost the other groups their results.
            (void)JqShared::Attempt(nullptr, [&] { Finish(failed); });
        }
    }

    std::vector<BaselineProcessingResult> TakeResults() { return std::move(m_results); }

private:
    const Project& m_project;
    const Ids& m_ids;
    const BatchProgressCallback& m_progress;
    const BatchFinishedCallback& m_finished;
    std::vector<BaselineProcessingResult> m_results; // of the first ids, in their order
    std::optional<std::pair<int, std::string>> m_lastTick;
};

} // namespace

const char* TaskStateText(const BaselineProcessingResult& result)
{
    return result.success ? "已完成" : result.canceled ? "已取消" : "失败";
}

std::vector<BaselineProcessingResult> RunBaselineBatch(const Project& project, const Ids& taskIds,
                                                       const JqShared::CancelCallback& cancel,
                                                       const BatchProgressCallback& progress,
                                                       const BatchFinishedCallback& finished,
                                                       const TaskGroupProcessor& processGroup)
{
    Ids unique;
    std::unordered_map<std::string, std::size_t> positions;
    for (const std::string& id : taskIds) {
        if (positions.emplace(id, unique.size()).second)
            unique.push_back(id);
    }
    const std::vector<Ids> groups = GroupTasks(project, unique);

    std::vector<std::vector<BaselineProcessingResult>> resultsOfGroup(groups.size());
    const auto process = [&](std::size_t index, unsigned) {
        GroupRun run(project, groups[index], progress, finished);
        try {
            if (!JqShared::IsCanceled(cancel))
                processGroup(project, groups[index], cancel, std::bind_front(&GroupRun::Tick, &run),
                             std::bind_front(&GroupRun::Finish, &run));
        } catch (...) {
            run.FailRemaining(JqShared::CurrentErrorText());
        }
        resultsOfGroup[index] = run.TakeResults();
    };
    JqShared::ParallelFor(groups.size(), std::min(MaxWorkers, JqShared::HardwareThreads()),
                          process);

    std::vector<BaselineProcessingResult> results;
    for (auto& group : resultsOfGroup)
        std::ranges::move(group, std::back_inserter(results));
    std::ranges::stable_sort(results, {},
                             [&](const auto& result) { return positions.at(result.taskId); });
    return results;
}

} // namespace JqWorkflow
