#include "gnss/baselines/TaskParticipation.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/quality/ResultGrading.h"
#include "text/NumberText.h"

#include <algorithm>
#include <deque>
#include <numeric>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

struct Participation {
    bool enabled;
    std::string reason;
};

bool FilesFitTask(const BaselineTask& task, const ObservationFile* base,
                  const ObservationFile* rover)
{
    return base && rover && base != rover && base->station == task.from &&
           (task.recordIndex != 0 || rover->station == task.to);
}

Participation JudgePeriods(const BaselineTask& task)
{
    if (!IsValidGpsPeriod(task.startGps, task.endGps) || task.startGps == task.endGps)
        return {false, "任务观测时段无效，不自动参与平差"};
    double start = 0;
    double end = 0;
    const bool readable = JqShared::Attempt(nullptr, [&] {
        start = UtcTextToGpsSeconds(task.result.observationStart);
        end = UtcTextToGpsSeconds(task.result.observationEnd);
    });
    if (!readable || start >= end)
        return {false, "成果观测时段缺失或无效，不自动参与平差"};
    if (std::max(start, task.startGps) >= std::min(end, task.endGps))
        return {false, "成果与任务没有有效共同观测时段，不自动参与平差"};
    return {true, "自动参与：当前解算成果有效且单条质量合格"};
}

bool IsTrajectoryTask(const BaselineTask& task, const ObservationFile* rover)
{
    return rover && rover->mode == ObservationMode::Kinematic && task.recordIndex == 0;
}

Participation Decide(const Project& project, const BaselineTask& task,
                     const NameIndex<ObservationFile>& files)
{
    const ObservationFile* rover = files.Find(task.toFile);
    if (IsTrajectoryTask(task, rover))
        return {false, "动态轨迹不参与静态网平差"};
    if (task.adjustmentManual)
        return {task.result.enabled,
                task.result.enabled ? "人工指定参与平差" : "人工指定不参与平差"};
    if (!task.hasResult)
        return {false, "尚无解算成果，不自动参与平差"};
    if (!task.current)
        return {false, "解算成果已过期，不自动参与平差"};
    if (const auto quality = AssessTaskQuality(project, task); !quality.qualified)
        return {false, "单条质量不合格：" + quality.message};
    if (!FilesFitTask(task, files.Find(task.fromFile), rover))
        return {false, "观测来源缺失或与测站不一致，不自动参与平差"};
    return JudgePeriods(task);
}

bool IsSwitchedOff(const BaselineTask& task)
{
    return task.adjustmentManual && !task.result.enabled;
}

/// In the order of QualityCheckKind.
constexpr std::array<const char*, 3> NotedCheckNames = {"重复基线", "同步环", "异步环"};

struct Excess {
    int count = 0;
    double largestMm = 0;
};
using ExcessByKind = std::array<Excess, NotedCheckNames.size()>;

/// An excess that rests on incomplete evidence isn't held against a baseline.
std::unordered_map<std::string_view, ExcessByKind> CountExcesses(const QualityCheckSet& checks)
{
    std::unordered_map<std::string_view, ExcessByKind> excesses;
    for (const QualityCheckItem& item : checks.items) {
        const auto kind = std::size_t(item.kind);
        if (kind >= NotedCheckNames.size() || StatusOf(item) != QualityStatus::Exceeded)
            continue;
        for (const std::string& id : item.baselineIds) {
            Excess& excess = excesses[id][kind];
            ++excess.count;
            excess.largestMm = std::max(excess.largestMm, item.totalMm);
        }
    }
    return excesses;
}

void NoteExcesses(BaselineTask& task, const ExcessByKind& excesses)
{
    for (std::size_t kind = 0; kind < excesses.size(); ++kind) {
        const auto [count, largestMm] = excesses[kind];
        if (count > 0)
            task.qualityIssues.push_back(std::string("参与的") + NotedCheckNames[kind] + "有 " +
                                         std::to_string(count) + " 项超限（最大较差/闭合差 " +
                                         JqShared::FormatFixedNumber(largestMm, 1) +
                                         " mm），需联合复核组成基线");
    }
}

} // namespace

