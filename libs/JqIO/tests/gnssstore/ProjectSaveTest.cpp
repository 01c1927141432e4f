#include "ErrorOf.h"
#include "FindRecord.h"
#include "ProjectMaker.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProcessingDirectory.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectFile.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/ProjectPaths.h"
#include "text/Utf8.h"

#include <QDir>
#include <QJsonDocument>
#include <QLockFile>

#include <gmock/gmock.h>

#include <filesystem>
#include <limits>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using namespace testing;

namespace {

const Files SolvedRun = {
    {"result.json", R"({"observationEditing":{"applied":true}})"},
    {"residual-plot.json", R"({"residualFile":"residual-attempt-2.bin"})"},
    {"residual-attempt-1.bin", "first"},
    {"residual-attempt-2.bin", "final"},
    {"observation-edits.json", "applied"},
    {"repair-observation-edits.json", "not applied"},
    {"solution.pos", "vector"},
    {"worker.log", "solved"},
    {"cancel", ""},
};

/// The task's files, as "folder/name that the worker gave it".
Files FiledOutputs(const Project& project)
{
    const QString key = ToQString(project.tasks.at(0).outputKey) + '.';
    Files outputs;
    for (const auto& [name, bytes] :
         StoredFiles(ProjectFolder(project.projectFilePath).Directory())) {
        if (name.contains(key))
            outputs[QString(name).remove(key)] = QByteArray(bytes).replace(key.toUtf8(), "KEY.");
    }
    return outputs;
}

/// A saved and reopened project with two observation files and one solved task.
class ProjectSave : public Test {
protected:
    ProjectSave()
    {
        ImportObservation(project, field, "A", "phase A");
        ImportObservation(project, field, "B", "phase B");
        project = SaveAndOpen(path, project);
        RunTask(project, "A-B", SolvedRun);
        project = SaveAndOpen(path, project);
    }

    Files Stored() const { return StoredFiles(folder.Directory()); }

    /// The message of a save that must leave every file as it was.
    std::string Refusal()
    {
        const Files before = Stored();
        const std::string message = WriteProject(path, project);
        EXPECT_TRUE(Stored() == before) << message;
        return message;
    }

    JqTest::TempFolder field;
    JqTest::TempFolder disk;
    std::string path = disk.utf8Path("工程/南山.vezevo");
    ProjectFolder folder{path};
    Project project = NetworkProject();
};

} // namespace

TEST_F(ProjectSave, EveryKindOfRecordSurvivesAlsoAMoveOfTheFolder)
{
    const auto inside = [&](const char* name) {
        return disk.write(QString("工程/") + name, name).toStdString();
    };
    project.processingSettings.receiverAntennaFile = inside("igs.atx");
    const std::string attachment = ImportProjectAttachment(project, inside("igs.atx"));
    project.navigationFiles = project.files[0].navigation = {inside("raw.hcn")};
    WriteAsset(project.workingCachePath, project.cachedFiles[inside("raw.hcn")] = "raw",
               "not needed");
    project.files[0].mode = "动态";
    project.files[0].occupations = {{.station = "P1", .startGps = 110, .endGps = 120}};
    project.droneFlights = {
        {.mrkPath = inside("a.MRK"),
         .photoDirectory = disk.utf8Path("工程"),
         .photos = {{.path = inside("photos/1.jpg")}, {.path = disk.utf8Path("2.jpg")}}}};
    project.importedBaselines[0].source = " " + inside("base.csv") + ":12；logs";
    project.tasks[0].hasOwnSettings = true;
    project.tasks[0].processingSettings.preciseFiles = {inside("orbit/a.sp3")};
    project.tasks[0].observationSelections = {{"G05", true, {{110, 120}}}};
    ASSERT_EQ(WriteProject(path, project), "");

    Project opened = Open(path);
    opened.workspaceHandle = project.workspaceHandle;
    opened.workingCachePath = project.workingCachePath;
    opened.saveId = project.saveId;
    EXPECT_TRUE(opened == project);

    ASSERT_TRUE(QDir().rename(folder.Directory(), disk.path("moved")));
    const Project moved = Open(disk.utf8Path("moved/南山.vezevo"));
    EXPECT_EQ(ProjectToJson(moved), ProjectToJson(project).replace("/工程", "/moved"));
    EXPECT_EQ(AssetBytes(moved, "assetB", "observations"), "phase B");
    EXPECT_EQ(AssetBytes(moved, attachment, "attachment"), "igs.atx");
    EXPECT_EQ(AssetBytes(moved, "raw", "navigation"), "orbits");
    EXPECT_EQ(AssetBytes(moved, "raw", "observations"), "");
    CacheDatabase(ResolveObservationCache(moved, "raw"), false).VerifyAsset("raw", "navigation");
}

