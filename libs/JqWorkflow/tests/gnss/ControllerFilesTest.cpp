#include "ControllerFixtures.h"
#include "gnss/ImportFixture.h"
#include "gnss/NetworkFileImport.h"
#include "gnss/exports/ResultExports.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// The worked example, imported into a new project.
struct ExampleProject : testing::Test {
    void SetUp() override
    {
        ASSERT_EQ(JqIO::Gnss::WriteExampleData(folder.utf8Path("example")), "");
        ASSERT_EQ(controller.CreateProject(path), "");
        ASSERT_EQ(controller.ImportNetworkFile(baselines, false), "");
        ASSERT_EQ(controller.ImportNetworkFile(controls, true), "");
    }

    std::string table(const QByteArray& rows)
    {
        return folder.write("控制点.csv", rows).toStdString();
    }

    TempFolder folder;
    std::string path = folder.utf8Path("一期.控制网.vezevo");
    std::string baselines = folder.utf8Path("example/基线示例.csv");
    std::string controls = folder.utf8Path("example/控制点示例.csv");
    Controller controller;
};

} // namespace

TEST_F(ExampleProject, IsAdjustedSavedAndOpenedAgain)
{
    EXPECT_EQ(controller.Project().name, "一期.控制网");
    EXPECT_TRUE(controller.Project().projection.configured);
    Adjust(controller, AdjustmentMode::Weighted);
    const Controller before = controller;
    QDir().mkpath(folder.path("copy"));
    const std::string copy = folder.utf8Path("copy/copy.vezevo");
    ASSERT_EQ(controller.SaveAs(copy), "");
    EXPECT_EQ(controller.Project().projectFilePath, copy);
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Weighted));

    EXPECT_NE(controller.OpenProject(baselines), "");
    EXPECT_EQ(controller.Revision(), before.Revision());
    ASSERT_EQ(controller.OpenProject(copy), "");
    auto expected = before.Project().importedBaselines;
    for (Baseline& baseline : expected) // a copy of the project takes its sources along
        baseline.source = controller.Project().importedBaselines.at(0).source;
    EXPECT_EQ(controller.Project().importedBaselines, expected);
    EXPECT_EQ(controller.ObservationQuality()->checks.summary,
              before.ObservationQuality()->checks.summary);
    EXPECT_EQ(controller.Project().history.size(), before.Project().history.size() + 1);
    EXPECT_EQ(LastChange(controller), "打开工程，成果需重新计算");
    EXPECT_FALSE(controller.Result(AdjustmentMode::Weighted).valid);
}

TEST_F(ExampleProject, AnImportThatDoesNotFitChangesNothing)
{
    Project edited = controller.Project();
    const auto refusal = [&](const std::string& file, bool controlPoints) {
        Controller c = ControllerOf(edited);
        const Project before = c.Project();
        const std::string error = c.ImportNetworkFile(file, controlPoints);
        EXPECT_TRUE(c.Project() == before);
        return error;
    };
    EXPECT_THAT(refusal(baselines, false), HasSubstr("已在工程中，时段和向量都相同"));
    EXPECT_EQ(refusal(controls, true), "") << "nothing new in it";
    EXPECT_EQ(refusal(table("K,30,114,50\nK,30,114,60\n"), true), "控制点号为空或重复：K");
    EXPECT_NE(refusal(controls, false), "");
    edited.frame = "WGS84";
    EXPECT_EQ(refusal(baselines, false), "导入文件的坐标框架与当前工程不一致");
}

TEST_F(ExampleProject, AControlFileInAnotherOrderTellsHowItWasRead)
{
    JqDomain::TableNotes notes;
    ASSERT_EQ(controller.ImportNetworkFile(table("点名,大地高,纬度,经度\nK9,70,30.2,114\n"), true,
                                           &notes),
              "");
    EXPECT_EQ(notes.columns,
              "各列的读法：点名＝第 1 列，纬度＝第 3 列，经度＝第 4 列，高＝第 2 列");
}