void EvaluateAdjustmentParticipation(Project& project)
{
    const NameIndex files(project.files, &ObservationFile::id);
    for (BaselineTask& task : project.tasks) {
        auto [enabled, reason] = Decide(project, task, files);
        task.result.enabled = enabled;
        task.adjustmentReason = std::move(reason);
    }
}

LeftOutBaselines FindLeftOutBaselines(const Project& project)
{
    enum Reason { Outdated, Unsolved, Unqualified, SwitchedOff };
    constexpr std::array names = {"待重算", "未解算", "单条检核未通过", "人工停用"};
    std::array<int, names.size()> counts{};
    LeftOutBaselines left;

    const NameIndex files(project.files, &ObservationFile::id);
    for (const BaselineTask& task : project.tasks) {
        const bool solved = HasCurrentResult(task);
        if (IsTrajectoryTask(task, files.Find(task.toFile)) || (solved && task.result.enabled))
            continue;
        const bool switchedOff = IsSwitchedOff(task);
        ++counts[switchedOff      ? SwitchedOff
                 : solved         ? Unqualified
                 : task.hasResult ? Outdated
                                  : Unsolved];
        if (!switchedOff && !solved && task.processingEnabled)
            left.solvable.push_back(task.id);
    }
    counts[SwitchedOff] +=
        int(std::ranges::count(project.importedBaselines, false, &Baseline::enabled));

    for (std::size_t reason = 0; reason < names.size(); ++reason) {
        if (counts[reason] > 0)
            left.text += (left.text.empty() ? "：" : "，") + std::string(names[reason]) + " " +
                         std::to_string(counts[reason]) + " 条";
    }
    if (counts[SwitchedOff] > 0)
        left.text += "（也不参与检核）";
    if (!left.text.empty())
        left.text = std::to_string(std::reduce(counts.begin(), counts.end())) +
                    " 条基线不参与平差" + left.text;
    return left;
}

SharedObservationQuality UpdateTaskQualityIssues(Project& project,
                                                 const SharedObservationQuality& previous)
{
    const SharedObservationQuality quality = EvaluateObservationQuality(project, previous);
    auto excesses = CountExcesses(quality->checks);
    for (BaselineTask& task : project.tasks) {
        task.qualityIssues.clear();
        if (!HasCurrentResult(task))
            continue;
        if (!IsTrajectorySolution(task.result))
            task.qualityIssues = CheckTaskSolution(project, task);
        NoteExcesses(task, excesses[task.id]);
        if (!quality->checks.complete)
            task.qualityIssues.push_back("网络检核组合达到枚举上限，尚未完成全部组合检查");
        if (task.state == "待复核") // from older projects
            task.state = "已完成";
    }
    return quality;
}

SharedObservationQuality EvaluateObservationQuality(const Project& project,
                                                    const SharedObservationQuality& previous)
{
    NetworkInput checked = project;
    checked.baselines.resize(project.importedBaselines.size()); // they come first
    std::deque<Baseline> leftOut;                               // of the adjustment alone
    for (const BaselineTask& task : project.tasks) {
        if (IsInNetwork(task) && !IsSwitchedOff(task) && IsFixedSolution(task.result))
            checked.baselines.push_back(task.result.enabled ? &task.result
                                                            : &leftOut.emplace_back(task.result));
    }
    for (Baseline& baseline : leftOut)
        baseline.enabled = true;
    return CheckRawObservations(checked, previous);
}

QualityCheckSet ProjectQualityChecks(const Project& project, const ObservationQuality& quality,
                                     const AdjustmentResult* result)
{
    return QualityChecksFor(project, quality, result);
}

} // namespace JqAlgorithm::Gnss
