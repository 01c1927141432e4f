#include "ControllerFixtures.h"
#include "ErrorOf.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/store/ProcessingDirectory.h"
#include "text/Utf8.h"

using JqAlgorithm::Gnss::NetworkBaselines;
using JqService::Gnss::AntennaHeightMethod;
using JqWorkflow::CoordinateExportKind;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

constexpr char AllTasks[] = "A-B A-K1 A-K2 B-K1 B-K2";

SolvedSurvey MixedSurvey()
{
    return SolvedSurvey({StaticFile("A"), StaticFile("B"), KinematicFile("K", 2)});
}

std::string SourceOf(const Project& project, const std::string& name)
{
    const auto& stations = project.approximateStations;
    const auto found = std::ranges::find(stations, name, &ApproximateStation::id);
    return found == stations.end() ? "none" : found->source;
}

using EditCase = std::function<std::string(Controller&)>;

EditCase FileEdit(int index, const std::function<void(ObservationFile&)>& change)
{
    return [=](Controller& c) {
        ObservationFile edited = c.Project().files[index];
        change(edited);
        return c.UpdateObservationFile(edited, false);
    };
}

} // namespace

TEST(ControllerEdits, EachEditOutdatesExactlyItsTasks)
{
    const std::pair<const char*, EditCase> cases[] = {
        {"A-B A-K1 A-东1 B-K1 B-东1",
         [](auto& c) { return c.RenameKinematicRecordPoint("K-file", 2, "东1"); }},
        {"A-B A-K2 B-K2", [](auto& c) { return c.EditRecordPoint("K-file", 1, "K1", 1.8); }},
        {AllTasks,
         [](auto& c) {
             EXPECT_EQ(c.EditRecordPoint("K-file", 1, "K1", 1.8), "");
             EXPECT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
             return c.EditRecordPoint("K-file", 1, "K1", 1.8); // typed anew
         }},
        {"A-B B-K1 B-K2", [](auto& c) { return c.SetStationGeodetic("A", 30, 114, 20); }},
        {"A-B B-K1 B-K2",
         [](auto& c) {
             Adjust(c, AdjustmentMode::Free);
             return c.AddControlFromStation("A");
         }},
        {"A-B B-K1 B-K2",
         [](auto& c) { // a base that follows the network far
             Adjust(c, AdjustmentMode::Free);
             for (const char* name : {"A", "B"})
                 EXPECT_EQ(c.AddControlFromStation(name), "");
             ControlPoint known = c.Project().controls[1];
             known.coordinate[2] += 30;
             EXPECT_EQ(c.SetControlPoint(1, known), "");
             EXPECT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
             Adjust(c, AdjustmentMode::Free);
             return std::string();
         }},
        {"A-K1 A-K2", FileEdit(1, [](auto& file) { file.position[0] += 1; })},
        {"B-K1 B-K2",
         [](auto& c) { return c.BatchUpdateObservations({"A-file"}, {}, {}, {}, 1.5); }},
        {"A-K1 A-K2", [](auto& c) { return c.SetObservationMode({"B-file"}, "动态"); }},
        {"A-K1 A-K2 B-K1 B-K2",
         [](auto& c) {
             return c.EditSatellitePeriods(c.Project().tasks[0].id, "G05", "disable", SessionStart,
                                           SessionStart + 3600);
         }},
        {"A-B A-K2 B-K1 B-K2",
         [](auto& c) {
             return c.SaveProcessingSettings({c.Project().tasks[1].id}, {.interval = 30}, false);
         }},
        {"", [](auto& c) { return c.SaveProcessingSettings({}, {.interval = 30}, true); }},
        {AllTasks, FileEdit(0, [](auto&) {})},
        {AllTasks,
         [](auto& c) { return c.SetTaskProcessingEnabled(c.Project().tasks[0].id, false); }},
    };
    for (const auto& [current, edit] : cases) {
        SCOPED_TRACE(current);
        SolvedSurvey survey = MixedSurvey();
        ASSERT_EQ(survey.currentTasks(), AllTasks);
        ASSERT_EQ(edit(survey.controller), "");
        EXPECT_EQ(survey.currentTasks(), current);
        Project again = survey.controller.Project();
        EXPECT_FALSE(JqService::Gnss::InvalidateChangedTasks(again))
            << "a reopen would outdate more";
    }
}

