#include "drone/DroneFiles.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/AntennaHeights.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/ImportFixture.h"
#include "gnss/import/ImportProgressRelay.h"

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using namespace RawFileMaker;
using testing::ElementsAre;
using testing::IsEmpty;
using ObservationImport = ImportFixture;

TEST_F(ObservationImport, CachesPairsAndFindsNavigationFiles)
{
    const std::string beside = navigation("raw/day.24P");
    navigation("raw/notes.txt");
    rinex("raw/unchosen.rnx", "X");
    const std::string chosen = navigation("elsewhere/brdc.rnx");
    const std::string a = rinex("raw/a.24o", "A");
    ASSERT_EQ(import({a, chosen, rinex("other/b.24o", "B"), a}), "");

    ASSERT_EQ(project.files.size(), 2u);
    const ObservationFile& file = project.files[0];
    EXPECT_THAT(file.navigation, ElementsAre(beside, chosen));
    EXPECT_THAT(project.files[1].navigation, ElementsAre(chosen));
    EXPECT_EQ(file.cacheId, file.fingerprint + "-rinex1");
    EXPECT_EQ(file.status, "已缓存");
    EXPECT_EQ(file.satelliteCounts.at("GPS"), 9);
    EXPECT_EQ(project.tasks.size(), 1u);

    const QJsonObject request = worker.lastRequest();
    EXPECT_EQ(request["operation"], "cache-import");
    EXPECT_TRUE(request["assetDirectory"].toString().startsWith("temp/import-"));
    ASSERT_EQ(request["files"].toArray().size(), 4);
    EXPECT_EQ(request["files"][0]["path"], "../raw/a.24o");
    EXPECT_EQ(request["files"][0]["metadata"]["sourcePath"], folder.path("raw/a.24o"));
    EXPECT_EQ(request["files"][0]["metadata"]["station"], "A");
    EXPECT_EQ(request["files"][3]["requiredKind"], "navigation");

    saveAndOpen();
    QDir(folder.path("raw")).removeRecursively();
    EXPECT_EQ(verify(), "");
}

TEST_F(ObservationImport, ACorrectedCopyFindsTheOrbitsBesideItsOriginal)
{
    const std::string orbits = navigation("base/day.24p");
    ASSERT_EQ(import({rinex("base/modifyRinex/a.24o", "A"), rinex("new/b.24o", "B")}), "");
    EXPECT_THAT(project.files[0].navigation, ElementsAre(orbits));
    EXPECT_THAT(project.files[1].navigation, IsEmpty());
    EXPECT_THAT(project.navigationFiles, ElementsAre(orbits));
}

TEST_F(ObservationImport, ACorrectedCopyTakesThePlaceOfItsOriginal)
{
    importSolvedPair();
    const std::string original = project.files[0].path;
    const std::string copy = source(
        "raw/modifyRinex/a.24o", folder.read("raw/a.24o").replace("2248562.1597", "2248560.0000"));
    for (const std::string& chosen : {copy, original}) {
        ASSERT_EQ(import({chosen}), "");
        ASSERT_EQ(project.files.size(), 2u);
        EXPECT_EQ(project.files[0].station, "A");
        EXPECT_EQ(project.files[0].path, copy);
        EXPECT_EQ(project.files[0].position[0], -2248560);
    }
    EXPECT_EQ(project.tasks.size(), 1u);
}

TEST_F(ObservationImport, FollowsAMovedFileAndKeepsItsResult)
{
    importSolvedPair();
    const std::string old = project.files[0].path;
    QFile::rename(folder.path("raw/a.24o"), folder.path("raw/A.24o"));
    ASSERT_EQ(import({folder.utf8Path("raw/A.24o")}), "");

    ASSERT_EQ(project.files.size(), 2u);
    EXPECT_EQ(project.files[0].name, "A.24o");
    EXPECT_FALSE(project.cachedFiles.contains(old));
    EXPECT_TRUE(project.tasks[0].current);
    EXPECT_EQ(worker.runCount(), 1);
}