TEST_F(ExampleProject, ACorrectedControlFileMovesKnownPointsAndKeepsWhatTheUserChose)
{
    const auto import = [&](const char* rows) {
        return controller.ImportNetworkFile(table(rows), true);
    };
    const auto point = [&](const std::string& name) {
        return *std::ranges::find(controller.Project().controls, name, &ControlPoint::id);
    };
    const char first[] = "K1,30,114,50,3320000,500000,64\nK2,30.1,114,60,3331000,500000,74\n";
    ASSERT_EQ(import(first), "");
    ControlPoint chosen = point("K1");
    chosen.use = ControlPointUse::Fixed;
    chosen.vertical = false;
    chosen.targetVertical = true;
    const auto index = controller.Project().controls.size() - 2;
    ASSERT_EQ(controller.SetControlPoint(index, chosen), "");

    const std::string corrected = table("K1,30,114,50.5,3320000.2,500000,64.5\n"
                                        "K2,30.1,114,60,3331000,500000,74\nK3,30.2,114,70\n");
    EXPECT_THAT(JqWorkflow::RecordsCorrectedBy(corrected, controller.Project(), true),
                testing::ElementsAre("K1（相差 0.500 m）"));
    const std::size_t before = controller.Project().controls.size();
    ASSERT_EQ(controller.ImportNetworkFile(corrected, true), "");
    EXPECT_EQ(controller.Project().controls.size(), before + 1);
    const ControlPoint moved = point("K1");
    EXPECT_NEAR(moved.geodeticInput[2], 50.5, 1e-6);
    EXPECT_EQ(moved.target, (Triple{3320000.2, 500000, 64.5}));
    EXPECT_TRUE(moved.use == chosen.use && moved.horizontal && !moved.vertical &&
                moved.targetHorizontal && moved.targetVertical);

    ASSERT_EQ(import("K1,30,114,51\n"), ""); // which doesn't know the plane
    EXPECT_NEAR(point("K1").geodeticInput[2], 51, 1e-6);
    EXPECT_EQ(point("K1").target, moved.target);
}

TEST_F(ExampleProject, OnlyGivenValuesAreCorrectedByAFile)
{
    const std::string exported = ",3320000,500000,64,二维约束\n";
    const auto corrects = [&](const std::string& rows) {
        const auto file = table(QByteArray::fromStdString(rows));
        const bool any = !JqWorkflow::RecordsCorrectedBy(file, controller.Project(), true).empty();
        EXPECT_EQ(controller.ImportNetworkFile(file, true), "");
        return any;
    };
    corrects("K,30.00001,114,51" + exported);
    EXPECT_FALSE(corrects("K,30.00003,114,53" + exported)) << "where another network lay";
    EXPECT_NEAR(controller.Project().controls.back().geodeticInput[2], 51, 1e-6);
    EXPECT_FALSE(corrects("K,30,114,50\n")) << "its first exact position";
    EXPECT_FALSE(corrects("K,30.00001,114,51" + exported)) << "which stays";
    EXPECT_FALSE(corrects("K,30,114,50,3320000.0004,500000.0004,64.0004\n")) << "rounded before";
    EXPECT_TRUE(corrects("K,30,114,50.5\n"));
    EXPECT_TRUE(corrects("K,30,114,50.5,3320000,500000.1,64\n"));
    EXPECT_TRUE(corrects("K,30,114,50.5,3320000,500000.1,64.1\n"));
}

TEST_F(ExampleProject, ANewHeightTakesPartWhereTheKnownOnesDo)
{
    const auto point = [&](const char* name) {
        return *std::ranges::find(controller.Project().controls, name, &ControlPoint::id);
    };
    const auto type = [&](const char* name, std::optional<double> height) {
        ControlPoint edited = point(name);
        edited.SetTargetHeight(height);
        const auto& points = controller.Project().controls;
        const auto index = std::ranges::find(points, name, &ControlPoint::id) - points.begin();
        ASSERT_EQ(controller.SetControlPoint(std::size_t(index), edited), "");
    };
    const char listed[] = "K1,30,114,50,3320000,500000,64\nK2,30.1,114,60,3331000,500000\n";
    ASSERT_EQ(controller.ImportNetworkFile(table(listed), true), "");
    type("K2", 74);
    EXPECT_FALSE(point("K1").targetVertical || point("K2").targetVertical);

    ASSERT_EQ(controller.SetControlConstraints({.targetVertical = true}), "");
    type("K2", std::nullopt);
    type("K2", 74.1);
    ASSERT_EQ(controller.ImportNetworkFile(table("K3,30.2,114,70,3342000,500000,84\n"), true), "");
    EXPECT_TRUE(point("K2").targetVertical && point("K3").targetVertical);
}