TEST_F(ProjectSave, SaveAsIsCompleteByItselfAndLeavesTheSourceAlone)
{
    project.processingSettings.preciseFiles = {field.write("a.sp3", "orbit").toStdString()};
    project.controls[0].source = project.files[0].path + ":3；../gone.csv";
    QFile::remove(folder.Path(folder.IndexName())); // the outputs must be found without it
    const Files before = Stored();
    const std::string copyPath = disk.utf8Path("copy/北山.vezevo");
    Project copy = SaveAndOpen(copyPath, project);
    EXPECT_TRUE(Stored() == before);
    EXPECT_EQ(FiledOutputs(copy), FiledOutputs(project));

    QDir(folder.Directory()).removeRecursively();
    copy = SaveAndOpen(copyPath, copy); // in place: the copies aren't stale
    EXPECT_EQ(AssetBytes(copy, "assetA", "observations"), "phase A");
    EXPECT_EQ(JqTest::ReadBytes(ToQString(copy.files[0].path)), "A");
    EXPECT_EQ(JqTest::ReadBytes(ToQString(copy.files[1].path)), "B");
    EXPECT_THAT(copy.processingSettings.preciseFiles[0],
                StartsWith(disk.utf8Path("copy/navigation/")));
    EXPECT_EQ(JqTest::ReadBytes(ToQString(copy.processingSettings.preciseFiles[0])), "orbit");
    EXPECT_EQ(copy.controls[0].source, copy.files[0].path + ":3；../gone.csv");

    QFile::remove(ToQString(copy.files[1].path));
    const Project third = SaveAndOpen(disk.utf8Path("third/a.vezevo"), copy);
    EXPECT_EQ(third.files[1].path, copy.files[1].path);
    EXPECT_EQ(AssetBytes(third, "assetB", "observations"), "phase B");
}

TEST_F(ProjectSave, CanBeCopiedAgainAndAgain)
{
    for (int copy = 0; copy < 8; ++copy) // each copy's file names hold those of the one before
        project = SaveAndOpen(disk.utf8Path(QString::number(copy) + "/a.vezevo"), project);
    EXPECT_THAT(project.files.at(0).path, EndsWith("-day.24o"));
}

TEST_F(ProjectSave, FilesTheFinalOutputsAndKeepsThemThroughAFailedRun)
{
    Files expected = {{"logs/worker.log", "solved"},
                      {"residuals/residual-plot.json", R"({"residualFile":"KEY.residual.bin"})"},
                      {"residuals/residual.bin", "final"},
                      {"solutions/observation-edits.json", "applied"},
                      {"solutions/result.json", SolvedRun.at("result.json")},
                      {"solutions/solution.pos", "vector"}};
    EXPECT_EQ(FiledOutputs(project), expected);
    const std::string version = project.tasks[0].outputVersion;

    RunTask(project, "A-B", {{"request.json", "failed"}, {"solution.pos", "half"}}, false);
    project = SaveAndOpen(path, project);
    expected.erase("logs/worker.log");
    expected["logs/request.json"] = "failed";
    EXPECT_EQ(FiledOutputs(project), expected);
    EXPECT_EQ(project.tasks[0].outputVersion, version);

    RunTask(project, "A-B", {{"solution.pos", "better"}});
    project = SaveAndOpen(path, project);
    EXPECT_EQ(FiledOutputs(project), (Files{{"solutions/solution.pos", "better"}}));
    EXPECT_NE(project.tasks[0].outputVersion, version);
}

TEST_F(ProjectSave, TakesWhatLiesInTempWithoutASecondCopy)
{
    const QString cache = disk.path("工程/temp/C.jqcache");
    WriteAsset(project.independentCaches["assetC"] = cache.toStdString(), "assetC", "phase C");
    project.files.push_back(
        {.id = "C", .station = "C", .cacheId = "assetC", .startGps = 1, .endGps = 2});
    project = SaveAndOpen(path, project);
    EXPECT_EQ(std::filesystem::hard_link_count(cache.toStdString()), 2u);
    QFile::remove(cache);
    EXPECT_EQ(AssetBytes(project, "assetC", "observations"), "phase C");
}