TEST_F(ObservationImport, KeepsWhatWasTypedAfterASourceChanged)
{
    const Triple typed{-2248570, 5050360, 3170390};
    for (const bool chosenAgain : {true, false}) {
        SCOPED_TRACE(chosenAgain);
        project.files.clear();
        project.tasks.clear();
        importSolvedPair();
        ApplyMeasuredAntennaHeight(project.files[0], nullptr, AntennaHeightMethod::PhaseCenter, 1.6,
                                   false);
        project.files[0].antenna = "chosen";
        project.files[0].position = typed;
        project.files[0].importWarnings = {EditedPositionNote};
        project.files[1].mode = "动态";
        const std::string id = project.files[0].id;

        const std::vector changed{rinex("raw/a.24o", "A2", "0.1"), rinex("raw/b.24o", "B", "1.25")};
        ASSERT_EQ(import(chosenAgain ? changed : std::vector<std::string>()), "");
        ASSERT_EQ(project.files.size(), 2u);
        const ObservationFile& entered = project.files[0];
        EXPECT_EQ(std::tie(entered.id, entered.station, entered.antenna),
                  std::tuple(id, "A", "chosen"));
        EXPECT_EQ(std::tie(entered.measuredHeight, entered.antennaDelta[2]), std::tuple(1.6, 1.6));
        EXPECT_EQ(entered.position, typed);
        EXPECT_THAT(entered.importWarnings,
                    ElementsAre("文件中的点名是 A2，工程里仍是 A，需要时请在属性里改",
                                "文件中的量高是 0.1000 m，工程里仍是 1.6000 m，需要时请在属性里改",
                                EditedPositionNote));
        EXPECT_EQ(entered.cacheId, JqIO::Gnss::ComputeFileFingerprint(changed[0]) + "-rinex1");
        const ObservationFile& read = project.files[1];
        EXPECT_EQ(std::tie(read.measuredHeight, read.antennaDelta[2], read.mode),
                  std::tuple(1.25, 1.25, "动态"));
        EXPECT_FALSE(project.tasks[0].current);
    }
}

TEST_F(ObservationImport, ACorrectedOriginalReplacesTheCopyOfASaveAs)
{
    const auto saveAs = [&](const QString& name) {
        QDir().mkpath(folder.path(name));
        return JqService::GnssAdjustmentService::SaveProject(folder.utf8Path(name + "/网.vezevo"),
                                                             project);
    };
    importSolvedPair();
    const std::string id = project.files[0].id;
    ASSERT_EQ(saveAs("second"), "");
    ASSERT_EQ(saveAs("third"), "");
    ASSERT_EQ(import({rinex("raw/a.24o", "A", "1.25")}), "");
    ASSERT_EQ(project.files.size(), 2u);
    EXPECT_EQ(project.files[0].id, id);
    EXPECT_EQ(project.files[0].antennaDelta[2], 1.25);

    // Receivers may give the next day's file the same name.
    ASSERT_EQ(saveAs("fourth"), "");
    ASSERT_EQ(import({rinex("raw/a.24o", "A", "1.25", "05 00", "06 00")}), "");
    EXPECT_EQ(project.files.size(), 3u);
}

TEST_F(ObservationImport, DoesNotTakeACopyOfReplacedContentForNavigation)
{
    importSolvedPair();
    const std::string copy = rinex("raw/copy.24o", "A");
    ASSERT_EQ(import({rinex("raw/a.24o", "A", "2.0"), copy}), "");
    EXPECT_EQ(project.files.size(), 2u);
    EXPECT_THAT(project.navigationFiles, ElementsAre(folder.utf8Path("raw/day.24p")));
    EXPECT_EQ(project.tasks[0].state, "待重算");
}