TEST_F(ExampleProject, ANetworkFileBringsItsNewConstraintsToKnownPoints)
{
    const auto write = [&](const char* row) {
        return table(QByteArray("#frame=CGCS2000\n#epoch=2026.67\nid,x,y,z,mode,sigma_h,sigma_v,"
                                "horizontal,vertical,source,precision_source\n") +
                     "K,-2248562.1597,5050353.2992,3170398.7353," + row + ",,\n");
    };
    ASSERT_EQ(controller.ImportNetworkFile(write("weighted,0.03,0.04,1,1"), true), "");
    const std::string changed = write("fixed,0.003,0.004,1,0");
    EXPECT_THAT(JqWorkflow::RecordsCorrectedBy(changed, controller.Project(), true),
                testing::ElementsAre("K"));
    ASSERT_EQ(controller.ImportNetworkFile(changed, true), "");
    const ControlPoint& point = controller.Project().controls.back();
    EXPECT_TRUE(point.use == ControlPointUse::Fixed && point.horizontal && !point.vertical);
    EXPECT_EQ(std::tie(point.horizontalSigma, point.verticalSigma), std::tuple(0.003, 0.004));
    EXPECT_THAT(JqWorkflow::RecordsCorrectedBy(changed, controller.Project(), true),
                testing::IsEmpty());
}

TEST_F(ExampleProject, OpeningCanBeCancelledAfterThePreview)
{
    ASSERT_EQ(controller.SaveAs(path), "");
    std::size_t previewed = 0;
    const auto opened = Controller::LoadProjectForOpen(
        path, [&] { return previewed > 0; }, {},
        [&](const Project& project) { previewed = project.importedBaselines.size(); });
    EXPECT_EQ(previewed, 3u);
    EXPECT_TRUE(opened.canceled);
    EXPECT_EQ(opened.message, "打开已取消");
    EXPECT_FALSE(controller.AcceptOpenedProject(opened, controller.Revision()));
}

using ObservedProject = ImportFixture;

TEST_F(ObservedProject, IsImportedSolvedRelocatedAndOpenedAgain)
{
    Controller c;
    const std::string path = project.projectFilePath;
    ASSERT_EQ(c.CreateProject(path), "");
    const std::string orbits = navigation("raw/day.24p");
    Project copy = c.Project();
    ASSERT_EQ(Service::Import(copy, {rinex("raw/a.24o", "A"), rinex("raw/b.24o", "B")}), "");
    ASSERT_EQ(Controller::SaveImportedProject(copy), "");
    ASSERT_TRUE(c.ApplyObservationImport(copy, c.Revision(), true));
    EXPECT_EQ(c.Project().approximateStations.size(), 2u);

    const auto relocate = [&](const std::string& source) {
        ObservationFile edited = c.Project().files[0];
        edited.path = source;
        return c.UpdateObservationFile(edited, true);
    };
    EXPECT_EQ(relocate(orbits), "请选择观测文件");
    EXPECT_EQ(relocate(rinex("moved/other.24o", "C")), "重定位文件内容不一致；请作为新观测导入");
    EXPECT_NE(relocate(folder.utf8Path("nowhere.24o")), "");
    const std::string moved = rinex("moved/a2.24o", "A");
    ASSERT_EQ(relocate(moved), "");
    ASSERT_TRUE(c.AcceptBatchResults(SolutionsOf(c.Project()), c.Revision())) << c.LastError();

    Controller reopened;
    ASSERT_EQ(reopened.OpenProject(path), "");
    const Project& saved = reopened.Project();
    EXPECT_EQ(saved.files[0].name, "a2.24o");
    EXPECT_EQ(saved.cachedFiles.at(moved), saved.files[0].cacheId);
    EXPECT_TRUE(saved.tasks.at(0).current);

    QFile::remove(
        QString::fromStdString(JqIO::Gnss::ResolveObservationCache(saved, saved.files[1].cacheId)));
    ASSERT_EQ(reopened.OpenProject(path), "");
    EXPECT_EQ(reopened.Project().files[1].status, "缓存损坏，请重新导入");
    EXPECT_TRUE(reopened.Project().tasks.at(0).current);
    EXPECT_EQ(reopened.SaveAs(path), "");
}

