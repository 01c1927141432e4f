#include "DialogDriver.h"
#include "UpdaterTestKit.h"
#include "app/ProgramFolders.h"
#include "update/ApplyMode.h"
#include "update/CheckMode.h"
#include "update/InstallLock.h"
#include "update/LoopbackServer.h"
#include "update/UpdateTransaction.h"
#include "update/UpdaterSettings.h"

#include <QLockFile>
#include <QProgressDialog>
#include <QPushButton>
#include <QStandardPaths>
#include <QTest>

using namespace JqTest;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace Vantrel {
namespace {

/// An installed suite whose updater only writes down how it was started, and a newer release.
class Modes : public testing::Test {
protected:
    Modes()
    {
        QDir(AppLocalDataFolder()).removeRecursively();
        before.files = {{"Jq/Jq.exe", "old"},
                        {"Updater/Vantrel.exe",
                         "#!/bin/sh\necho \"$@\" > " + folder.path("runner").toUtf8() + '\n'},
                        {"Updater/trusted-signer.sha256", signer.pin()}};
        after.files = before.files;
        after.files["Jq/Jq.exe"] = "new";
        after.files["Jq/system/default.T47"] = "default";
        after.fileBaseUrl = server.url("files/");
        WriteTree(root, before.installed());
        server.files = after.published(signer);
        stage(server.files);
        JqShared::SetProgramDirectory(root + "/Updater");
        auto trusting = QSslConfiguration::defaultConfiguration();
        trusting.addCaCertificates(signer.certificatePath());
        QSslConfiguration::setDefaultConfiguration(trusting);
    }

    ~Modes() override { JqShared::SetProgramDirectory({}); }

    void stage(const FileTree& release, const QJsonObject& recordChanges = {})
    {
        QDir(staging).removeRecursively();
        WriteTree(staging, release);
        WriteBytes(pending, PendingRecord(root, staging, recordChanges));
    }

    int check(const QStringList& arguments = {})
    {
        ui.boxes.clear();
        return RunUpdateCheck(arguments + QStringList{"--manifest-url", manifestUrl}, ui);
    }

    int apply(ApplyOptions options = {})
    {
        ui.boxes.clear();
        options.pendingPath = pending;
        return ApplyPendingUpdate(options, ui);
    }

    FileTree publishedWith(const QString& name, const QByteArray& content) const
    {
        FileTree release = after.published(signer);
        release[name] = content;
        return release;
    }

    FileTree signedAfterReplacing(const QByteArray& text, const QByteArray& by) const
    {
        const QByteArray manifest = after.manifest().replace(text, by);
        FileTree release = publishedWith("manifest.json", manifest);
        release["manifest.p7s"] = signer.sign(manifest);
        return release;
    }

    /// Leaves the tree half old and half new.
    void killAnInstall(const QString& previousVersion)
    {
        const auto plan = PlanUpdate(root, ParseUpdateManifest(after.manifest()), {});
        const ResumeInfo resume{pending, previousVersion};
        ASSERT_TRUE(CutOff(
            [&](const KeepAlive& tick) {
                InstallUpdateTransaction(root, staging, plan, after.manifest(), resume, tick);
            },
            [&] { return ReadBytes(root + "/Jq/Jq.exe") == "new"; }));
    }

    std::string runnerArguments()
    {
        EXPECT_TRUE(waitUntil([&] { return QFileInfo(folder.path("runner")).size() > 0; }));
        return folder.read("runner").toStdString();
    }

    TempFolder folder;
    const QString root = folder.path("suite");
    const QString staging = UpdatesFolder() + "/2099.1.1.1";
    const QString pending = staging + "/pending.json";
    SampleSigner signer;
    LoopbackServer server{&signer};
    const QString manifestUrl = server.url("manifest.json");
    SampleRelease before{"2098.1.1.1"};
    SampleRelease after{"2099.1.1.1"};
    RecordingUi ui;
};

TEST_F(Modes, BothModesRefuseBadReleasesAndLeaveTheTreeUntouched)
{
    const struct {
        FileTree release;
        int checkCode, applyCode;
        std::string message;
        std::string applyMessage = message;
    } cases[] = {
        {publishedWith("manifest.json", after.manifest() + ' '), 4, 24, "更新清单签名无效"},
        {publishedWith("manifest.p7s", SampleSigner().sign(after.manifest())), 4, 24,
         "更新清单签名证书与安装包固定证书不一致"},
        {publishedWith("files/" + Sha256Hex("new") + ".bin", "bad"), 9, 28,
         "下载文件 SHA-256 校验失败：Jq/Jq.exe", "暂存文件校验失败：Jq/Jq.exe"},
        {signedAfterReplacing("2099.1.1.1", "2097.1.1.1"), 0, 26, "当前已是最新版本：2098.1.1.1"},
        {signedAfterReplacing("2099.1.1.1", "2098.1.1.1"), 0, 26, "当前已是最新版本：2098.1.1.1"},
        {signedAfterReplacing("\"Jq.exe", "\"../../Jq.exe"), 5, 24, "更新清单包含无效文件项"},
        {signedAfterReplacing("system/default.T47", "JQ.exe"), 8, 26, "更新清单包含重复文件"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.message);
        QDir(staging).removeRecursively();
        server.files = c.release;
        EXPECT_EQ(check(), c.checkCode);
        EXPECT_THAT(ui.boxes.back(), StartsWith(c.message));
        stage(c.release);
        EXPECT_EQ(apply(), c.applyCode);
        EXPECT_THAT(ui.boxes, ElementsAre(StartsWith(c.applyMessage)));
        EXPECT_TRUE(ReadTree(root) == before.installed());
        EXPECT_FALSE(QFile::exists(root + "/.jq-update-backup"));
    }
}

TEST_F(Modes, CheckRefusesUnsafeSourcesAndUnreadableInstallations)
{
    EXPECT_EQ(check({"--manifest-url", "http://127.0.0.1/manifest.json"}), 2);
    EXPECT_EQ(check({"--allow-unsigned", "--manifest-url", "https://sample.invalid/m"}), 2);
    server.oddAnswers["moved"] = [](QTcpSocket* socket) {
        socket->write(LoopbackServer::header(0, "302 Found\r\nLocation: http://127.0.0.1/m"));
    };
    EXPECT_EQ(check({"--allow-unsigned", "--manifest-url", server.url("moved")}), 3);
    EXPECT_THAT(ui.boxes, ElementsAre("下载失败：不允许重定向到 http://127.0.0.1/m"));

    WriteBytes(root + "/Updater/installed-manifest.json", "{");
    EXPECT_EQ(check(), 7);
    EXPECT_EQ(apply(), 25);
    server.files = signedAfterReplacing("https:", "http:");
    EXPECT_EQ(check(), 6);
}

TEST_F(Modes, SilentCheckOnlyAsksAndRestsForADay)
{
    EXPECT_EQ(check({"--silent", "--manifest-url", server.url("missing")}), 3);
    EXPECT_THAT(ui.boxes, IsEmpty());

    ui.accepts = false;
    EXPECT_EQ(check({"--silent"}), 0);
    EXPECT_THAT(ui.boxes,
                ElementsAre("发现新版本 2099.1.1.1。\n\n需要下载 2 个变化文件，共 10 B。\n"
                            "未受发布清单管理的配置和用户文件不会被删除。\n\n"
                            "改进了 <b>%1</b> 平差\n\n现在下载吗？"));
    EXPECT_FALSE(QFile::exists(AppLocalDataFolder() + "/runners"));

    EXPECT_EQ(check({"--silent"}), 0);
    EXPECT_THAT(ui.boxes, IsEmpty());
    EXPECT_EQ(check({"--silent", "--startup-check"}), 0);
    EXPECT_EQ(ui.boxes.size(), 1);
}

TEST_F(Modes, NeitherModeActsWhileARunnerHoldsTheRoot)
{
    const InstallLock runner(root);
    EXPECT_EQ(check(), 0);
    EXPECT_THAT(ui.boxes, ElementsAre("升级程序正在安装更新，或在等待相关软件关闭。"));
    EXPECT_EQ(check({"--silent"}), 0);
    EXPECT_THAT(ui.boxes, IsEmpty());
    EXPECT_THAT(server.requests, IsEmpty());
    EXPECT_EQ(apply(), 0);
    EXPECT_THAT(ui.boxes, IsEmpty());
    EXPECT_TRUE(ReadTree(root) == before.installed());
}

TEST_F(Modes, AManualCheckSaysWhyItCantBegin)
{
    QLockFile other(AppLocalDataFolder() + "/update-check.lock");
    ASSERT_TRUE(other.lock());
    EXPECT_EQ(check(), 0);
    EXPECT_THAT(ui.boxes, ElementsAre(StartsWith("另一个更新检查正在进行")));
    other.unlock();

    QDir(AppLocalDataFolder()).removeRecursively();
    const QString data = AppLocalDataFolder();
    QDir(data).removeRecursively();
    WriteBytes(data, "in the way");
    EXPECT_EQ(check(), 12);
    EXPECT_THAT(ui.boxes, ElementsAre(StartsWith("磁盘已满或没有写入权限，无法检查更新")));
    QFile::remove(data);

    EXPECT_EQ(check({"--manifest-url", "https://updates.sample.invalid/m"}), 14);
    EXPECT_THAT(ui.boxes, ElementsAre("此版本没有设置更新服务器，不能联网升级。"));
}

TEST_F(Modes, OnlyAProgramThatFailsBringsTheOldReleaseBack)
{
    const std::pair<QByteArray, bool> cases[] = {{"exit 0", true}, {"kill -SEGV $$", false}};
    for (const auto& [commands, stays] : cases) {
        SCOPED_TRACE(commands.toStdString());
        after.files["Jq/Jq.exe"] = "#!/bin/sh\n" + commands + '\n';
        stage(after.published(signer), {{"launch", "Jq/Jq.exe"}});
        WriteTree(root, before.installed());
        QFile::setPermissions(root + "/Jq/Jq.exe",
                              QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        EXPECT_EQ(apply(), stays ? 0 : 29);
        EXPECT_EQ(ReadBytes(root + "/Jq/Jq.exe") == "old", !stays);
    }
}

TEST_F(Modes, AReleaseWithoutTheSignerLeavesItInPlace)
{
    after.files.remove("Updater/trusted-signer.sha256");
    stage(after.published(signer));
    EXPECT_EQ(apply(), 0);
    EXPECT_EQ(ReadTrustedSignerHash(root), signer.pin());
}

TEST_F(Modes, ApplyRefusesDamagedRecords)
{
    const QString home = QFileInfo(folder.write("home/thesis", "precious")).path();
    const QString elsewhere = folder.write("manifest.json", after.manifest());
    const std::pair<QJsonObject, int> cases[] = {
        {{{"manifestPath", ""}}, 22},        {{{"stagingRoot", home}}, 22},
        {{{"manifestPath", elsewhere}}, 22}, {{{"signaturePath", elsewhere}}, 22},
        {{{"signaturePath", ""}}, 24},       {{{"manifestPath", staging + "/none"}}, 23},
    };
    for (const auto& [changes, code] : cases) {
        stage(server.files, changes);
        EXPECT_EQ(apply(), code) << QJsonDocument(changes).toJson().toStdString();
    }
    WriteBytes(pending, "[]");
    EXPECT_EQ(apply(), 21);

    WriteTree(home, server.files);
    const QString record = folder.write("home/pending.json", PendingRecord(root, home));
    EXPECT_EQ(ApplyPendingUpdate({.pendingPath = record}, ui), 22);
    EXPECT_EQ(folder.read("home/thesis"), "precious");
    EXPECT_TRUE(ReadTree(root) == before.installed());
}

TEST_F(Modes, SignatureIsSkippedOnlyWhenRecordAndCommandLineAgree)
{
    const FileTree release = publishedWith("manifest.p7s", "");
    stage(release);
    EXPECT_EQ(apply({.allowUnsigned = true}), 24);
    stage(release, {{"allowUnsigned", true}});
    EXPECT_EQ(apply(), 24);
    EXPECT_EQ(apply({.allowUnsigned = true}), 0);
    EXPECT_TRUE(ReadTree(root) == after.installed());
}

TEST_F(Modes, ApplyWaitsForProgramsAndKeepsWhatTheyWriteMeanwhile)
{
    after.watchedProgram = "jqwaited.exe";
    stage(after.published(signer));
    // Another installation's programs are none of the updater's business.
    QFile::copy(QStandardPaths::findExecutable("sleep"), folder.path("JqWaited.exe"));
    QProcess elsewhere;
    elsewhere.start(folder.path("JqWaited.exe"), {"600"});
    ASSERT_TRUE(elsewhere.waitForStarted());
    EXPECT_THAT(RunningUpdateProcesses({after.watchedProgram}, root), IsEmpty());

    const QString program = root + "/JqWaited.exe";
    QFile::copy(QStandardPaths::findExecutable("sleep"), program);
    QProcess running;
    running.start(program, {"600"});
    ASSERT_TRUE(running.waitForStarted());
    QFile::remove(program);

    ui.onLabel = [&](const QString& label) {
        EXPECT_EQ(label, "等待以下程序正常退出：\n" + QFileInfo(program).fileName());
        ui.canceled = true;
    };
    EXPECT_EQ(apply(), 27);
    EXPECT_TRUE(ReadTree(root) == before.installed());

    ui.canceled = false;
    ui.onLabel = [&](const QString&) {
        WriteBytes(root + "/Jq/system/default.T47", "just applied");
        running.kill();
        running.waitForFinished();
    };
    EXPECT_EQ(apply(), 0);
    EXPECT_EQ(ReadBytes(root + "/Jq/Jq.exe"), "new");
    EXPECT_EQ(ReadBytes(root + "/Jq/system/default.T47"), "just applied");
}

TEST_F(Modes, ASuiteThatMovesDuringTheWaitIsNotReplacedByAnEmptyOne)
{
    ui.onLabel = [&](const QString&) { QDir().rename(root, root + " moved"); };
    EXPECT_EQ(apply(), 26);
    EXPECT_THAT(ui.boxes, ElementsAre(HasSubstr("已改名或移走，没有升级")));
    EXPECT_FALSE(QFile::exists(root));
    EXPECT_TRUE(ReadTree(root + " moved") == before.installed());
}

TEST_F(Modes, MissingProgramRollsBackButAnUnsafePathStartsNothing)
{
    stage(server.files, {{"launch", "Jq/Gone.exe"}});
    EXPECT_EQ(apply(), 29);
    EXPECT_TRUE(ReadTree(root) == before.installed());

    stage(server.files, {{"launch", "../suite/Updater/Vantrel.exe"}});
    EXPECT_EQ(apply(), 0);
    EXPECT_FALSE(QFile::exists(folder.path("runner")));
}

TEST_F(Modes, CutOffInstallIsResumedEvenByTheNewUpdater)
{
    before.version = "2020.1.1.1";
    after.version = UpdaterVersion();
    WriteTree(root, before.installed());
    stage(after.published(signer));
    killAnInstall(before.version);

    RecordCheckTime();
    EXPECT_EQ(check({"--silent"}), 0);
    EXPECT_THAT(runnerArguments(),
                StartsWith(("--apply " + pending + " --install-root " + root).toStdString()));
    EXPECT_EQ(apply({.installRoot = root}), 0);
    EXPECT_TRUE(ReadTree(root) == after.installed());
}

TEST_F(Modes, CutOffInstallIsOnlyUndoneWhenItsDownloadIsGone)
{
    killAnInstall(before.version);
    QDir(staging).removeRecursively();
    EXPECT_EQ(apply({.installRoot = root}), 20);
    EXPECT_THAT(ui.boxes, ElementsAre(testing::EndsWith("软件已恢复到升级前版本。")));
    EXPECT_TRUE(ReadTree(root) == before.installed());
    EXPECT_FALSE(FindUnfinishedJournal(root));
}

TEST(UpdaterUi, ProgressStaysOnScreenUntilItsWorkStops)
{
    const auto dialog = [] {
        return qobject_cast<QProgressDialog*>(QApplication::activeModalWidget());
    };
    auto progress = UpdaterUi().showProgress("下载", "取消");
    dialog()->findChild<QPushButton*>()->click();
    progress->setPermille(1000);
    EXPECT_TRUE(progress->wasCanceled());
    EXPECT_TRUE(dialog());

    progress = UpdaterUi().showProgress("安装", {});
    dialog()->close();
    QTest::keyClick(dialog(), Qt::Key_Escape);
    EXPECT_FALSE(progress->wasCanceled());
    EXPECT_TRUE(dialog());
}

} // namespace
} // namespace Vantrel
