#include "gnss/baselines/TaskRebuild.h"

#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/TaskEdits.h"
#include "gnss/baselines/TaskSignatures.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using namespace JqTest;
using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> IdsOf(const auto& records)
{
    std::vector<std::string> ids;
    for (const auto& record : records)
        ids.push_back(record.id);
    return ids;
}

std::vector<std::string> NetworkOf(const Project& project)
{
    std::vector<std::string> ids;
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project))
        ids.push_back(baseline->id);
    return ids;
}

Project Rebuilt(std::vector<ObservationFile> files)
{
    Project project{.files = std::move(files)};
    RebuildBaselineTasks(project);
    return project;
}

void SolveAll(Project& project)
{
    for (BaselineTask& task : project.tasks) {
        Solve(task);
        task.inputSignature = TaskInputSignature(project, task);
    }
    RebuildBaselineTasks(project);
}

TEST(TaskRebuild, PairsEachStaticFileWithWhatWasObservedMeanwhile)
{
    auto again = StaticFile("A", 150, 3600);
    again.id = "A-again";
    auto points = KinematicFile("K", 2);
    points.occupations[0].endGps = points.occupations[0].startGps; // one instant
    const Project project = Rebuilt({points, StaticFile("A"), KinematicFile("车"),
                                     StaticFile("B", 3599, 4000), StaticFile("C", 4000, 5000)});
    EXPECT_THAT(IdsOf(project.tasks),
                ElementsAre("A-K1_2405010809_记录1", "A-K2_2405010810_记录2", "A-车_2405010807",
                            "A-B_2405010907", "B-车_2405010907"));
    const BaselineTask& task = project.tasks[3];
    EXPECT_EQ(task.startUtc + " " + task.endUtc, "2024-05-01T09:07:29Z 2024-05-01T09:07:30Z");
    EXPECT_EQ(task.state, "未处理");
    EXPECT_EQ(project.tasks[1].toFile, "K-file");
    EXPECT_EQ(project.tasks[1].recordIndex, 2);
    EXPECT_THAT(Rebuilt({StaticFile("A"), again}).tasks, IsEmpty());

    ObservationFile copy = StaticFile("A_2");
    ObservationFile original = StaticFile("A");
    copy.receiverSerial = original.receiverSerial = "1234";
    EXPECT_THAT(Rebuilt({original, copy}).tasks, IsEmpty());
}

TEST(TaskRebuild, KeepsDeletedTasksAway)
{
    Project project = Rebuilt({StaticFile("A"), StaticFile("B"), StaticFile("C")});
    project.deletedTasks = {{"B-file", "A-file", SessionStart + 5e-7, SessionStart + 3600},
                            {"A-file", "C-file", SessionStart, SessionStart + 3599}};
    RebuildBaselineTasks(project);
    EXPECT_THAT(IdsOf(project.tasks), ElementsAre("A-C_2405010807", "B-C_2405010807"));
}

TEST(TaskRebuild, ResultsFollowTheirTasksIntoTheNetworkAndOutOfIt)
{
    Project project = Rebuilt({StaticFile("A"), StaticFile("B"), StaticFile("C")});
    Baseline imported = GoodSolution();
    std::tie(imported.id, imported.from, imported.to) = std::tuple("imported", "X", "Y");
    project.importedBaselines = {imported};
    SolveAll(project);
    EXPECT_THAT(NetworkOf(project),
                ElementsAre("imported", "A-B_2405010807", "A-C_2405010807", "B-C_2405010807"));
    EXPECT_TRUE(project.tasks[0].result.enabled);

    const Project before = project;
    const auto quality = RebuildBaselineTasks(project);
    EXPECT_EQ(RebuildBaselineTasks(project, false, quality), quality);
    EXPECT_TRUE(project == before);

    project.files[1].station = "D";
    RebuildBaselineTasks(project);
    EXPECT_EQ(project.tasks[0].id, "A-D_2405010807");
    EXPECT_EQ(project.tasks[0].state, "待重算");
    EXPECT_EQ(project.tasks[0].result.delta, before.tasks[0].result.delta);
    EXPECT_THAT(NetworkOf(project), ElementsAre("imported", "A-C_2405010807"));

    project.files[2].id = "C-anew"; // the same station from another file
    RebuildBaselineTasks(project);
    EXPECT_EQ(project.tasks[1].toFile, "C-anew");
    EXPECT_THAT(NetworkOf(project), ElementsAre("imported"));
}