TEST_F(ObservationImport, OutdatesResultsThatGainANavigationFile)
{
    importSolvedPair();
    ASSERT_EQ(import({navigation("elsewhere/more.24n")}), "");
    EXPECT_EQ(project.tasks[0].state, "待重算");
}

TEST_F(ObservationImport, ConvertsAndSeparatesRecordPoints)
{
    SaveAntennaLibrary({{.name = "CHC X13Air", .manufacturer = "M", .bottomToPhaseCenter = 0.125}},
                       AntennaLibraryFileVersion());
    project.controls.push_back({.id = "P1"});
    const auto point = [](int second, const QByteArray& name) {
        return PointStart(second, name) + PointHeight(second, 3, 1.5) + PointEnd(second + 5, 5);
    };
    const QByteArray bytes = HcnHeader("REC TYPE: CHC X13Air\nREC VERS: 1.4.3\nMeasuredTo: 1\n") +
                             Epoch(Native, 1000) + point(10, "P1") + point(20, "P1") +
                             point(30, "P1_3") + Frame(Native, 107, 11000, QByteArray(144, 0)) +
                             Epoch(Native, 60000);
    const QJsonObject metadata{{"hcnImportVersion", 2},
                               {"hcnPositionSource", "spp"},
                               {"hasPosition", true},
                               {"position", QJsonArray{-2248562, 5050353, 3170398}}};
    const std::string path = source("raw/rover.hcn", bytes, "-hcn2", metadata);
    const auto expectPoints = [&] {
        const ObservationFile& file = project.files.at(0);
        EXPECT_EQ(file.mode, "动态");
        ASSERT_EQ(file.occupations.size(), 3u);
        EXPECT_EQ(std::tie(file.occupations[0].station, file.occupations[1].station,
                           file.occupations[2].station),
                  std::tuple("P1_2", "P1_4", "P1_3"));
        EXPECT_EQ(file.occupations[2].antennaDelta[2], 1.625);
        EXPECT_EQ(file.position[1], 5050353);
        EXPECT_EQ(file.status, "已缓存；待确认量高方式和天线高；近似坐标由单点定位推算");
    };
    ASSERT_EQ(import({path}), "");
    expectPoints();
    EXPECT_THAT(project.files[0].importWarnings,
                testing::Contains("PPK 同名点独立保留：P1 → P1_4"));
    EXPECT_THAT(project.navigationFiles, ElementsAre(path));

    ASSERT_EQ(import({source("raw/rover.hcn", bytes + Epoch(Native, 61000), "-hcn2", metadata)}),
              "");
    expectPoints();
}

TEST_F(ObservationImport, DatesADroneRecordingAndMatchesItsFlight)
{
    const auto recordedAt = [&](double start) {
        worker.prepare("decoded",
                       {{"success", true}, {"startGps", start}, {"endGps", start + 600}});
    };
    worker.thenRun(
        R"(if grep -q rtcm-inspect "$1"; then cp "$1" "$home/probe"; cp "$here/decoded" "$2"; else )" +
        QByteArray(worker.Answer) + "; fi");
    recordedAt(WeekStart + 60);
    const std::string rover = source("fly/M1.BIN", "raw", "-rtcm2-2024-04-28");
    folder.write("fly/M1.MRK", JqTest::MrkLine("1", 100));
    ASSERT_EQ(import({rover, rinex("raw/a.24o", "A")}, "无人机自动"), "");

    EXPECT_EQ(QJsonDocument::fromJson(JqTest::ReadBytes(worker.path("probe")))["dateHintGps"],
              WeekStart);
    ASSERT_EQ(project.files.size(), 2u);
    EXPECT_EQ(project.files[1].mode, "动态");
    ASSERT_EQ(project.droneFlights.size(), 1u);
    EXPECT_EQ(project.droneFlights[0].taskId, project.tasks.at(0).id);
    EXPECT_TRUE(project.droneFlights[0].autoMatchAfterProcessing);

    const std::string id = project.files[1].id;
    const double nextDay = WeekStart + 86400 + 60;
    recordedAt(nextDay);
    const std::string asset = worker.offer(rover, "-rtcm2-2024-04-29");
    ASSERT_EQ(Service::Import(project, {rover}, {}, {}, {{rover, nextDay}}), "");
    EXPECT_EQ(std::tie(project.files[1].id, project.files[1].cacheId), std::tie(id, asset));
    EXPECT_THAT(project.tasks, IsEmpty());
}

