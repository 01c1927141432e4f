#include "ErrorOf.h"
#include "ProjectMaker.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "text/Utf8.h"

#include <QScopeGuard>
#include <QSqlDatabase>
#include <QSqlQuery>

#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using namespace testing;

namespace {

/// Works on the file behind the class's back; gives the first value of the answer.
QVariant Sql(const std::string& path, const QString& statement)
{
    const auto forget = qScopeGuard([] { QSqlDatabase::removeDatabase("direct"); });
    auto database = QSqlDatabase::addDatabase("QSQLITE", "direct");
    database.setDatabaseName(ToQString(path));
    QSqlQuery query(database.open() ? database : QSqlDatabase());
    EXPECT_TRUE(query.exec(statement)) << statement.toStdString();
    return query.next() ? query.value(0) : QVariant();
}

} // namespace

TEST(CacheDatabase, RefusesWhatIsNoCacheAndLeavesNoConnection)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("a.jqcache");
    EXPECT_THAT(ErrorOf([&] { CacheDatabase(path, false); }),
                AllOf(HasSubstr("数据库：" + path), HasSubstr("阶段：打开数据库")));
    Sql(path, "CREATE TABLE other(x)");
    EXPECT_THAT(ErrorOf([&] { CacheDatabase(path, false); }), HasSubstr("检查缓存格式（准备SQL）"));
    EXPECT_EQ(ErrorOf([&] { CacheDatabase(path, true).ReadProjectManifest(); }),
              "工程文件缺少项目清单");
    Sql(path, "UPDATE meta SET value='VeZevoCache/2'");
    for (const bool writable : {true, false})
        EXPECT_EQ(ErrorOf([&] { CacheDatabase(path, writable); }), "不支持的工程数据库版本");
    EXPECT_THAT(QSqlDatabase::connectionNames(), IsEmpty());
}

TEST(CacheDatabase, DeliversTheBlocksThatTouchASpanInSequence)
{
    const JqTest::TempFolder folder;
    CacheDatabase cache(folder.utf8Path("a.jqcache"), true);
    for (const int sequence : {3, 1, 0, 2})
        cache.WriteBlock("a", "k", {sequence, sequence * 10.0, sequence * 10.0 + 9, {}});
    std::vector<int> delivered;
    cache.ReadBlocks("a", "k", 19, 30,
                     [&](const auto& block) { delivered.push_back(block.sequence); });
    EXPECT_THAT(delivered, ElementsAre(1, 2, 3));
}

TEST(CacheDatabase, VerificationFindsEachKindOfDamage)
{
    const std::pair<const char*, const char*> cases[] = {
        {"SELECT 1", ""},
        {R"(UPDATE assets SET metadata='{"blockCounts":{"navigation":1,"x":0}}')", ""},
        {"DELETE FROM assets", "工程内部数据缺失：a"},
        {"UPDATE assets SET metadata='[]'", "工程内部数据元信息损坏"},
        {"UPDATE blocks SET data=x'00' WHERE kind='navigation'", "工程内部数据块校验失败"},
        {"UPDATE blocks SET sequence=1", "工程内部缓存数据块序号不完整"},
        {"DELETE FROM blocks WHERE kind='observations'", "工程内部缓存缺少数据块：observations"},
        {R"(UPDATE assets SET metadata='{"blockCounts":{"x":1}}')",
         "工程内部缓存缺少声明的数据块：x"},
        {R"(UPDATE assets SET metadata='{"blockCounts":{"navigation":2}}')",
         "工程内部缓存数据块数量不一致"},
    };
    for (const auto& [damage, message] : cases) {
        const JqTest::TempFolder folder;
        const std::string path = folder.utf8Path("a.jqcache");
        WriteAsset(path, "a", "phase");
        Sql(path, damage);
        EXPECT_EQ(ErrorOf([&] {
                      CacheDatabase(path, false).VerifyAsset("a", {"navigation", "observations"});
                  }),
                  message)
            << damage;
    }
}