TEST(NetworkFiles, AStationOfTwoFilesIsKeptOnce)
{
    const TempFolder folder;
    const auto tgo = [&](const char* name, const char* latitudeOfA, const char* other) {
        const QByteArray text =
            QByteArray("[General]\nAngularUnits=Degrees\nCoordinateUnits=Meters\n"
                       "ElevationHeightUnits=Meters\nGPSVectors=MarkToMark\n"
                       "[Stations]\nStation=2::A:") +
            latitudeOfA + ":114:50\nStation=2::" + other +
            ":30.01:114:50\n[GPS]\nVector=::A:" + other + ":1:1000:3:1:0:0:1:0:1\n";
        return folder.write(name, text).toStdString();
    };
    Controller controller;
    ASSERT_EQ(controller.ImportNetworkFile(tgo("1.asc", "30", "B"), false), "");
    ASSERT_EQ(controller.ImportNetworkFile(tgo("2.asc", "30.0001", "C"), false), "");
    const auto& stations = controller.Project().approximateStations;
    ASSERT_EQ(stations.size(), 3u);
    EXPECT_EQ(stations[0].geodetic[0], 30);
    EXPECT_EQ(controller.ImportNetworkFile(tgo("3.asc", "30.1", "D"), false),
              "导入文件与当前工程的同名站点位置不一致：A 相差 11.1 km");
    EXPECT_EQ(controller.Project().importedBaselines.size(), 2u);
}

/// Holds baselines such as "A:B:100:0:0", without times when there is no date.
struct BaselineFile : testing::Test {
    std::string write(const QByteArray& date, const QByteArray& sides)
    {
        const QByteArray times =
            date.isEmpty() ? "" : ":::::::" + date + ":08 00 00:" + date + ":09 00 00";
        QByteArray text = "[GPS]\n";
        for (const QByteArray& side : sides.split(' '))
            text += "Vector=::" + side + ":1e-6:0:0:1e-6:0:1e-6" + times + "\n";
        return folder.write("survey.asc", text).toStdString();
    }

    std::string import(const QByteArray& date, const QByteArray& sides)
    {
        return controller.ImportNetworkFile(write(date, sides), false);
    }

    std::vector<std::string> ids()
    {
        std::vector<std::string> ids;
        for (const Baseline& baseline : controller.Project().importedBaselines)
            ids.push_back(baseline.id);
        return ids;
    }

    TempFolder folder;
    Controller controller;
};

TEST_F(BaselineFile, ASideOfTwoDaysIsCheckedAsARepeat)
{
    ASSERT_EQ(import("05 03 2024", "A:B:100:0:0 B:C:0:100:0"), "");
    ASSERT_EQ(import("06 03 2024", "B:A:-100.004:0:0 A:B:100:0:0"), "");
    EXPECT_THAT(ids(), testing::ElementsAre("A-B", "B-C", "B-A", "A-B#2"));

    const auto& items = controller.ObservationQuality()->checks.items;
    const auto repeat =
        std::ranges::find(items, QualityCheckKind::RepeatedBaseline, &QualityCheckItem::kind);
    ASSERT_NE(repeat, items.end());
    EXPECT_THAT(repeat->baselineIds, testing::UnorderedElementsAre("A-B", "B-A", "A-B#2"));
    EXPECT_NEAR(repeat->component1Mm, 4, 1e-6);
}