TEST(ControllerEdits, ARefusedEditChangesNeitherProjectNorFile)
{
    const std::pair<const char*, EditCase> cases[] = {
        {"站点不能为空", FileEdit(0, [](auto& file) { file.station = ""; })},
        {"点号 B 已用于同时段的观测文件 B.24o",
         FileEdit(0, [](auto& file) { file.station = "B"; })},
        {"观测文件不存在", FileEdit(0, [](auto& file) { file.id = "x"; })},
        {"记录点数量", FileEdit(3, [](auto& file) { file.occupations.pop_back(); })},
        {"记录点身份", FileEdit(3, [](auto& file) { file.occupations[0].endGps += 1; })},
        {"K.24o：记录点观测不能修改动静态类型",
         [](auto& c) { return c.SetObservationMode({"K-file"}, "静态"); }},
        {"K.24o：记录点观测不能修改动静态类型",
         [](auto& c) { return c.BatchUpdateObservations({"K-file"}, "静态", {}, {}, {}); }},
        {"量高必须为非负有限数值",
         [](auto& c) { return c.BatchUpdateObservations({"x"}, {}, {}, {}, -0.1); }},
        {"选中的观测文件不存在",
         [](auto& c) {
             return c.BatchUpdateObservations({"A-file", "x"}, {}, {}, {}, 1.5);
         }},
        {"A.24o：缺少量高，请填写量高",
         [](auto& c) {
             return c.BatchUpdateObservations({"A-file"}, {}, {}, AntennaHeightMethod::PhaseCenter,
                                              {});
         }},
        {"C.24o：量至未确认，请明确选择量至",
         [](auto& c) { return c.BatchUpdateObservations({"C-file"}, {}, {}, {}, 1.5); }},
        {"点名已存在", [](auto& c) { return c.EditRecordPoint("K-file", 1, "A", 1.8); }},
        {"站点经纬度或大地高无效",
         [](auto& c) { return c.SetStationGeodetic("A", 90.0001, 0, 0); }},
        {"基线任务不存在：x",
         [](auto& c) {
             return c.SaveProcessingSettings({"y", "x"}, {}, false);
         }},
        {"未选择可设置的基线任务", [](auto& c) { return c.SaveProcessingSettings({}, {}, false); }},
        {"架次不存在", [](auto& c) { return c.SetFlightTrajectory(0, "", ""); }},
    };
    ObservationFile receiverFile = StaticFile("C");
    receiverFile.version = "HCN 1";
    SolvedSurvey survey({StaticFile("A"), StaticFile("B"), receiverFile, KinematicFile("K", 2)});
    Controller& c = survey.controller;
    const Controller before = c;
    const QByteArray file = survey.disk.folder.read("网.vezevo");
    for (const auto& [error, edit] : cases) {
        EXPECT_THAT(edit(c), StartsWith(error));
        EXPECT_TRUE(c.Project() == before.Project()) << error;
        EXPECT_EQ(c.Revision(), before.Revision());
    }
    EXPECT_EQ(survey.disk.folder.read("网.vezevo"), file);
}

