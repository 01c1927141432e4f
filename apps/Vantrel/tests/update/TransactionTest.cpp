#include "UpdaterTestKit.h"
#include "update/UpdateTransaction.h"

using namespace JqTest;
using testing::ElementsAre;

namespace Vantrel {
namespace {

UpdateFile Entry(const QString& edition, const QString& path, const QByteArray& content,
                 bool isMutable = false)
{
    return {edition, path, content.size(), Sha256Hex(content), isMutable};
}

QStringList KeysOf(const QList<UpdateFile>& files)
{
    QStringList keys;
    for (const UpdateFile& file : files)
        keys << file.key();
    return keys;
}

TEST(UpdatePlan, LeavesAloneWhatUsersOwn)
{
    const TempFolder root;
    WriteTree(root.path(), {{"Jq/same", "same"},
                            {"Jq/changed", "old"},
                            {"Jq/user.ini", "mine"},
                            {"Jq/dropped", "shipped"},
                            {"Jq/dropped.ini", "shipped"},
                            {"Jq/patched", "mine"}});
    const UpdateManifest release{
        .files = {Entry("Jq", "same", "same"), Entry("Jq", "changed", "new"),
                  Entry("Suite", "twin", "new"), Entry("Jq", "user.ini", "default", true),
                  Entry("Jq", "fresh.ini", "default", true), Entry("DeVoz", "absent", "edition")}};
    const UpdateManifest installed{.files = {Entry("Jq", "dropped", "shipped"),
                                             Entry("Jq", "dropped.ini", "shipped", true),
                                             Entry("Jq", "patched", "shipped")}};

    const UpdatePlan plan = PlanUpdate(root.path(), release, installed);
    EXPECT_THAT(KeysOf(plan.changedFiles), ElementsAre("Jq/changed", "Suite/twin", "Jq/fresh.ini"));
    EXPECT_THAT(KeysOf(plan.retiredFiles), ElementsAre("Jq/dropped"));
    EXPECT_THAT(plan.editions, ElementsAre("Jq", "Suite"));
    EXPECT_EQ(plan.downloadBytes, 10);
}

TEST(UpdatePlan, KnowsAFileUnderAnotherKey)
{
    const TempFolder root;
    WriteTree(root.path(), {{"Jq/x.so", "x"}, {"Jq/Y.so", "y"}});
    const UpdateManifest installed{
        .files = {Entry("Suite", "Jq/x.so", "x"), Entry("Jq", "Y.so", "y")}};
    const UpdateManifest release{.files = {Entry("Jq", "x.so", "x"), Entry("Jq", "y.so", "y")}};
    EXPECT_TRUE(PlanUpdate(root.path(), release, installed).retiredFiles.isEmpty());
}

TEST(UpdatePlan, RefusesContradictions)
{
    const TempFolder root;
    root.write("Jq/x", "");
    const UpdateFile first = Entry("Jq", "a", "a");
    const std::pair<UpdateFile, QString> cases[] = {
        {Entry("Suite", "Jq/A", "b"), "更新清单包含重复文件：Suite/Jq/A"},
        {Entry("Jq", "../b", "b"), "更新目标路径不安全：Jq/../b"},
        {{"Jq", "b", 2, first.sha256}, "相同哈希对应的文件大小不一致：" + first.sha256},
    };
    for (const auto& c : cases)
        EXPECT_EQ(FailureOf([&] {
                      PlanUpdate(root.path(), {.files = {first, c.first}}, {});
                  }),
                  c.second.toStdString());
}

class Transaction : public testing::Test {
protected:
    Transaction()
    {
        for (const QByteArray& content : after.files)
            WriteBytes(StagedFilePath(staging, Sha256Hex(content)), content);
        reinstall();
        plan = PlanUpdate(root, ParseUpdateManifest(after.manifest()),
                          ParseUpdateManifest(before.manifest()));
    }

    void reinstall()
    {
        QDir(root).removeRecursively();
        WriteTree(root, before.installed());
    }

    QString install(const KeepAlive& keepAlive = DoNothing)
    {
        return InstallUpdateTransaction(root, staging, plan, after.manifest(), {}, keepAlive);
    }

    void undoUnfinished()
    {
        if (const auto journal = FindUnfinishedJournal(root))
            RollbackUpdateTransaction(journal->backupFolder);
        EXPECT_FALSE(FindUnfinishedJournal(root));
    }

    void expectUndoneFailure(const QString& message, const KeepAlive& keepAlive = DoNothing)
    {
        EXPECT_EQ(FailureOf([&] { install(keepAlive); }),
                  (message + "\n本次已修改文件已经恢复。").toStdString());
        EXPECT_FALSE(FindUnfinishedJournal(root));
    }

    bool isSwapping() const { return ReadBytes(root + "/Jq/Jq.exe") == "new hub"; }