TEST_F(ObservationImport, TakesWhatItCanAndNamesTheRest)
{
    importSolvedPair();
    const ObservationFile solved = project.files[0];
    const std::string changed = rinex("raw/a.24o", "A", "2.0");
    worker.refuse(changed, "观测数据已损坏");
    const std::string refused = rinex("new/refused.24o", "R");
    worker.refuse(refused, "观测数据已损坏");
    const std::string orbits = navigation("new/day.24p");
    worker.refuse(orbits, "星历已损坏");
    const std::string header =
        Line("     3.04           O                   M", "RINEX VERSION / TYPE").toStdString();
    const std::vector chosen{
        changed,
        refused,
        folder.write("new/cut.24o", header.c_str()).toStdString(),
        folder.write("new/base.24o.gz", "\x1f\x8b\x08").toStdString(),
        folder.write("new/base.24d", "1.0                 COMPACT RINEX FORMAT").toStdString(),
        folder.write("new/unknown.gns", "rubbish").toStdString(),
        rinex("new/c.24o", "C"),
    };
    std::vector<std::string> leftOut;
    ASSERT_EQ(Service::Import(project, chosen, {}, {}, {}, {}, "自动", &leftOut), "");
    EXPECT_THAT(leftOut,
                ElementsAre("base.24d：当前支持未压缩 RINEX 观测与导航文件",
                            "base.24o.gz：当前支持未压缩 RINEX 观测与导航文件",
                            "cut.24o：缺少 RINEX 文件头结束标记", "day.24p：星历已损坏",
                            "refused.24o：观测数据已损坏", "unknown.gns：不支持的 GNS 文件头或版本",
                            "a.24o：观测数据已损坏"));

    ASSERT_EQ(project.files.size(), 3u);
    EXPECT_EQ(project.files[0], solved);
    EXPECT_TRUE(project.tasks[0].current);
    EXPECT_EQ(project.files[2].name, "c.24o");
    EXPECT_THAT(project.files[2].navigation, IsEmpty());
    EXPECT_EQ(project.tasks.size(), 3u);
    saveAndOpen();
    EXPECT_EQ(verify(), "");
}

TEST_F(ObservationImport, TellsSimultaneousFilesOfOneStationApart)
{
    ASSERT_EQ(import({rinex("raw/base.24o", "B"), rinex("raw/r.24o", "R"),
                      rinex("raw/r.obs", "R", "0.0", "00 00", "00 30"),
                      rinex("raw/later.24o", "R", "0.0", "02 00", "03 00")}),
              "");
    const auto station = [&](int file) { return project.files.at(file).station; };
    EXPECT_EQ(station(1) + station(2) + station(3), "RR_2R");
    EXPECT_THAT(project.files[2].importWarnings,
                ElementsAre("与 r.24o 同名且时段重叠，按不同测站处理，点名改为：R → R_2"));
    EXPECT_EQ(project.tasks.size(), 3u);

    // A corrected file isn't advised to take the shared name again.
    ASSERT_EQ(import({rinex("raw/r.obs", "R", "1.5", "00 00", "00 30")}), "");
    EXPECT_EQ(station(2), "R_2");
    EXPECT_THAT(project.files[2].importWarnings, IsEmpty());

    // By hand they may share a name again.
    project.files[2].station = "R";
    RebuildBaselineTasks(project);
    ASSERT_EQ(project.tasks.size(), 2u);
    EXPECT_EQ(project.tasks[1].id, project.tasks[0].id + "_2");
}