TEST_F(ProjectSave, DeletesOnlyItsOwnStaleFilesAndRewritesNoSavedCache)
{
    const QString note = disk.write("工程/observations/note.txt", "the user's");
    const QString stuck = folder.CacheName("observations", "assetB");
    QFile::remove(folder.Path(stuck));
    QDir().mkpath(folder.Path(stuck) + "/cannot be deleted");
    project.files.pop_back();
    project.tasks.clear();
    EXPECT_EQ(
        WriteProject(path, project, [](auto&&...) { ADD_FAILURE() << "a cache is rewritten"; }),
        "");

    const QString source =
        QDir(folder.Directory()).relativeFilePath(ToQString(project.files[0].path));
    const QString cache = folder.CacheName("observations", "assetA");
    EXPECT_THAT(folder.ReadIndex(), UnorderedElementsAre(source, cache, stuck));
    EXPECT_THAT(Stored(), UnorderedElementsAre(Key(source), Key(cache), Key(folder.IndexName()),
                                               Key("observations/note.txt"), Key("南山.vezevo"),
                                               Key("." + folder.Prefix() + ".previous")));
}

TEST_F(ProjectSave, ARefusedSaveChangesNothing)
{
    ImportObservation(project, field, "A", "replaces a cache");
    ImportObservation(project, field, "C", "adds one");
    const auto runWithPlot = [&](const char* plot) {
        RunTask(project, "B-C", {{"residual-plot.json", plot}});
    };
    const std::pair<std::function<void()>, std::string> cases[] = {
        {[&] {
             project.tasks[0].observationSelections = {{"G05", true, {{90, 120}}}};
         },
         "人工观测时段超出基线范围"},
        {[&] { project.residualLimit = std::numeric_limits<double>::quiet_NaN(); },
         "工程字段必须为有限数值：residualLimit"},
        {[&] { project.projectionPlanes.consecutivePoints = 0; }, "投影面分段参数无效"},
        {[&] { project.files[0].cacheId.clear(); }, "观测尚未缓存"},
        {[&] { project.independentCaches["assetC"] = field.utf8Path("A.jqcache"); },
         "独立工作缓存身份不匹配：assetC"},
        {[&] { project.tasks[0].outputDirectory = "/gone"; }, "成果目录缺失：/gone"},
        {[&] { runWithPlot("["); }, "最终成果索引损坏"},
        {[&] { runWithPlot(R"({"residualFile":"../x.bin"})"); }, "最终残差文件引用无效"},
        {[&] { runWithPlot(R"({"residualFile":"residual.bin"})"); },
         "最终残差文件缺失，未替换已有成果"},
    };
    const Project sound = project;
    for (const auto& [spoil, message] : cases) {
        spoil();
        EXPECT_EQ(Refusal(), message);
        project = sound;
    }
}

TEST_F(ProjectSave, NamesFromAFileNeverLeadOutOfTheProject)
{
    const std::string asset = "/../../../outside";
    QDir().mkpath(folder.Path(folder.Name("navigation", "")));
    WriteAsset(disk.utf8Path("outside.jqcache"), asset, "");
    project.cachedFiles["/a.24n"] = asset;
    EXPECT_EQ(ErrorOf([&] { ResolveObservationCache(project, asset); }),
              "工程内部缓存缺失，请重新导入：" + asset);
    EXPECT_EQ(Refusal(), "工程内部缓存缺失，请重新导入：" + asset);

    project.cachedFiles.clear();
    for (const QString& name :
         {folder.Name("temp", "x"), folder.Name("logs", "/x"), folder.Name("..", "x"),
          "logs/" + folder.Prefix() + "x", QString("logs/note.txt")}) {
        JqTest::WriteBytes(folder.Path(folder.IndexName()), folder.IndexBytes({name}));
        EXPECT_EQ(Refusal(), "工程文件索引越界，停止修改磁盘数据") << name.toStdString();
    }
    QDir(folder.Path("logs")).removeRecursively();
    QFile::link(field.path(), folder.Path("logs"));
    EXPECT_EQ(Refusal(), "工程目录包含链接，不能修改：" + folder.Path("logs").toStdString());
}