    TempFolder folder;
    const QString root = folder.path("suite");
    const QString staging = folder.path("staging");
    const SampleRelease before{"1.0.0.0",
                               {{"Jq/Jq.exe", "old hub"},
                                {"Jq/large.so", "small"},
                                {"Jq/retired.so", "retired"},
                                {"Updater/Vantrel.exe", "old updater"},
                                {"zero.txt", "old"}}};
    const SampleRelease after{"2.0.0.0",
                              {{"Jq/Jq.exe", "new hub"},
                               {"Jq/large.so", QByteArray(300'000, 'x')},
                               {"Jq/system/default.T47", "default"},
                               {"Jq/tools/Added.exe", "added"},
                               {"Updater/Vantrel.exe", "new updater"},
                               {"zero.txt", ""}}};
    UpdatePlan plan;
};

TEST_F(Transaction, InstallsRunnableProgramsAndRollsBack)
{
    const QString backup = install();
    EXPECT_TRUE(ReadTree(root) == after.installed());
    EXPECT_TRUE(QFileInfo(root + "/Jq/Jq.exe").isExecutable());
    EXPECT_TRUE(QFileInfo(root + "/Jq/tools/Added.exe").isExecutable());
    EXPECT_FALSE(QFileInfo(root + "/Jq/large.so").isExecutable());

    RollbackUpdateTransaction(backup);
    EXPECT_TRUE(ReadTree(root) == before.installed());
    EXPECT_TRUE(QFile::exists(JournalPath(backup)));
    EXPECT_FALSE(FindUnfinishedJournal(root));
}

TEST_F(Transaction, InstallCutOffAtAnyStepIsUndone)
{
    int mixedTrees = 0;
    for (int step = 0;; ++step) {
        reinstall();
        int left = step;
        if (!CutOff([&](const KeepAlive& tick) { install(tick); }, [&] { return left-- == 0; }))
            break;
        const FileTree tree = ReadTree(root);
        mixedTrees += isSwapping() && tree != after.installed();
        if (tree["Updater/Vantrel.exe"] != "old updater") {
            EXPECT_EQ(tree["Updater/Vantrel.exe"], "new updater");
            EXPECT_TRUE(tree["zero.txt"].isEmpty() && !tree.contains("Jq/retired.so"))
                << "the updater comes last";
        }
        undoUnfinished();
        ASSERT_TRUE(ReadTree(root) == before.installed()) << "step " << step;
    }
    EXPECT_GE(mixedTrees, 7);
}

TEST_F(Transaction, RollbackCutOffAtAnyStepIsFinished)
{
    for (int step = 0;; ++step) {
        reinstall();
        const QString backup = install();
        int left = step;
        const bool wasCut =
            CutOff([&](const KeepAlive& tick) { RollbackUpdateTransaction(backup, tick); },
                   [&] { return left-- == 0; });
        undoUnfinished();
        ASSERT_TRUE(ReadTree(root) == before.installed()) << "step " << step;
        if (!wasCut)
            break;
    }
}

TEST_F(Transaction, SettingsWrittenAfterAKillSurviveTheUndo)
{
    ASSERT_TRUE(
        CutOff([&](const KeepAlive& tick) { install(tick); }, [&] { return isSwapping(); }));
    WriteBytes(root + "/Jq/system/default.T47", "the user's parameters");
    undoUnfinished();
    EXPECT_EQ(ReadBytes(root + "/Jq/system/default.T47"), "the user's parameters");
}

TEST_F(Transaction, FullDiskLeavesTheOldTree)
{
    {
        const FullDisk disk(100'000);
        expectUndoneFailure("无法准备新版文件：" + root + "/Jq/large.so");
    }
    EXPECT_TRUE(ReadTree(root) == before.installed());

    // Full only when all files are in place and the journal is to say so.
    std::optional<FullDisk> disk;
    const std::string failure = FailureOf([&] {
        install([&] {
            if (!disk && isSwapping())
                disk.emplace(0);
        });
    });
    disk.reset();
    EXPECT_THAT(failure, testing::EndsWith("transaction.json\n本次已修改文件已经恢复。"));
    EXPECT_TRUE(ReadTree(root) == before.installed());
    EXPECT_FALSE(FindUnfinishedJournal(root));
}

TEST_F(Transaction, StagedFileChangedAfterItsCheckIsNotSwappedIn)
{
    expectUndoneFailure("无法准备新版文件：" + root + "/Jq/tools/Added.exe", [&] {
        if (QFile::exists(root + "/.jq-update-backup"))
            WriteBytes(StagedFilePath(staging, Sha256Hex("added")), "other");
    });
    EXPECT_TRUE(ReadTree(root) == before.installed());
}

TEST_F(Transaction, FailedSwapPutsEarlierFilesBack)
{
    expectUndoneFailure("无法换入新版文件：" + root + "/zero.txt", [&] {
        if (isSwapping())
            QFile::remove(root + "/zero.txt.jqupdate-new");
    });
    EXPECT_TRUE(ReadTree(root) == before.installed());
}

TEST_F(Transaction, UnusableJournalChangesNothing)
{
    const QString backup = install();
    const QByteArray journal = ReadBytes(JournalPath(backup));
    const std::pair<QByteArray, std::string> cases[] = {
        {journal.left(50), "回滚记录已损坏"},
        {"{}", "回滚记录缺少安装目录"},
        {QByteArray(journal).replace("zero.txt", "../outside"), "回滚记录包含不安全路径"},
    };
    for (const auto& [bytes, failure] : cases) {
        WriteBytes(JournalPath(backup), bytes);
        EXPECT_EQ(FailureOf([&] { RollbackUpdateTransaction(backup); }), failure);
        EXPECT_TRUE(ReadTree(root) == after.installed());
    }
}

} // namespace
} // namespace Vantrel