TEST_F(ObservationImport, ADronesRinexFileIsKinematicButNotTheBaseBesideIt)
{
    folder.write("new/DJI_0001_Timestamp.MRK", JqTest::MrkLine("1", 1000));
    folder.write("old/flight.MRK", JqTest::MrkLine("1", 1000));
    ASSERT_EQ(
        import({rinex("new/base.obs", "B1"), rinex("new/DJI_0001_PPKOBS.obs", "M1"),
                rinex("old/base.obs", "B2"), rinex("old/rover.obs", "M2", "0.0", "00 05", "00 50"),
                rinex("ground/c.24o", "C")},
               "无人机自动"),
        "");
    std::vector<std::string> rovers;
    for (const ObservationFile& file : project.files)
        if (file.mode == "动态")
            rovers.push_back(file.station);
    EXPECT_THAT(rovers, ElementsAre("M1", "M2"));
}

TEST_F(ObservationImport, LeavesTheProjectAloneWhenItFails)
{
    importSolvedPair();
    const Project before = project;
    const std::string good = rinex("raw/c.24o", "C");
    const std::string bad = folder.write("raw/bad.gns", "rubbish").toStdString();
    EXPECT_EQ(import({bad, folder.utf8Path("raw/absent.24o")}), "所选文件均无法导入");
    EXPECT_EQ(project, before);

    // A cancel at each moment in turn, until the import is through before it.
    for (int moment = 0;; ++moment) {
        std::atomic asked = 0;
        const std::string result =
            Service::Import(project, {good}, [&] { return asked++ >= moment; });
        if (result.empty())
            break;
        ASSERT_EQ(result, "导入已取消");
        ASSERT_EQ(project, before);
    }
    EXPECT_EQ(project.files.size(), 3u);
}

TEST_F(ObservationImport, ReportsARisingPercentageAndEachFileOnce)
{
    navigation("raw/day.24p");
    const std::vector paths{rinex("raw/a.24o", "A"), rinex("raw/b.24o", "B")};
    std::vector<int> percents, finished;
    const auto hear = [&](const JqService::ImportProgress& progress) {
        if (!progress.path.empty())
            return;
        percents.push_back(progress.percent);
        finished.push_back(progress.finishedFiles);
    };
    ASSERT_EQ(Service::Import(project, paths, {}, hear), "");
    EXPECT_THAT(percents, ElementsAre(0, 10, 10, 52, 95, 96, 99));
    EXPECT_THAT(finished, ElementsAre(0, 0, 0, 1, 2, 2, 2));
}

TEST(ImportProgressRelay, WeighsTheStagesOfItsInputs)
{
    int overall = 0;
    ImportProgressRelay relay(
        [&](const JqService::ImportProgress& progress) {
            if (progress.path.empty())
                overall = progress.percent;
        },
        {"/a", "/b", "/c", "/d"});
    relay({"/d", "正在校验已有缓存", 0}); // too early to count
    relay.Begin(PreparingFilesText, 10);
    relay.Begin(CachingFilesText, 10);
    const std::pair<JqService::ImportProgress, int> lines[] = {
        {{"/a", "正在解码观测", 50}, 18},
        {{.path = "/a", .isFinished = true}, 31},
        {{.path = "/a", .isFinished = true}, 31},
        {{"/other", "正在解码观测", 100}, 31},
        {{"/b", "正在解码观测", 100}, 46},
        {{"/c", "正在解码星历"}, 48},
        {{"/b", "正在解码星历"}, 48},
        {{"/d", "正在核对源文件完整性"}, 66},
    };
    for (const auto& [line, expected] : lines) {
        relay(line);
        EXPECT_EQ(overall, expected) << line.path << line.text;
    }
}

} // namespace