TEST(ControllerEdits, AFailedSaveUndoesTheEditAndItsErrorDoesNotLinger)
{
    SolvedSurvey survey = MixedSurvey();
    Project project = survey.controller.Project();
    project.projectFilePath += "/below-a-file.vezevo";
    Controller c = ControllerOf(project);
    const Controller before = c;

    EXPECT_NE(c.DeleteObservations({"K-file"}), "");
    EXPECT_EQ(c.DeleteBaselines({project.tasks[0].id}), 0u);
    EXPECT_FALSE(c.AcceptBatchResults({{.taskId = project.tasks[0].id}}, c.Revision()));
    EXPECT_NE(c.LastError(), "");
    EXPECT_TRUE(c.Project() == before.Project());
    EXPECT_EQ(c.Revision(), before.Revision());
    EXPECT_FALSE(c.AcceptBatchResults({}, c.Revision() - 1));
    EXPECT_EQ(c.LastError(), "");
}

TEST(ControllerEdits, WhatARunHasSolvedOutlastsASaveThatFails)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    const std::string id = c.Project().tasks[0].id;
    const auto acquire = [&] { return JqIO::Gnss::AcquireProcessingDirectory(c.Project(), id); };
    auto results = SolutionsOf(c.Project());
    results[0].directory = acquire();
    results[0].directoryPath = *results[0].directory;
    WriteBytes(ToQString(results[0].directoryPath + "/solution.pos"), "new");
    ASSERT_EQ(JqIO::Gnss::WriteProject(c.Project().projectFilePath, survey.saved()), "");

    ASSERT_TRUE(c.AcceptBatchResults(results, c.Revision()));
    EXPECT_THAT(c.LastError(), StartsWith("工程已被另一个窗口保存"));
    EXPECT_TRUE(c.HasUnsavedChanges());
    results.clear();
    EXPECT_EQ(ErrorOf(acquire), "该基线的解算结果尚未保存，请先保存工程");

    const TempFolder elsewhere;
    ASSERT_EQ(c.SaveAs(elsewhere.utf8Path("a.vezevo")), "");
    EXPECT_FALSE(c.HasUnsavedChanges());
    const QString key = ToQString(c.Project().tasks[0].outputKey);
    EXPECT_EQ(elsewhere.read("solutions/" + key + ".solution.pos"), "new");
}

TEST(ControllerEdits, BatchResultsAreSavedAndOnlyNewSolutionsOutdateTheAdjustment)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    EXPECT_EQ(NetworkBaselines(survey.saved()).size(), 5u);
    EXPECT_EQ(SourceOf(survey.saved(), "K1"), "PPK固定解");
    EXPECT_EQ(SourceOf(survey.saved(), "A"), "RINEX:A-file");
    EXPECT_EQ(c.Project().projection.centralMeridian, 114);

    ASSERT_EQ(c.SetBaselineUse(c.Project().tasks[1].id, false), "");
    Adjust(c, AdjustmentMode::Free);
    auto results = SolutionsOf(c.Project());
    results[0].success = false;
    results[0].message = "无共同卫星";
    results.emplace_back().taskId = "gone";
    ASSERT_TRUE(c.AcceptBatchResults(results, c.Revision())) << c.LastError();
    EXPECT_TRUE(c.HasCurrentResult(AdjustmentMode::Free));
    EXPECT_EQ(c.Project().tasks[0].state, "失败");
    EXPECT_EQ(c.Project().tasks[0].message, "无共同卫星");
    EXPECT_FALSE(c.Project().tasks[1].result.enabled);

    results[4].solution.solutionStatus = "FLOAT";
    ASSERT_TRUE(c.AcceptBatchResults(results, c.Revision()));
    EXPECT_FALSE(c.HasCurrentResult(AdjustmentMode::Free));
    results[2].solution.solutionStatus = "FLOAT"; // from the other base, too
    ASSERT_TRUE(c.AcceptBatchResults(results, c.Revision()));
    EXPECT_EQ(SourceOf(c.Project(), "K2"), "PPK浮动解");
    EXPECT_EQ(c.StationCoordinateRows().back().source, "PPK浮动解");
}