// Other programs export their whole survey each day, with what was solved anew since.
TEST_F(BaselineFile, ASurveyExportedAgainBringsOnlyItsNewAndCorrectedVectors)
{
    for (const QByteArray date : {"", "05 03 2024"}) {
        controller = {};
        ASSERT_EQ(import(date, "A:B:100:0:0 B:C:0:100:0 A:C:100:100:0"), "");
        ASSERT_EQ(controller.SetBaselineUse("B-C", false), "");

        const std::string again = write(date, "A:B:100:0:0 C:B:0:-100.1:0 C:D:1:0:0");
        EXPECT_THAT(JqWorkflow::RecordsCorrectedBy(again, controller.Project(), false),
                    testing::ElementsAre("B-C"));
        ASSERT_EQ(controller.ImportNetworkFile(again, false), "");
        EXPECT_THAT(ids(), testing::ElementsAre("A-B", "B-C", "A-C", "C-D"));
        const Baseline& corrected = controller.Project().importedBaselines[1];
        EXPECT_TRUE(corrected.from == "C" && !corrected.enabled);
        EXPECT_EQ(corrected.delta, (Triple{0, -100.1, 0}));
        EXPECT_THAT(controller.ImportNetworkFile(again, false), HasSubstr("都已在工程中"));

        // Without times and common vectors it may as well be another day.
        ASSERT_EQ(import(date, "A:B:100.1:0:0"), "");
        EXPECT_EQ(ids().size(), date.isEmpty() ? 5 : 4);
    }
}

TEST_F(BaselineFile, ACorrectedSurveyLeavesTheSameSideOfAnotherSurveyAlone)
{
    const auto import = [&](const char* name, const char* rows) {
        const auto text = QByteArray("#frame=CGCS2000\n#epoch=2024\nid,from,to,dx,dy,dz,cxx,cxy,"
                                     "cxz,cyy,cyz,czz\n") +
                          rows;
        return controller.ImportNetworkFile(folder.write(name, text).toStdString(), false);
    };
    const auto lengths = [&] {
        std::vector<double> found;
        for (const Baseline& baseline : controller.Project().importedBaselines)
            found.push_back(baseline.delta[0]);
        return found;
    };
    ASSERT_EQ(import("spring.csv", "1,A,B,100,0,0,1,0,0,1,0,1\n2,B,C,200,0,0,1,0,0,1,0,1\n"), "");
    ASSERT_EQ(import("autumn.csv", "3,A,B,105,0,0,1,0,0,1,0,1\n4,C,D,300,0,0,1,0,0,1,0,1\n"), "");
    ASSERT_EQ(import("autumn.csv", "3,A,B,101,0,0,1,0,0,1,0,1\n4,C,D,300,0,0,1,0,0,1,0,1\n"), "");
    EXPECT_THAT(lengths(), testing::ElementsAre(100, 200, 101, 300));
    // Each day's export has a name of its own.
    ASSERT_EQ(import("autumn 2.csv", "3,A,B,102,0,0,1,0,0,1,0,1\n4,C,D,300,0,0,1,0,0,1,0,1\n"), "");
    ASSERT_EQ(import("autumn 3.csv", "3,A,B,103,0,0,1,0,0,1,0,1\n4,C,D,300,0,0,1,0,0,1,0,1\n"), "");
    EXPECT_THAT(lengths(), testing::ElementsAre(100, 200, 103, 300));
    // An export of one part only, and then the other part corrected.
    ASSERT_EQ(import("part.csv", "4,C,D,300,0,0,1,0,0,1,0,1\n5,D,E,400,0,0,1,0,0,1,0,1\n"), "");
    ASSERT_EQ(import("autumn 4.csv", "3,A,B,104,0,0,1,0,0,1,0,1\n4,C,D,300,0,0,1,0,0,1,0,1\n"), "");
    EXPECT_THAT(lengths(), testing::ElementsAre(100, 200, 104, 300, 400));
    // Another survey under a name that was used before.
    ASSERT_EQ(import("spring.csv", "6,A,B,110,0,0,1,0,0,1,0,1\n7,E,F,500,0,0,1,0,0,1,0,1\n"), "");
    ASSERT_EQ(import("spring.csv", "6,A,B,111,0,0,1,0,0,1,0,1\n7,E,F,500,0,0,1,0,0,1,0,1\n"), "");
    EXPECT_THAT(lengths(), testing::ElementsAre(100, 200, 104, 300, 400, 111, 500));
}
