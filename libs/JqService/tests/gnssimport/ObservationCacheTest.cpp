#include "gnss/ImportFixture.h"

#include <QSqlDatabase>
#include <QSqlQuery>

namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using namespace RawFileMaker;
using testing::HasSubstr;

class ObservationCache : public ImportFixture {
protected:
    void damage(const std::string& asset) const
    {
        {
            QSqlDatabase database = QSqlDatabase::addDatabase("QSQLITE", "damage");
            database.setDatabaseName(
                QString::fromStdString(ResolveObservationCache(project, asset)));
            ASSERT_TRUE(database.open());
            ASSERT_TRUE(QSqlQuery(database).exec("UPDATE blocks SET data=x'00'"));
        }
        QSqlDatabase::removeDatabase("damage");
    }

    void setMetadata(const std::string& asset, const char* key, const QJsonValue& value) const
    {
        CacheDatabase cache(ResolveObservationCache(project, asset), true);
        QJsonObject metadata = cache.ReadAssetMetadata(asset);
        metadata[key] = value;
        cache.WriteAssetMetadata(asset, metadata);
    }
};

TEST_F(ObservationCache, ADamagedOneIsMarkedAndRebuiltByAnImport)
{
    importSolvedPair();
    saveAndOpen();
    damage(project.files[1].cacheId);
    EXPECT_EQ(verify(), "");
    saveAndOpen(); // and the mark stays
    EXPECT_EQ(project.files[0].status, "已缓存");
    EXPECT_EQ(project.files[1].status, "缓存损坏，请重新导入");
    EXPECT_EQ(Service::Process(project, project.tasks[0].id).message,
              "B（b.24o）：缓存损坏，请重新导入");

    ASSERT_EQ(import({project.files[1].path}), "");
    EXPECT_EQ(worker.lastRequest()["files"].toArray().size(), 1);
    EXPECT_TRUE(project.tasks[0].current) << "the observations are the same";
    EXPECT_EQ(project.files[1].status, "已缓存");
    saveAndOpen();
    EXPECT_EQ(verify(), "");
    EXPECT_EQ(project.files[1].status, "已缓存");
}

TEST_F(ObservationCache, MissingOrbitsMarkTheFilesThatNeedThem)
{
    importSolvedPair();
    saveAndOpen();
    const std::string orbits = project.cachedFiles.at(project.navigationFiles.at(0));
    const QString cache = QString::fromStdString(ResolveObservationCache(project, orbits));
    const QByteArray bytes = JqTest::ReadBytes(cache);
    QFile::remove(cache);
    EXPECT_EQ(verify(), "");
    EXPECT_EQ(project.files[0].status, "星历缓存损坏，请重新导入：day.24p");

    JqTest::WriteBytes(cache, bytes); // from a backup
    EXPECT_EQ(verify(), "");
    EXPECT_EQ(project.files[0].status, "已缓存");
}

TEST_F(ObservationCache, OpeningMarksWhatItCannotUse)
{
    importSolvedPair();
    EXPECT_EQ(Service::EnsureCache(
                  project, [] { return true; }, {}, true),
              "打开已取消");
    setMetadata(project.files[1].cacheId, "navigationOnly", true);
    EXPECT_EQ(verify(), "");
    EXPECT_EQ(project.files[1].status, "缓存损坏，请重新导入");
    project.files[0].cacheId.clear();
    EXPECT_EQ(verify(), "工程内部缓存身份缺失，请显式重新导入观测或星历");
}

TEST_F(ObservationCache, StandsInForAMissingSource)
{
    importSolvedPair();
    QDir(folder.path("raw")).removeRecursively();
    ASSERT_EQ(Service::EnsureCache(project), "");
    EXPECT_EQ(project.files[0].status, "已缓存；源文件缺失");
    EXPECT_TRUE(project.tasks[0].current);

    ASSERT_EQ(import({rinex("raw/a.24o", "A"), project.files[1].path}), "");
    EXPECT_EQ(project.files[0].status, "已缓存");
    EXPECT_EQ(worker.runCount(), 1);

    damage(project.files[1].cacheId);
    EXPECT_EQ(Service::EnsureCache(project), "b.24o：源文件缺失且缓存无效，无法重新缓存");
}

TEST_F(ObservationCache, NoticesChangedSources)
{
    importSolvedPair();
    navigation("raw/day.24p", "newer");
    ASSERT_EQ(Service::EnsureCache(project), "");
    EXPECT_EQ(project.tasks[0].state, "待重算");

    EXPECT_EQ(Service::EnsureCache(project), "");
    navigation("raw/a.24o");
    EXPECT_EQ(Service::EnsureCache(project), "a.24o：变化后的源文件不再是观测文件");
}