// Two bases, one of which is 0.5 m off.
TEST(ControllerEdits, ARecordPointLeavesABaseThatNoLongerTakesPart)
{
    const struct {
        const char* name;
        std::function<std::string(Controller&, const std::string&)> drop; // the second's baseline
    } cases[] = {
        {"switched off",
         [](Controller& c, const std::string& id) { return c.SetBaselineUse(id, false); }},
        {"removed",
         [](Controller& c, const std::string& id) {
             return c.DeleteBaselines({id}) == 1 ? "" : c.LastError();
         }},
        {"without its file",
         [](Controller& c, const std::string&) { return c.DeleteObservations({"B-file"}); }},
    };
    for (const auto& [name, drop] : cases) {
        SCOPED_TRACE(name);
        ObservationFile off = StaticFile("B");
        off.position[2] += 0.5;
        SolvedSurvey survey({StaticFile("A"), off, KinematicFile("K", 1)});
        Controller& c = survey.controller;
        const auto height = [&] { return c.StationCoordinateRows().back().xyz->at(2); };
        EXPECT_NEAR(height(), SitePosition[2] + 0.5, 1e-3) << "the latest solution";
        Adjust(c, AdjustmentMode::Free);
        ASSERT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
        EXPECT_TRUE(c.HasCurrentResult(AdjustmentMode::Free)) << "the same solutions again";
        ASSERT_EQ(drop(c, c.Project().tasks.back().id), "");
        EXPECT_NEAR(height(), SitePosition[2], 1e-3);
    }
}

TEST(ControllerEdits, SwitchingABadBaselineOffClearsTheChecksOfTheOthers)
{
    SolvedSurvey survey({StaticFile("A"), StaticFile("B"), StaticFile("C")});
    Controller& c = survey.controller;
    const auto excessesOf = [&](std::size_t task) {
        return c.Project().tasks[task].qualityIssues.size();
    };
    ASSERT_EQ(c.ProcessingQuality()->checks.items.size(), 1u) << "all vectors are the same";
    ASSERT_EQ(excessesOf(0), 1u);
    ASSERT_EQ(c.SetBaselineUse(c.Project().tasks[2].id, false), "");
    EXPECT_TRUE(c.ProcessingQuality()->checks.items.empty());
    EXPECT_EQ(excessesOf(0), 0u);
    ASSERT_EQ(c.SetBaselineUse(c.Project().tasks[2].id, true), "");
    EXPECT_EQ(excessesOf(0), 1u);
}

TEST(ControllerEdits, AWrongTypeDoesNotForgetWhatWasChosenForTheBaselines)
{
    SolvedSurvey survey({StaticFile("A"), StaticFile("B"), StaticFile("C")});
    Controller& c = survey.controller;
    ASSERT_EQ(c.SetBaselineUse(c.Project().tasks[0].id, false), "");
    ASSERT_EQ(c.SetBaselineUse(c.Project().tasks[1].id, true), "");
    ASSERT_EQ(c.SetTaskProcessingEnabled(c.Project().tasks[2].id, false), "");
    for (const std::vector<std::string>& files :
         {std::vector<std::string>{"A-file"}, {"A-file", "B-file", "C-file"}}) {
        ASSERT_EQ(c.SetObservationMode(files, ObservationMode::Kinematic), "");
        ASSERT_EQ(c.SetObservationMode(files, ObservationMode::Static), "");
        const auto& tasks = c.Project().tasks;
        ASSERT_EQ(tasks.size(), 3u);
        EXPECT_TRUE(tasks[0].adjustmentManual && !tasks[0].result.enabled);
        EXPECT_TRUE(tasks[1].adjustmentManual && tasks[1].result.enabled);
        EXPECT_FALSE(tasks[2].adjustmentManual || tasks[2].processingEnabled);
    }
}