TEST_F(ProjectSave, ADamagedOrMissingCacheHarmsOnlyItself)
{
    project.cachedFiles[field.write("a.atx", "").toStdString()] = "gone";
    const QString damaged = folder.Path(folder.CacheName("observations", "assetA"));
    const QByteArray bytes = JqTest::ReadBytes(damaged).replace("phase A", "phase B");
    JqTest::WriteBytes(damaged, bytes);
    QFile::remove(folder.Path(folder.CacheName("observations", "assetB")));

    for (const std::string& target : {path, disk.utf8Path("copy/a.vezevo")}) {
        project = SaveAndOpen(target, project);
        const auto read = [&](const char* asset) {
            return ErrorOf([&] { AssetBytes(project, asset, "observations"); });
        };
        EXPECT_EQ(read("assetA"), "工程内部数据块校验失败");
        EXPECT_EQ(read("assetB"), "工程内部缓存缺失，请重新导入：assetB");
        EXPECT_THAT(FiledOutputs(project), Contains(Key("solutions/solution.pos")));
    }
    ImportObservation(project, field, "B", "phase B");
    project = SaveAndOpen(project.projectFilePath, project);
    EXPECT_EQ(AssetBytes(project, "assetB", "observations"), "phase B");
}

TEST_F(ProjectSave, LostOrDamagedOutputsDontKeepItFromBeingSavedElsewhere)
{
    const QString key = ToQString(project.tasks[0].outputKey);
    for (const char* name : {"solutions/%1.result.json", "residuals/%1.residual-plot.json",
                             "residuals/%1.residual.bin"}) {
        const QString output = folder.Path(QString(name).arg(key));
        const QByteArray sound = JqTest::ReadBytes(output);
        JqTest::WriteBytes(output, "");
        EXPECT_THAT(FiledOutputs(SaveAndOpen(disk.utf8Path("damaged/a.vezevo"), project)),
                    Contains(Pair("solutions/solution.pos", "vector")));
        QFile::remove(output);
        EXPECT_THAT(FiledOutputs(SaveAndOpen(disk.utf8Path("lost/a.vezevo"), project)),
                    Contains(Pair("solutions/solution.pos", "vector")));
        JqTest::WriteBytes(output, sound);
    }
}

TEST_F(ProjectSave, ADamagedIndexIsMadeAnew)
{
    const ProjectFileNames names = folder.ReadIndex();
    for (const QByteArray damage : {"", R"({"version":1,"files":[]})", "{\"version\":2,\"fi"}) {
        JqTest::WriteBytes(folder.Path(folder.IndexName()), damage);
        project = SaveAndOpen(path, project);
        EXPECT_EQ(JqTest::ReadBytes(folder.Path(folder.IndexName())), folder.IndexBytes(names));
    }
}

TEST_F(ProjectSave, ARenamedProjectKeepsItsFiles)
{
    const Files outputs = FiledOutputs(project);
    const QString renamed = folder.Path("终版.vezevo");
    ASSERT_TRUE(QFile::rename(folder.FilePath(), renamed));
    project = Open(renamed.toStdString());
    EXPECT_EQ(AssetBytes(project, "assetA", "observations"), "phase A");
    ImportObservation(project, field, "C", "phase C");
    project = SaveAndOpen(renamed.toStdString(), project);
    EXPECT_EQ(AssetBytes(project, "assetC", "observations"), "phase C");
    EXPECT_EQ(FiledOutputs(project), outputs);
    const Project copy = SaveAndOpen(disk.utf8Path("copy/a.vezevo"), project);
    EXPECT_EQ(AssetBytes(copy, "assetB", "observations"), "phase B");
    EXPECT_EQ(FiledOutputs(copy), outputs);
}

TEST_F(ProjectSave, LeavesTheFilesOfAProjectThatWasMovedAway)
{
    const QString away = disk.path("away.vezevo");
    const QString stranger = folder.Path("other.vezevo");
    SaveAndOpen(disk.utf8Path("other/other.vezevo"), {});
    ASSERT_TRUE(QFile::rename(folder.FilePath(), away));
    ASSERT_TRUE(QFile::copy(disk.path("other/other.vezevo"), stranger));
    SaveAndOpen(stranger.toStdString(), Open(stranger.toStdString()));

    ASSERT_TRUE(QFile::remove(stranger) && QFile::rename(away, folder.FilePath()));
    EXPECT_EQ(AssetBytes(Open(path), "assetA", "observations"), "phase A");
}