TEST_F(ObservationCache, AnOldGnsCacheIsRebuiltButAnEditedPositionStays)
{
    const Triple computed{-2248562, 5050353, 3170398};
    const std::string path =
        source("raw/a.gns", GnsHeader() + Epoch(Native, 1000) + Epoch(Native, 2000), "-gns2",
               {{"gnsImportVersion", 2},
                {"gnsPositionSource", "spp"},
                {"hasPosition", true},
                {"position", QJsonArray{computed[0], computed[1], computed[2]}}});
    ASSERT_EQ(import({path}), "");
    EXPECT_EQ(project.files[0].position, computed);

    setMetadata(project.files[0].cacheId, "gnsImportVersion", 1);
    EXPECT_EQ(verify(), "");
    const double edited = project.files[0].position[0] += 1;
    ASSERT_EQ(Service::EnsureCache(project), "");
    EXPECT_EQ(worker.runCount(), 2);
    EXPECT_EQ(project.files[0].position[0], edited);
}

TEST_F(ObservationCache, StoredHcnFramesReplaceAMissingSource)
{
    const std::string path =
        source("raw/a.hcn", HcnHeader() + Epoch(Native, 1000) + Epoch(Native, 2000), "-hcn2",
               {{"hcnImportVersion", 2}});
    ASSERT_EQ(import({path}), "");
    project.independentCaches.clear();
    const std::string old = project.files[0].fingerprint + "-hcn1";
    project.cachedFiles[path] = project.files[0].cacheId = old;
    {
        CacheDatabase cache(project.workingCachePath, true);
        cache.WriteBlock(old, "hcn-frames-v1", {.data = "frames"});
        cache.WriteAssetMetadata(
            old, {{"codec", "demo5-b34L-fields-v1-nf4-ex3"}, {"sourceCodec", "hcn-frames-v1"}});
    }
    QFile::remove(folder.path("raw/a.hcn"));

    ASSERT_EQ(Service::EnsureCache(project), "");
    EXPECT_EQ(worker.lastRequest().value("files")[0]["legacyHcnId"], old.c_str());
    EXPECT_EQ(project.files[0].status, "已缓存；待确认量高方式和天线高；缺少近似坐标；源文件缺失");
}

TEST_F(ObservationCache, ABadWorkerHarmsNothing)
{
    const std::string path = rinex("raw/a.24o", "A");
    const Project before = project;
    const QStringList files = folder.files();
    const QByteArray answer = worker.Answer;
    const struct {
        QByteArray commands;
        const char* error;
    } cases[] = {
        {worker.Crash, "观测缓存导入未生成结果"},
        {R"(sed "s|@|$home/prepared|" "$here/answer" > "$2")", "独立缓存输出缺失或越界"},
        {answer + R"(; f=$(ls "$here"/assets/*); mv "$f" "$here/x"; ln -s ../x "$f")",
         "独立缓存输出缺失或越界"},
        {R"(echo '{"success": true}' > "$2")", "独立缓存输出缺失或越界"},
    };
    for (const auto& [commands, error] : cases) {
        worker.thenRun(commands);
        EXPECT_EQ(import({path}), error) << commands.data();
    }
    worker.thenRun(answer);
    worker.offer(path, "-rinex1", {{"codec", "another"}});
    EXPECT_EQ(import({path}), "独立缓存输出身份不匹配");
    EXPECT_EQ(folder.files(), files);

    const std::string logNote = "\n诊断日志：" + folder.utf8Path("job/logs/import-errors.log");
    worker.thenRun(answer + "; " + worker.Crash);
    EXPECT_EQ(import({path}), "观测缓存导入失败" + logNote);
    worker.thenRun(R"(echo '{"success": true, "message": "盘满"}' > "$2"; exit 3)");
    EXPECT_EQ(import({path}), "盘满" + logNote);
    EXPECT_THAT(folder.read("job/logs/import-errors.log").toStdString(),
                testing::AllOf(HasSubstr("观测缓存导入失败\n\n"),
                               HasSubstr("\n操作：导入观测缓存\n盘满\n\n")));
    EXPECT_EQ(project, before);
}

TEST_F(ObservationCache, SnapshotsBecomeLinesOfSingleFiles)
{
    ASSERT_EQ(import({rinex("raw/a.24o", "A")}), "");
    project.independentCaches.clear();
    const auto snapshot = [](int percent, const QString& json) {
        return QJsonObject{{"percent", percent}, {"phase", "导入快照\t" + json}};
    };
    worker.prepare(
        "progress.json",
        snapshot(
            10,
            R"({"active": [{"path": "x", "phase": "解码", "percent": 40}], "completed": ["w"]})"));
    worker.prepare("later", snapshot(90, R"({"completed": ["w", "x"]})"));
    worker.thenRun(
        R"(until [ -e "$home/heard" ]; do sleep 0.02; done; mv "$here/later" "$here/progress.json"; )" +
        QByteArray(worker.Answer));

    std::vector<std::string> lines;
    const auto hear = [&](const JqService::ImportProgress& progress) {
        if (progress.path.size() != 1)
            return;
        lines.push_back(progress.path + progress.text + (progress.isFinished ? "!" : ""));
        JqTest::WriteBytes(worker.path("heard"), {});
    };
    ASSERT_EQ(Service::EnsureCache(project, {}, hear), "");
    EXPECT_THAT(lines, testing::ElementsAre("x解码", "w!", "x", "x!"));
}

} // namespace