TEST(ControllerEdits, RecordPointsToSolveAgainAreMarkedAndNamedBeforeAnExportWithoutThem)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    const auto leftOut = [&] {
        return JqIO::Gnss::FindLeftOutRecordPoints(c.Project(), c.StationCoordinateRows(), true);
    };
    EXPECT_THAT(leftOut(), IsEmpty());
    ASSERT_EQ(c.EditRecordPoint("K-file", 2, "K2", 1.9), "");
    EXPECT_EQ(c.StationCoordinateRows().back().source, "PPK固定解（待重算）");
    EXPECT_THAT(leftOut(), ElementsAre("K2"));
    EXPECT_TRUE(c.HasExportableCoordinates(CoordinateExportKind::PpkPoints));

    ASSERT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
    EXPECT_EQ(c.StationCoordinateRows().back().source, "PPK固定解");
    ASSERT_EQ(c.SetStationGeodetic("B", 30, 114, 20), "");
    EXPECT_THAT(leftOut(), IsEmpty()) << "the other base still gives them";
    ASSERT_EQ(c.SetStationGeodetic("A", 30, 114, 20), "");
    EXPECT_THAT(leftOut(), ElementsAre("K1", "K2"));
    Adjust(c, AdjustmentMode::Free); // which they take no part in
    EXPECT_THAT(leftOut(), ElementsAre("K1", "K2"));
}

// Such as one that another project has solved, from the same files.
TEST(ControllerEdits, AnImportedBaselineStaysBesideATaskOfItsName)
{
    SolvedSurvey survey({StaticFile("A"), StaticFile("B")});
    Controller& c = survey.controller;
    const std::string id = c.Project().tasks[0].id;
    ASSERT_EQ(c.EditSatellitePeriods(id, "G05", "disable", SessionStart, SessionStart),
              ""); // outdates its result
    const QByteArray rows =
        "#frame=CGCS2000\n#epoch=2024\nid,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz\n" +
        QByteArray::fromStdString(id) + ",A,C,100,0,0,1,0,0,1,0,1\n";
    const auto file = survey.disk.folder.write("solved.csv", rows).toStdString();
    ASSERT_EQ(c.ImportNetworkFile(file, false), "");
    ASSERT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
    EXPECT_EQ(NetworkBaselines(c.Project()).size(), 2u);
    EXPECT_EQ(NetworkBaselines(survey.saved()).size(), 2u);
}

TEST(ControllerEdits, ABaseBecomingAControlPointTakesItsPointsOutOfTheChecks)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    const auto loops = c.ObservationQuality()->checks.items.size();
    ASSERT_GT(loops, 0u);
    Adjust(c, AdjustmentMode::Free);
    ASSERT_EQ(c.AddControlFromStation("A"), "");
    EXPECT_EQ(survey.currentTasks(), "A-B B-K1 B-K2");
    EXPECT_TRUE(c.ObservationQuality()->checks.items.empty());
    EXPECT_TRUE(c.ProcessingQuality()->checks.items.empty());
}

TEST(ControllerEdits, ABaseThatMovesWithTheNetworkKeepsItsRecordPointsAndTheResult)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    Adjust(c, AdjustmentMode::Free);
    for (const char* base : {"A", "B"})
        ASSERT_EQ(c.AddControlFromStation(base), "");
    const auto raiseB = [&c] {
        ControlPoint known = c.Project().controls[1];
        known.coordinate[2] += 0.02;
        EXPECT_EQ(c.SetControlPoint(1, known), "");
        Adjust(c, AdjustmentMode::Free);
    };
    raiseB();
    ASSERT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision()));
    const double before = c.Project().controls[0].coordinate[2];
    raiseB();
    EXPECT_NEAR(c.Project().controls[0].coordinate[2], before + 0.02, 1e-4);
    EXPECT_TRUE(c.HasCurrentResult(AdjustmentMode::Free));
    EXPECT_EQ(survey.currentTasks(), "A-B A-K1 A-K2");
}