TEST_F(ProjectSave, NeverOverwritesWhatAnotherWindowHasSaved)
{
    Project other = Open(path);
    ImportObservation(other, field, "C", "phase C");
    RunTask(other, "A-B", {{"solution.pos", "better"}});
    other = SaveAndOpen(path, other);
    EXPECT_THAT(Refusal(), StartsWith("工程已被另一个窗口保存"));

    // Its own work can be saved elsewhere, but without the files of the other's solution.
    project.name = "这边的修改";
    const Project copy = SaveAndOpen(disk.utf8Path("copy/a.vezevo"), project);
    EXPECT_EQ(AssetBytes(copy, "assetB", "observations"), "phase B");
    EXPECT_THAT(FiledOutputs(copy), IsEmpty());
    EXPECT_EQ(FiledOutputs(SaveAndOpen(path, other)),
              (Files{{"solutions/solution.pos", "better"}}));
}

TEST_F(ProjectSave, AFolderThatWasRenamedWhileOpenIsNotBegunAnew)
{
    ImportObservation(project, field, "C", "phase C");
    RunTask(project, "B-C", {{"solution.pos", "in temp"}});
    const QString home = folder.Directory();
    const QString renamed = disk.path("renamed");
    const Files before = Stored();
    ASSERT_TRUE(QDir().rename(home, renamed));
    EXPECT_THAT(WriteProject(path, project), StartsWith("找不到工程文件："));
    const std::string attachment = field.write("a.atx", "").toStdString();
    for (const std::string& error : {ErrorOf([&] { ResolveObservationCache(project, "assetB"); }),
                                     ErrorOf([&] { ImportProjectAttachment(project, attachment); }),
                                     ErrorOf([&] { AcquireProcessingDirectory(project, "A-B"); })})
        EXPECT_THAT(error, StartsWith("找不到工程文件夹："));
    EXPECT_FALSE(QFile::exists(home));
    EXPECT_TRUE(StoredFiles(renamed) == before);

    SaveAndOpen(disk.utf8Path("another/a.vezevo"), {});
    EXPECT_THAT(WriteProject(disk.utf8Path("another/a.vezevo"), project),
                HasSubstr("不能用本窗口的内容替换另一个工程"));

    const Project followed = SaveAndOpen(disk.utf8Path("renamed/南山.vezevo"), project);
    EXPECT_EQ(AssetBytes(followed, "assetB", "observations"), "phase B");
    EXPECT_EQ(AssetBytes(followed, "assetC", "observations"), "phase C");
    ASSERT_EQ(followed.tasks.size(), 2u);
    for (const BaselineTask& task : followed.tasks)
        EXPECT_EQ(JqTest::ReadBytes(renamed + "/solutions/" + ToQString(task.outputKey) +
                                    ".solution.pos"),
                  task.id == "A-B" ? "vector" : "in temp");

    ASSERT_TRUE(QDir().rename(renamed, home));
    EXPECT_THAT(WriteProject(path, project), StartsWith("工程已被另一个窗口保存"));
    EXPECT_EQ(AssetBytes(SaveAndOpen(path, Open(path)), "assetC", "observations"), "phase C");
}

TEST_F(ProjectSave, OnlyTheFileThatWasDeletedIsMadeAnew)
{
    const Files outputs = FiledOutputs(project);
    const QString renamed = folder.Path("终版.vezevo");
    ASSERT_TRUE(QFile::rename(folder.FilePath(), renamed));
    EXPECT_THAT(Refusal(), StartsWith("找不到工程文件："));
    ASSERT_TRUE(QFile::remove(renamed));
    EXPECT_EQ(FiledOutputs(SaveAndOpen(path, project)), outputs);
}

TEST_F(ProjectSave, AFolderHoldsOneProject)
{
    const std::string refusal =
        "同一文件夹只允许一个 VeZevo 工程，已存在：南山.vezevo。请选择独立文件夹。";
    EXPECT_EQ(WriteProject(disk.utf8Path("工程/b.vezevo"), project), refusal);
    EXPECT_EQ(WriteProject(disk.utf8Path("工程/南山.VEZEVO"), project), refusal);
    const QString copy = disk.write("工程/南山 - 副本.vezevo", "");
    EXPECT_THAT(ProjectFromJson(path).message,
                HasSubstr("：南山 - 副本.vezevo。同一文件夹只允许一个工程，请把它移到其他文件夹"));
    EXPECT_EQ(Refusal(), ProjectFromJson(path).message);
    QFile::remove(copy);
    disk.write("工程/.other.VEZEVO", "");
    EXPECT_THAT(ProjectFromJson(path).message, HasSubstr("：.other.VEZEVO。"));
}