TEST(CacheDatabase, CopiesOnlyMissingAssetsAndKeepsOnlyWhatIsCommitted)
{
    const JqTest::TempFolder folder;
    Project project;
    project.workingCachePath = folder.utf8Path("to");
    WriteAsset(folder.utf8Path("from"), "a", "new a");
    WriteAsset(folder.utf8Path("from"), "b", "new b");
    WriteAsset(project.workingCachePath, "a", "old a");
    for (const bool commit : {false, true}) {
        {
            CacheDatabase to(project.workingCachePath, true);
            to.BeginTransaction();
            for (const char* asset : {"a", "b"})
                to.CopyAsset(CacheDatabase(folder.utf8Path("from"), false), asset);
            if (commit)
                to.CommitTransaction();
        }
        EXPECT_EQ(Sql(project.workingCachePath, "SELECT group_concat(DISTINCT asset) FROM blocks")
                      .toString(),
                  commit ? "a,b" : "a");
    }
    EXPECT_EQ(AssetBytes(project, "a", "observations"), "old a");
    EXPECT_EQ(AssetBytes(project, "b", "observations"), "new b");
}

TEST(CacheLookup, TakesTheNewestPlaceThatHoldsTheAsset)
{
    const JqTest::TempFolder folder;
    Project project;
    AttachWorkingCache(project, folder.utf8Path("Job.vezevo"));
    const auto found = [&] { return AssetBytes(project, "a", "observations"); };
    EXPECT_EQ(ErrorOf(found), "工程内部缓存缺失，请重新导入：a");

    // The prefix is from: printf job.vezevo | sha256sum
    for (const QString place : {"Job.vezevo", "navigation/p-ffcf9e082924b877.a.jqcache",
                                "observations/p-ffcf9e082924b877.a.jqcache"}) {
        folder.write(place, "");
        WriteAsset(folder.utf8Path(place), "a", place.toUtf8());
        EXPECT_EQ(found(), place.toUtf8());
    }
    WriteAsset(project.workingCachePath, "a", "working");
    EXPECT_EQ(found(), "working");
    WriteAsset(project.independentCaches["a"] = folder.utf8Path("own"), "other", "");
    EXPECT_EQ(ErrorOf(found), "独立工作缓存身份不匹配：a");
    WriteAsset(folder.utf8Path("own"), "a", "independent");
    EXPECT_EQ(found(), "independent");

    project.independentCaches.clear();
    project.workspaceHandle.reset();
    EXPECT_TRUE(found().startsWith("observations/"));
}

TEST(Attachments, AreSharedByContentAndExportedWholeOrNotAtAll)
{
    const JqTest::TempFolder folder;
    Project project;
    AttachWorkingCache(project, folder.utf8Path("a.vezevo"));
    const QByteArray content = QByteArray(1 << 20, 'a') + QByteArray(3 << 19, 'b');
    const auto import = [&](const QString& name, const QByteArray& bytes) {
        return ImportProjectAttachment(project, folder.write(name, bytes).toStdString());
    };
    const std::string asset = import("a.atx", content);
    EXPECT_EQ(import("b.atx", content), asset);
    EXPECT_EQ(import("a.atx", "changed since"), asset);
    EXPECT_EQ(project.cachedFiles.size(), 2u);
    EXPECT_EQ(
        Sql(project.workingCachePath, "SELECT group_concat(length(data)) FROM blocks").toString(),
        "1048576,1048576,524288");
    ExportProjectAttachment(project, asset, folder.utf8Path("out"));
    EXPECT_TRUE(folder.read("out") == content);

    const std::string empty = import("empty.sp3", "");
    EXPECT_EQ(empty, "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    ExportProjectAttachment(project, empty, folder.utf8Path("out"));
    Sql(project.workingCachePath, "UPDATE blocks SET data=x'00' WHERE sequence=2");
    EXPECT_EQ(ErrorOf([&] { ExportProjectAttachment(project, asset, folder.utf8Path("out")); }),
              "工程内部数据块校验失败");
    EXPECT_EQ(folder.read("out").size(), 0);
}