TEST(ControllerEdits, ATypedPositionFollowsTheStationToItsNewName)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    ASSERT_EQ(c.SetStationGeodetic("B", 30, 114, 20), "");
    ObservationFile file = *JqAlgorithm::Gnss::FindObservationFile(c.Project(), "B-file");
    file.station = "基准点";
    ASSERT_EQ(c.UpdateObservationFile(file, false), "");
    EXPECT_EQ(SourceOf(c.Project(), "基准点"), TypedStationSource);
    EXPECT_EQ(SourceOf(c.Project(), "B"), "none");
}

TEST(ControllerEdits, DeletingTakesAlongOnlyWhatNothingElseUses)
{
    SolvedSurvey survey = MixedSurvey();
    Controller& c = survey.controller;
    ASSERT_EQ(c.SetStationGeodetic("B", 30, 114, 20), "");
    ASSERT_EQ(c.AddControlFromStation("K2"), "");
    ASSERT_EQ(c.DeleteBaselines({c.Project().tasks[1].id}), 1u);
    EXPECT_EQ(survey.currentTasks(), "A-B A-K2");

    Project project = c.Project();
    project.projectFilePath.clear();
    project.tasks[0].hasOwnSettings = true;
    project.tasks[0].processingSettings.preciseFiles = {"/own.sp3"};
    project.cachedFiles["/own.sp3"] = "own";
    project.cachedFiles["/unused.sp3"] = "unused";
    c = ControllerOf(project);
    ASSERT_EQ(c.DeleteObservations({"K-file"}), "");
    EXPECT_TRUE(c.Project().cachedFiles.contains("/own.sp3"));
    EXPECT_FALSE(c.Project().cachedFiles.contains("/unused.sp3"));
    EXPECT_EQ(SourceOf(c.Project(), "K1"), "none");
    EXPECT_EQ(SourceOf(c.Project(), "K2"), "PPK固定解");

    ASSERT_EQ(c.DeleteObservations({"A-file", "B-file"}), "");
    EXPECT_EQ(SourceOf(c.Project(), "A"), "none");
    EXPECT_EQ(SourceOf(c.Project(), "B"), "站点属性");
    EXPECT_TRUE(c.Project().cachedFiles.empty());
}

TEST(ControllerEdits, ATypedPositionReplacesTheNoteOnAComputedOne)
{
    ObservationFile file = StaticFile("A");
    file.importWarnings = {"近似坐标由本文件观测和内含星历单点定位推算", "其他"};
    SolvedSurvey survey({file});
    const auto move = FileEdit(0, [](auto& edited) { edited.position[2] += 1; });
    ASSERT_EQ(move(survey.controller), "");
    ASSERT_EQ(move(survey.controller), "");
    EXPECT_THAT(survey.saved().files[0].importWarnings, ElementsAre("其他", "近似坐标由用户修改"));
}

TEST(ControllerEdits, AFlightKeepsItsPhotosOnlyWithTheSameTrajectoryAndFolder)
{
    SolvedSurvey survey({StaticFile("A"), StaticFile("B")});
    Controller& c = survey.controller;
    Adjust(c, AdjustmentMode::Free);
    const std::string mrk = survey.disk.folder.write("fly/a.MRK", "").toStdString();
    ASSERT_EQ(c.ImportDroneFlight({mrk}), "");
    Project computed = c.Project();
    computed.droneFlights.at(0).signature = "signed";
    ASSERT_TRUE(c.SaveDronePhotos(computed, c.Revision())) << c.LastError();

    const std::string folder = computed.droneFlights[0].photoDirectory;
    ASSERT_EQ(c.SetFlightTrajectory(0, "", folder), "");
    EXPECT_EQ(survey.saved().droneFlights.at(0).signature, "signed");
    EXPECT_EQ(c.SetFlightTrajectory(0, "x", folder), "轨迹任务不存在");
    ASSERT_EQ(c.SetFlightTrajectory(0, c.Project().tasks[0].id, folder), "");
    EXPECT_EQ(survey.saved().droneFlights.at(0).signature, "");
    EXPECT_TRUE(c.HasCurrentResult(AdjustmentMode::Free));
}
