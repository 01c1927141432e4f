#include "DialogDriver.h"
#include "app/Processes.h"
#include "update/LoopbackServer.h"

#include <QElapsedTimer>
#include <QThread>
#include <gmock/gmock.h>

#include <csignal>
#include <random>

using namespace JqTest;
using testing::HasSubstr;

namespace {

constexpr std::chrono::minutes Patience(2);

QByteArray Script(const QByteArray& commands)
{
    return "#!/bin/sh\n" + commands + '\n';
}

QString LibraryName(int number)
{
    return QString("Jq/lib/%1.so").arg(number, 3, 10, QChar('0'));
}

/// An installed suite with the real updater, and a newer release that replaces the updater too.
class UpdatePrograms : public testing::Test {
protected:
    static constexpr int LibraryCount = 60;

    UpdatePrograms()
    {
        const QByteArray updater = ReadBytes(ProgramPath("Updater/Vantrel.exe"));
        before.files = {{"Updater/Vantrel.exe", updater},
                        {"Updater/trusted-signer.sha256", signer.pin()},
                        {"Jq/Jq.exe", Script("echo old > \"$TRACE\"")},
                        {"Jq/retired.so", "retired"}};
        after.files = before.files;
        after.files.remove("Jq/retired.so");
        after.files["Updater/Vantrel.exe"] += "newer";
        after.files["Jq/Jq.exe"] = Script("echo $$ > \"$TRACE\"; exec sleep 600");
        after.files["Jq/plugins/added.so"] = "added";
        for (int i = 0; i < LibraryCount; ++i) {
            before.files[LibraryName(i)] = "old " + QByteArray::number(i);
            after.files[LibraryName(i)] = "new " + QByteArray::number(i);
        }
        after.fileBaseUrl = server.url("files/");
        reinstall();
    }

    void reinstall()
    {
        QDir(folder.path()).removeRecursively();
        WriteTree(root, before.installed());
        folder.write("boxes", "");
    }

    void stage(const FileTree& release)
    {
        WriteTree(staging, release);
        WriteBytes(staging + "/pending.json", PendingRecord(root, staging));
    }

    std::unique_ptr<QProcess> start(const QString& program, const QStringList& arguments)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("XDG_DATA_HOME", folder.path("data"));
        environment.insert("TRACE", folder.path("trace"));
        environment.insert("QT_PLUGIN_PATH", ProgramPath("../tests/plugins"));
        environment.insert("QT_QPA_GENERIC_PLUGINS", "operator");
        environment.insert("JQ_OPERATOR_LOG", folder.path("boxes"));
        if (arguments.contains(server.url("manifest.json")))
            environment.insert("JQ_OPERATOR_TRUSTS", signer.certificatePath());
        auto process = std::make_unique<QProcess>();
        process->setProcessEnvironment(environment);
        process->setStandardOutputFile(QProcess::nullDevice());
        process->setStandardErrorFile(QProcess::nullDevice());
        process->start(program, arguments);
        EXPECT_TRUE(process->waitForStarted());
        return process;
    }

    std::unique_ptr<QProcess> startRunner()
    {
        return start(ProgramPath("Updater/Vantrel.exe"), {"--apply", staging + "/pending.json"});
    }

    static int exitCodeOf(const std::unique_ptr<QProcess>& process)
    {
        EXPECT_TRUE(waitUntil([&] { return process->state() == QProcess::NotRunning; }, Patience));
        return process->exitStatus() == QProcess::NormalExit ? process->exitCode() : -1;
    }

    int check(const QStringList& arguments)
    {
        return exitCodeOf(start(root + "/Updater/Vantrel.exe", arguments));
    }

    bool shows(const QByteArray& text)
    {
        return waitUntil([&] { return folder.read("boxes").contains(text); }, Patience);
    }

    TempFolder folder;
    const QString root = folder.path("测绘 suite");
    const QString staging = folder.path("data/Jq/Vantrel/updates/2099.1.1.1");
    SampleSigner signer;
    LoopbackServer server{&signer};
    SampleRelease before{"2098.1.1.1"};
    SampleRelease after{"2099.1.1.1"};
};

TEST_F(UpdatePrograms, SignedReleaseGoesFromTheServerToARunningProgram)
{
    server.files = after.published(signer);
    const QStringList arguments{"--manifest-url", server.url("manifest.json"), "--launch",
                                "Jq/Jq.exe"};
    ASSERT_EQ(check(arguments), 0);
    ASSERT_TRUE(shows("升级已完成。")) << folder.read("boxes").toStdString();

    ASSERT_TRUE(waitUntil([&] { return QFileInfo(folder.path("trace")).size() > 0; }));
    const int program = folder.read("trace").trimmed().toInt();
    ASSERT_FALSE(JqShared::WaitForProcessExit(program, 0));
    kill(program, SIGKILL);
    EXPECT_TRUE(ReadTree(root) == after.installed());
    EXPECT_FALSE(QFile::exists(staging));

    EXPECT_EQ(check(arguments), 0);
    EXPECT_THAT(folder.read("boxes").toStdString(), HasSubstr("当前已是最新版本：2099.1.1.1"));
}

TEST_F(UpdatePrograms, NewProgramThatEndsAtOnceIsRolledBack)
{
    LoopbackServer plain;
    after.files["Jq/Jq.exe"] = Script("exit 1");
    after.fileBaseUrl = plain.url("files/");
    plain.files = after.published(signer);
    plain.files.remove("manifest.p7s");

    ASSERT_EQ(check({"--allow-unsigned", "--manifest-url", plain.url("manifest.json"), "--launch",
                     "Jq/Jq.exe"}),
              0);
    ASSERT_TRUE(shows("新版程序启动失败，已自动恢复到升级前版本。"));
    EXPECT_TRUE(ReadTree(root) == before.installed());
    EXPECT_TRUE(waitUntil([&] { return QFileInfo(folder.path("trace")).size() > 0; }));
    EXPECT_EQ(folder.read("trace"), "old\n");
}