TEST(TaskRebuild, ATaskLeavesAnImportedBaselineItsName)
{
    Project project{.files = {StaticFile("A"), StaticFile("B")}};
    Baseline& imported = project.importedBaselines.emplace_back(GoodSolution());
    std::tie(imported.id, imported.from, imported.to) = std::tuple("A-B_2405010807", "A", "B");
    SolveAll(project); // makes the task
    SolveAll(project);
    EXPECT_THAT(NetworkOf(project), ElementsAre("A-B_2405010807", "A-B_2405010807_2"));
}

TEST(TaskRebuild, RecordPointsWithOneWindowKeepTheirOwnResults)
{
    auto points = KinematicFile("K", 2);
    points.occupations[1] = points.occupations[0];
    points.occupations[1].station = "K2";
    Project project = Rebuilt({StaticFile("A"), points});
    Solve(project.tasks[1]);
    RebuildBaselineTasks(project);
    EXPECT_THAT(NetworkOf(project), ElementsAre("A-K2_2405010809_记录2"));
}

TEST(TaskRebuild, AShrunkenWindowCutsTheExcludedPeriodsSoThatTheProjectOpens)
{
    ProjectOnDisk job({StaticFile("A"), StaticFile("B")});
    const double t = SessionStart;
    job.project.tasks[0].observationSelections = {{"C01", false, {{t + 3000, t + 3100}}},
                                                  {"G01", true, {{t + 900, t + 1100}}},
                                                  {"G02", true, {{t + 2000, t + 2100}}}};
    job.project.files[1].endGps = t + 1000;
    RebuildBaselineTasks(job.project);
    EXPECT_THAT(job.savedAndOpened().tasks.at(0).observationSelections,
                ElementsAre(ObservationSelection{"C01", false, {}},
                            ObservationSelection{"G01", true, {{t + 900, t + 1000}}}));
}

TEST(TaskRebuild, FoldsRecordPointFilesOfOlderProjects)
{
    ObservationFile whole = KinematicFile("K", 2);
    whole.path = "/gone/K.hcn";
    Project project = Rebuilt({StaticFile("A"), whole});
    SolveAll(project);
    project.files.pop_back();
    for (const int n : {1, 2}) {
        project.files.push_back(JqAlgorithm::Gnss::ObservationForRecordPoint(whole, n));
        project.tasks[n - 1].toFile = project.files.back().id += "-point-" + std::to_string(n);
    }
    project.deletedTasks = {{"A-file", "K-file-point-1", SessionStart + 100, SessionStart + 110}};
    RebuildBaselineTasks(project);

    ASSERT_THAT(IdsOf(project.files), ElementsAre("A-file", "K-file"));
    EXPECT_EQ(project.files[1].occupations, whole.occupations);
    EXPECT_EQ(project.files[1].endGps, SessionStart + 210);
    ASSERT_THAT(IdsOf(project.tasks), ElementsAre("A-K2_2405010810_记录2"));
    EXPECT_EQ(project.tasks[0].state, "待重算");
}

TEST(TaskRebuild, OpeningOutdatesOnlyWhatHasChangedOrLostItsCache)
{
    ProjectOnDisk job({StaticFile("A"), StaticFile("B"), StaticFile("C"), StaticFile("D")});
    job.project.files[0].importWarnings = {"提示"};
    SolveAll(job.project);
    Project project = job.savedAndOpened();
    EXPECT_EQ(NetworkOf(project).size(), 6u);

    project.files[2].antennaDelta[2] = 1.6;
    QDir saved(job.folder.path("observations"));
    ASSERT_TRUE(saved.remove(saved.entryList({"*D-cache*"}).value(0)));
    RefreshTasksOnOpen(project, true);
    EXPECT_THAT(NetworkOf(project), ElementsAre("A-B_2405010807"));
    EXPECT_EQ(project.files[0].status, "已缓存；有导入提示");
    EXPECT_EQ(project.files[3].status, "工程内部缓存缺失");
}

TEST(TaskRebuild, AControlPointOnTheBaseOutdatesOnlyKinematicResults)
{
    Project project = Rebuilt({StaticFile("A"), StaticFile("B", 500, 900), KinematicFile("K", 1)});
    SolveAll(project);
    InvalidateChangedKinematicTasks(project);
    EXPECT_EQ(NetworkOf(project).size(), 2u);
    project.controls = {{.id = "a ", .coordinate = SitePosition}};
    InvalidateChangedKinematicTasks(project);
    EXPECT_THAT(NetworkOf(project), ElementsAre("A-B_2405010815"));
}