TEST_F(ProjectSave, WaitsForAnotherSaveAndThenGivesUp)
{
    QLockFile other(folder.Path("temp/.vezevo-project.lock"));
    ASSERT_TRUE(other.tryLock());
    const QString running = disk.write("工程/temp/commit-running/0", "its backup");
    project.name = "changed";
    EXPECT_EQ(Refusal(), "工程数据正在更新，请稍后重试");
    Open(path);
    EXPECT_TRUE(QFile::exists(running));
}

TEST_F(ProjectSave, EachOfManyTasksKeepsItsOwnOutputs)
{
    for (const QByteArray round : {"first ", "second "}) {
        for (int i = 0; i < 100; ++i)
            RunTask(project, "T" + std::to_string(i),
                    {{"solution.pos", round + QByteArray::number(i)}, {"worker.log", round}});
        project = SaveAndOpen(path, project);
        for (int i = 0; i < 100; ++i) {
            const auto* task =
                JqShared::FindRecord(project.tasks, &BaselineTask::id, "T" + std::to_string(i));
            ASSERT_TRUE(task);
            const QString name = ToQString(task->outputKey);
            EXPECT_EQ(JqTest::ReadBytes(folder.Path("solutions/" + name + ".solution.pos")),
                      round + QByteArray::number(i));
            EXPECT_EQ(JqTest::ReadBytes(folder.Path("logs/" + name + ".worker.log")), round);
        }
    }
}

TEST_F(ProjectSave, OnlyARunningProcessHoldsALock)
{
    const QByteArray otherComputer =
        "4711\nBastolin\nFIELD-LAPTOP\n0123456789abcdef0123456789abcdef"
        "\n01234567-89ab-cdef-0123-456789abcdef\n";
    const QString saving = folder.Path("temp/.vezevo-project.lock");
    const QString processing = ToQString(*AcquireProcessingDirectory(project, "A-B")) + ".lock";
    for (const QByteArray& owner : {otherComputer, QByteArray()}) {
        JqTest::WriteBytes(saving, owner);
        JqTest::WriteBytes(processing, owner);
        project = SaveAndOpen(path, project);
        AcquireProcessingDirectory(project, "A-B");
    }

    QLockFile save(saving);
    const auto run = AcquireProcessingDirectory(project, "A-B");
    ASSERT_TRUE(save.tryLock());
    JqTest::WriteBytes(saving, otherComputer);
    JqTest::WriteBytes(processing, otherComputer);
    EXPECT_EQ(Refusal(), "工程数据正在更新，请稍后重试");
    EXPECT_EQ(ErrorOf([&] { AcquireProcessingDirectory(project, "A-B"); }), "同一基线正在处理中");
}

TEST(ProcessingDirectory, BelongsToOneRunAndClearsOnlyItsOwnLeftovers)
{
    const JqTest::TempFolder disk;
    const Project project{.projectFilePath = disk.utf8Path("a.vezevo")};
    const auto acquire = [&] { return AcquireProcessingDirectory(project, "A-B"); };
    auto handle = acquire();
    const QString path = ToQString(*handle);
    EXPECT_EQ(ErrorOf(acquire), "同一基线正在处理中");
    EXPECT_NE(*AcquireProcessingDirectory(project, "A-C"), *handle);
    handle.reset();
    EXPECT_THAT(disk.files(), IsEmpty());

    JqTest::WriteBytes(path + "/left.pos", "");
    EXPECT_EQ(ErrorOf(acquire), "临时目录已有未知文件");
    JqTest::WriteBytes(path + "/.vezevo-temp", "VeZevoTemp/1");
    QFile::link("/nowhere", path + "/link");
    EXPECT_EQ(ErrorOf(acquire), "临时解算目录包含链接");
    QFile::remove(path + "/link");
    handle = acquire();
    EXPECT_THAT(QDir(path).entryList(QDir::Files | QDir::Hidden), ElementsAre(".vezevo-temp"));
}

TEST(ProjectPaths, AreStoredRelativeToTheProjectFolder)
{
    Project project;
    project.navigationFiles = {"/p/obs/x.24n", "/p/./obs/../y.24n", "/q/z.24n",
                               "/p",           "/top.24n",          ""};
    project.cachedFiles = {{"/p/a", "first"}, {"/p/b/../a", "later"}};
    ResolveProcessingPaths(project, "/p/a.vezevo", true);
    EXPECT_THAT(project.navigationFiles,
                ElementsAre("obs/x.24n", "y.24n", "../q/z.24n", ".", "../top.24n", ""));
    EXPECT_THAT(project.cachedFiles, ElementsAre(Pair("a", "later")));
}
