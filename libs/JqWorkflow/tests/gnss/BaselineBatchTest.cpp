#include "gnss/BaselineBatch.h"

#include "ControllerFixtures.h"

#include <mutex>
#include <thread>

using JqWorkflow::RunBaselineBatch;
using testing::ElementsAre;
using testing::UnorderedElementsAre;
using Ids = std::vector<std::string>;
using Results = std::vector<BaselineProcessingResult>;

namespace {

/// "p1" to "p5" are record points of one pair of files; any other id names no task.
Project PointProject()
{
    Project project;
    for (int n = 1; n <= 5; ++n) {
        BaselineTask& task = project.tasks.emplace_back();
        task.id = "p" + std::to_string(n);
        task.recordIndex = n;
    }
    return project;
}

/// Stands in for the worker: `before` runs ahead of each task, which then succeeds.
JqWorkflow::TaskGroupProcessor
Solver(const std::function<void(const Ids& group, const std::string& id,
                                const JqShared::ProgressCallback&)>& before)
{
    return [before](const Project&, const Ids& group, auto&, auto& progress, auto& onResult) {
        Results results;
        for (const std::string& id : group) {
            before(group, id, progress);
            results.emplace_back().taskId = id;
            results.back().success = true;
            onResult(results.back());
        }
        return results;
    };
}

Ids Summaries(const Results& results)
{
    Ids texts;
    for (const auto& result : results)
        texts.push_back(result.taskId + (result.success ? "" : ":" + result.message));
    return texts;
}

} // namespace

TEST(BaselineBatch, GroupsThePointsOfOneRunAndAnswersInTheOrderAsked)
{
    Project project = PointProject();
    project.tasks[1].observationSelections = {{"G05", false, {}}};
    project.tasks[2].hasOwnSettings = true; // the same as the project's
    project.tasks[3].hasOwnSettings = true;
    project.tasks[3].processingSettings.interval = 30;
    std::mutex mutex;
    std::set<Ids> groups;
    const auto results = RunBaselineBatch(project, {"p5", "a", "p2", "p1", "a", "p4", "p3"}, {}, {},
                                          {}, Solver([&](const Ids& group, auto&, auto&) {
                                              const std::lock_guard lock(mutex);
                                              groups.insert(group);
                                          }));
    EXPECT_THAT(groups,
                UnorderedElementsAre(Ids{"p5", "p1", "p3"}, Ids{"a"}, Ids{"p2"}, Ids{"p4"}));
    EXPECT_THAT(Summaries(results), ElementsAre("p5", "a", "p2", "p1", "p4", "p3"));
}

TEST(BaselineBatch, PassesOnOnlyNewsAndNoneForAFinishedTask)
{
    Ids calls;
    RunBaselineBatch(
        PointProject(), {"p1", "p2", "p3"}, {},
        [&](const Ids& ids, const std::string& state, int percent, auto&) {
            calls.push_back(ids.front() + ".." + ids.back() + state + std::to_string(percent));
        },
        [&](auto& result, auto& quality) { calls.push_back(result.taskId + quality.status); },
        Solver([](auto&, auto&, auto& progress) {
            for (int tick = 0; tick < 3; ++tick)
                progress(50, "解算");
        }));
    EXPECT_THAT(calls, ElementsAre("p1..p3处理中50", "p1不合格", "p1..p1已完成100",
                                   "p2..p2处理中50", "p2不合格", "p2..p2已完成100",
                                   "p3..p3处理中50", "p3不合格", "p3..p3已完成100"));
}

TEST(BaselineBatch, AnExceptionFailsOnlyTheRestOfItsGroup)
{
    std::atomic<int> reported = 0;
    const auto results = RunBaselineBatch(
        PointProject(), {"p1", "p2", "p3", "a"}, {}, {}, [&](auto&, auto&) { ++reported; },
        Solver([](auto&, const std::string& id, auto&) { Require(id != "p2", "坏了"); }));
    EXPECT_THAT(Summaries(results), ElementsAre("p1", "p2:坏了", "p3:坏了", "a"));
    EXPECT_EQ(reported, 4);
}

TEST(BaselineBatch, RunsAtMostFourAtOnceAndStartsNoneAfterACancel)
{
    std::atomic<int> started = 0;
    std::atomic<bool> canceled = false;
    const auto results = RunBaselineBatch(
        {}, {"a", "b", "c", "d", "e", "f", "g", "h", "i"}, [&] { return canceled.load(); }, {}, {},
        Solver([&](auto&, auto&, auto&) {
            ++started;
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            canceled = true;
        }));
    EXPECT_THAT(started.load(), testing::AllOf(testing::Ge(1), testing::Le(4)));
    EXPECT_EQ(std::ssize(results), started);
}

TEST(BaselineBatch, AnUnknownTaskFailsWithoutAWorker)
{
    const auto results = RunBaselineBatch({}, {"a"});
    ASSERT_EQ(results.size(), 1u);
    EXPECT_STREQ(JqWorkflow::TaskStateText(results[0]), "失败");
}