TEST(TaskParticipation, GivesTheFirstReasonThatHolds)
{
    const struct {
        std::function<void(BaselineTask&, ObservationFile&)> change;
        bool enabled;
        const char* reason;
    } cases[] = {
        {[](auto&, auto&) {}, true, "自动参与：当前解算成果有效且单条质量合格"},
        {[](auto& t, auto& rover) { t.adjustmentManual = true, rover.mode = "动态"; }, false,
         "动态轨迹不参与静态网平差"},
        {[](auto& t, auto&) { t.adjustmentManual = true, t.result.rms = 1; }, true,
         "人工指定参与平差"},
        {[](auto& t, auto&) { t.adjustmentManual = true, t.result.enabled = false; }, false,
         "人工指定不参与平差"},
        {[](auto& t, auto&) { t.hasResult = false; }, false, "尚无解算成果，不自动参与平差"},
        {[](auto& t, auto&) { t.current = false; }, false, "解算成果已过期，不自动参与平差"},
        {[](auto& t, auto&) { t.result.solutionStatus = "Float"; }, false,
         "单条质量不合格：浮点解，尚未通过整数固定检核"},
        {[](auto&, auto& rover) { rover.station = "Z"; }, false,
         "观测来源缺失或与测站不一致，不自动参与平差"},
        {[](auto& t, auto&) { t.endGps = t.startGps; }, false, "任务观测时段无效，不自动参与平差"},
        {[](auto& t, auto&) { t.result.observationEnd = "昨天"; }, false,
         "成果观测时段缺失或无效，不自动参与平差"},
        {[](auto& t, auto&) { t.startGps += 3600, t.endGps += 3600; }, false,
         "成果与任务没有有效共同观测时段，不自动参与平差"},
    };
    for (const auto& c : cases) {
        Project project = Rebuilt({StaticFile("A"), StaticFile("B")});
        SolveAll(project);
        c.change(project.tasks[0], project.files[1]);
        JqAlgorithm::Gnss::EvaluateAdjustmentParticipation(project);
        EXPECT_EQ(project.tasks[0].adjustmentReason, c.reason);
        EXPECT_EQ(project.tasks[0].result.enabled, c.enabled) << c.reason;
    }
}

TEST(TaskParticipation, CountsWhatIsLeftOutByReason)
{
    using JqAlgorithm::Gnss::FindLeftOutBaselines;
    Project project = Rebuilt(
        {StaticFile("A"), StaticFile("B"), StaticFile("C"), StaticFile("D"), KinematicFile("K")});
    SolveAll(project);
    project.tasks.back().hasResult = false; // a trajectory is none of the network's
    EXPECT_EQ(FindLeftOutBaselines(project).text, "");

    auto& tasks = project.tasks;
    tasks[0].current = false;
    tasks[0].adjustmentManual = true; // switched on, but its old result isn't used
    tasks[1].current = tasks[1].processingEnabled = false;
    tasks[2].hasResult = false;
    project.importedBaselines.push_back({.id = "imported", .enabled = false});
    const auto left = FindLeftOutBaselines(project);
    EXPECT_EQ(left.text, "4 条基线不参与平差：待重算 2 条，未解算 1 条，"
                         "人工停用 1 条（也不参与检核）");
    EXPECT_THAT(left.solvable, ElementsAre(tasks[0].id, tasks[2].id));
}

TEST(TaskParticipation, AnOpenLoopIsNotedOnItsTasksUntilOneIsSwitchedOff)
{
    Project project = Rebuilt({StaticFile("A"), StaticFile("B"), StaticFile("C")});
    Solve(project.tasks[0], GoodSolution({1000, 0, 0}));
    Solve(project.tasks[1], GoodSolution({0, 1000, 0}));
    Solve(project.tasks[2], GoodSolution({-1000.3, 1000.4, 0}));
    project.tasks[2].state = "待复核";
    RebuildBaselineTasks(project);
    for (const BaselineTask& task : project.tasks) {
        EXPECT_THAT(
            task.qualityIssues,
            ElementsAre("参与的同步环有 1 项超限（最大较差/闭合差 500.0 mm），需联合复核组成基线"));
        EXPECT_EQ(task.state, "已完成");
    }

    Project switched = project;
    switched.tasks[2].adjustmentManual = true;
    switched.tasks[2].result.enabled = false;
    RebuildBaselineTasks(switched);
    for (const BaselineTask& task : switched.tasks)
        EXPECT_THAT(task.qualityIssues, IsEmpty());

    project.tasks[2].result.solutionStatus = "Float"; // closes no loop
    RebuildBaselineTasks(project);
    EXPECT_THAT(project.tasks[0].qualityIssues, IsEmpty());
    EXPECT_THAT(project.tasks[2].qualityIssues, ElementsAre("浮点解，尚未通过整数固定检核"));
}