TEST_F(UpdatePrograms, KilledAtFiftyRandomMomentsTheSuiteEndsWhollyOldOrNew)
{
    const FileTree release = after.published(signer);
    const auto spinUntil = [](const std::function<bool()>& happened) {
        for (const QDeadlineTimer deadline(Patience); !happened() && !deadline.hasExpired();) {
        }
    };
    const auto hasBegun = [&] { return QFile::exists(root + "/.jq-update-backup"); };
    stage(release);
    auto runner = startRunner();
    spinUntil(hasBegun);
    QElapsedTimer clock;
    clock.start();
    ASSERT_EQ(exitCodeOf(runner), 0);
    const auto installMicroseconds = static_cast<unsigned long>(clock.nsecsElapsed() / 1000);

    std::mt19937 random(1);
    int resumed = 0;
    int mixed = 0;
    for (int round = 0; round < 50; ++round) {
        SCOPED_TRACE(testing::Message() << "round " << round);
        reinstall();
        stage(release);
        runner = startRunner();
        spinUntil(hasBegun);
        // The renames take too little of the time to be hit by the clock: aim half the kills there.
        if (round % 2 == 0) {
            QThread::usleep(random() % installMicroseconds);
        } else {
            const QString library = root + '/' + LibraryName(random() % LibraryCount);
            spinUntil([&] { return ReadBytes(library).startsWith("new"); });
        }
        runner->kill();
        runner->waitForFinished();
        const FileTree cutOff = ReadTree(root);
        mixed += cutOff[LibraryName(0)].startsWith("new") && cutOff != after.installed();

        folder.write("boxes", "");
        const int code = check({"--silent", "--startup-check", "--manifest-url", "refused:"});
        if (code == 0) {
            ++resumed;
            ASSERT_TRUE(shows("升级已完成。")) << folder.read("boxes").toStdString();
        }
        const FileTree tree = ReadTree(root);
        ASSERT_TRUE(tree == after.installed() || (code == 2 && tree == before.installed()));
    }
    std::cout << resumed << " installs were resumed, " << mixed << " from a mixed tree\n";
    EXPECT_GT(resumed, 0);
}

TEST_F(UpdatePrograms, TwoRunnersAtOnceInstallOnce)
{
    stage(after.published(signer));
    const auto first = startRunner();
    const auto second = startRunner();

    // The loser meets the lock, or comes so late that its record or manifest is gone.
    EXPECT_THAT((std::vector{exitCodeOf(first), exitCodeOf(second)}),
                testing::UnorderedElementsAre(0, testing::AnyOf(0, 20, 22, 23)));
    EXPECT_TRUE(ReadTree(root) == after.installed());
    const QDir backups(root + "/.jq-update-backup");
    const QStringList installs = backups.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    ASSERT_EQ(installs.size(), 1);
    EXPECT_EQ(ReadBytes(backups.filePath(installs[0] + '/' + LibraryName(7))), "old 7");
}

TEST(LauncherMenu, OpensOnce)
{
    const TempFolder cache;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("XDG_CACHE_HOME", cache.path());
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    QProcess first, second;
    for (QProcess* launcher : {&first, &second}) {
        launcher->setProcessEnvironment(environment);
        launcher->start(ProgramPath("Tobrisk.exe"), QStringList());
        EXPECT_TRUE(waitUntil([&] { return QFile::exists(cache.path("RoVuziz.Launcher.lock")); },
                              Patience));
    }
    EXPECT_TRUE(waitUntil([&] { return second.state() == QProcess::NotRunning; }, Patience));
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_EQ(first.state(), QProcess::Running);
    first.kill();
    first.waitForFinished();
}

int RunWithoutDisplay(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start("env", QStringList{"-u", "DISPLAY", "-u", "WAYLAND_DISPLAY", "-u",
                                     "QT_QPA_PLATFORM", program} +
                             arguments);
    process.waitForFinished(-1);
    return process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
}

TEST(WithoutDisplay, BothSelfTestsPass)
{
    EXPECT_EQ(
        RunWithoutDisplay(ProgramPath("Updater/Vantrel.exe"), {"--apply", "x", "--self-test"}), 0);
    EXPECT_EQ(RunWithoutDisplay(ProgramPath("Tobrisk.exe"), {"--self-test"}), 0);
}

TEST(WithoutDisplay, LauncherStartsProgramsInTheirFolders)
{
    const TempFolder suite;
    WriteTree(suite.path(), {{"Tobrisk.exe", ReadBytes(ProgramPath("Tobrisk.exe"))},
                             {"DeVoz/Terrolan.exe", Script("echo started >> trace")}});
    const QString launcher = suite.path("Tobrisk.exe");

    EXPECT_EQ(RunWithoutDisplay(launcher, {"--launch", "Terrolan"}), 0);
    EXPECT_EQ(RunWithoutDisplay(launcher, {"--launch", "Pelorin"}), 2);
    EXPECT_EQ(RunWithoutDisplay(launcher, {"--launch-last"}), 0);
    EXPECT_EQ(RunWithoutDisplay(launcher, {}), 6);
    EXPECT_TRUE(waitUntil([&] { return QFileInfo(suite.path("DeVoz/trace")).size() == 16; }));
}

} // namespace