TEST(TaskEdits, OnlyARealChangeOfSatellitesOutdatesTheResult)
{
    Project project = Rebuilt({StaticFile("A"), StaticFile("B")});
    SolveAll(project);
    const Project before = project;
    const std::string id = project.tasks[0].id;
    const double t = SessionStart;
    EXPECT_EQ(EditTaskSatellites(project, id, "G05", "enable", t, t), "");
    EXPECT_EQ(EditTaskSatellites(project, "?", "G05", "disable", t, t), "基线任务不存在");
    EXPECT_EQ(SetTaskObservationSelections(project, id, {{"G05", true, {{t - 1, t}}}}),
              "人工观测时段超出本条基线范围");
    EXPECT_TRUE(project == before);

    EXPECT_EQ(EditTaskSatellites(project, id, "G05", "exclude", t, t + 60), "");
    EXPECT_EQ(project.tasks[0].state, "待重算");
    EXPECT_THAT(NetworkOf(project), IsEmpty());
}

TEST(TaskEdits, ARenamedRecordPointKeepsAllResultsOfItsFile)
{
    Project project = Rebuilt({StaticFile("A"), KinematicFile("K", 2)});
    project.controls = {{.id = "K2"}};
    project.approximateStations = {{.id = "K2"}};
    project.referencePoint = "K2";
    SolveAll(project);
    EXPECT_EQ(RenameRecordPoint(project, "K-file", 2, " 界桩　"), "");
    InvalidateChangedKinematicTasks(project);
    ASSERT_THAT(NetworkOf(project),
                ElementsAre("A-K1_2405010809_记录1", "A-界桩_2405010810_记录2"));
    EXPECT_THAT((std::vector{project.tasks[1].result.to, project.controls[0].id,
                             project.approximateStations[0].id, project.referencePoint}),
                testing::Each("界桩"));
}

TEST(TaskEdits, ARenamedTrajectoryKeepsItsFlightAndLeavesANamesakeAlone)
{
    auto other = KinematicFile("M", 1);
    other.occupations[0].station = "机";
    Project project = Rebuilt({StaticFile("A"), KinematicFile("机"), other});
    project.controls = {{.id = "机"}};
    project.droneFlights = {{.taskId = project.tasks[0].id}};
    EXPECT_EQ(RenameRecordPoint(project, "机-file", 0, "架次1"), "");
    EXPECT_EQ(project.droneFlights[0].taskId, "A-架次1_2405010807");
    EXPECT_EQ(project.controls[0].id, "机");
}

TEST(TaskEdits, ARefusedNameChangesNothing)
{
    const struct {
        const char* file;
        int index;
        const char* name;
        const char* answer;
    } cases[] = {
        {"K-file", 1, "  ", "点名不能为空"},
        {"K-file", 1, "a/b", "点名不能包含控制字符或路径特殊字符"},
        {"K-file", 1, "a\tb", "点名不能包含控制字符或路径特殊字符"},
        {"A-file", 0, "N", "请选择动态观测站点"},
        {"K-file", 0, "N", "记录点不存在"},
        {"K-file", 3, "N", "记录点不存在"},
        {"K-file", 1, "K2", "点名已存在，请使用不同点名"},
        {"K-file", 1, "控制", "点名已存在，请使用不同点名"},
        {"K-file", 1, "K1", ""},
    };
    Project project = Rebuilt({StaticFile("A"), KinematicFile("K", 2)});
    project.controls = {{.id = "控制"}};
    const Project before = project;
    for (const auto& c : cases)
        EXPECT_EQ(RenameRecordPoint(project, c.file, c.index, c.name), c.answer) << c.name;
    EXPECT_TRUE(project == before);
}

} // namespace
