#include "TestFiles.h"
#include "app/LastDirectory.h"
#include "app/Log.h"
#include "app/Processes.h"
#include "app/ProgramFolders.h"
#include "app/SystemResources.h"
#include "app/UpdaterStart.h"

#include <QCoreApplication>
#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <QTimer>
#include <gmock/gmock.h>

#include <thread>

using namespace JqShared;

namespace {

/// The test plays a program in the folder "Jq" of an installed tree.
class Installed : public testing::Test {
protected:
    Installed()
    {
        QDir().mkpath(root.path("Jq"));
        SetProgramDirectory(root.path("Jq"));
    }
    ~Installed() override
    {
        SetProgramDirectory({});
        Log::Initialize({});
        QDir::setCurrent(workingDirectory);
    }

    void writeProgram(const QString& name, const QByteArray& script) const
    {
        QFile::setPermissions(root.write(name, "#!/bin/sh\n" + script),
                              QFile::ReadOwner | QFile::ExeOwner);
    }

    const JqTest::TempFolder root;
    const QString workingDirectory = QDir::currentPath();
};

} // namespace

TEST_F(Installed, FindsTheSuiteRoot)
{
    const JqTest::TempFolder source;
    for (const char* name : {"samples/a", "apps/a", "libs/deep/a"})
        source.write(name, "");
    QDir::setCurrent("/");
    EXPECT_EQ(FindSuiteRootDirectory(), "/");
    const QString sample = root.write("samples/a", "");
    EXPECT_EQ(SuiteRootFilePath("samples/a"), sample);
    QDir::setCurrent(source.path("libs/deep"));
    EXPECT_EQ(SuiteRootFilePath("samples/a"), source.path("samples/a"));
}

TEST_F(Installed, RemembersFoldersWhileTheyExist)
{
    EXPECT_EQ(LastDirectoryFilePath("A/Key", "/data/out.csv"), "/data/out.csv");

    RememberLastDirectory(root.write("外业, 1/NOSUFFIX", ""), "A/Key");
    RememberLastDirectory(" ", "A/Key");
    EXPECT_TRUE(QFile::exists(root.path("Jq/system/LastDirectory.ini")));
    EXPECT_EQ(LastDirectoryFilePath("A/Key", "/data/out.csv"), root.path("外业, 1/out.csv"));
    EXPECT_EQ(LastDirectoryFilePath("A/Key", "/tmp"), root.path("外业, 1"));

    QDir(root.path("外业, 1")).removeRecursively();
    EXPECT_EQ(LastDirectory("A/Key", "/data/out.csv"), "/data");
}

TEST_F(Installed, AChooserWithoutAFolderOfItsOwnBeginsWhereTheLastOneEnded)
{
    const QString used = QFileInfo(root.write("外业/a.csv", "")).path();
    RememberLastDirectory(used + "/a.csv", "One/Tool");
    SetProgramDirectory(root.path("DeVoz")); // another program, with settings of its own
    EXPECT_EQ(LastDirectory("Other/Tool"), used);
    EXPECT_EQ(LastDirectoryFilePath("Other/Tool", "out.csv"), used + "/out.csv");
    EXPECT_EQ(LastDirectory("Other/Tool", SystemDirectoryPath() + "/default.T47"), used);

    SetJobDirectory(root.path("Jq"));
    EXPECT_EQ(LastDirectory("Other/Tool", "out.csv"), root.path("Jq"));
    SetJobDirectory({});
    QDir(used).removeRecursively();
    EXPECT_FALSE(LastDirectory("Other/Tool").startsWith(root.path()));
}

TEST_F(Installed, RemembersPathsThatNeedNotExist)
{
    EXPECT_EQ(LastFilePath("File"), "");
    RememberLastFilePath("/a/../b.tif;/c.tif", "File");
    EXPECT_EQ(LastFilePath("File", "/other"), "/b.tif;/c.tif");
}

TEST_F(Installed, TheLogIsCutToWholeLinesBeyondOneMebibyte)
{
    const QByteArray line = QByteArray(1023, 'x') + '\n';
    Log::Initialize(root.write("app.log", line.repeated(1024)));
    EXPECT_GT(root.read("app.log").size(), 1024 * 1024);
    Log::WriteLog(" 最后\n");
    const QByteArray log = root.read("app.log");
    EXPECT_NEAR(log.size(), 512 * 1024, 1100);
    EXPECT_TRUE(log.startsWith(line));
    EXPECT_TRUE(log.endsWith("] 最后\n"));
}

TEST_F(Installed, ThreadsLogWholeLines)
{
    Log::Initialize(root.path("Jq/system/app.log"));
    const auto write = [] {
        for (int i = 0; i < 10; ++i)
            Log::WriteLog("line");
    };
    {
        const std::jthread first(write), second(write);
    }
    EXPECT_THAT(
        root.read("Jq/system/app.log").toStdString(),
        testing::MatchesRegex("\\[[0-9 :-]{19}] 日志系统初始化\n(\\[[0-9 :-]{19}] line\n){20}"));
}

TEST_F(Installed, TheUpdaterRunsInItsFolderAndKnowsTheCaller)
{
    EXPECT_FALSE(StartUpdaterDetached(false));
    writeProgram("Updater/Vantrel.exe", "echo \"$@\" > arguments");

    QEventLoop loop;
    QTimer::singleShot(30000, &loop, [&] { loop.exit(1); });
    ASSERT_TRUE(StartUpdater(
        {.silent = true, .startupCheck = true, .owner = &loop, .finished = [&] { loop.quit(); }}));
    ASSERT_EQ(loop.exec(), 0);
    EXPECT_EQ(root.read("Updater/arguments"),
              "--silent --startup-check --launch Jq/JqShared.app\n");
    EXPECT_EQ(BuildUpdaterArguments(false, false, "DeVoz\\Terrolan.exe"),
              (QStringList{"--launch", "DeVoz/Terrolan.exe"}));
}

TEST_F(Installed, StartsSiblings)
{
    const auto missing = StartSiblingProgram("../DeVoz/Drusket.exe");
    EXPECT_EQ(missing.outcome, SiblingStart::Missing);
    EXPECT_EQ(missing.path, root.path("DeVoz/Drusket.exe"));
    root.write("Jq/NoRights.exe", "");
    EXPECT_EQ(StartSiblingProgram("NoRights.exe").outcome, SiblingStart::Failed);

    writeProgram("DeVoz/Drusket.exe", "echo \"$1\" > started");
    qint64 processId = 0;
    ASSERT_TRUE(StartDetached(missing.path, {"a b;$c"}, {}, &processId));
    ASSERT_TRUE(WaitForProcessExit(processId, 30000));
    EXPECT_EQ(root.read("DeVoz/started"), "a b;$c\n");
}

TEST_F(Installed, TellsAProgramThatIsClosedFromOneThatFails)
{
    const std::pair<const char*, ProgramTrial> cases[] = {{"exit 0", ProgramTrial::Closed},
                                                          {"exit 3", ProgramTrial::Failed},
                                                          {"kill -SEGV $$", ProgramTrial::Failed}};
    for (const auto& [commands, outcome] : cases) {
        writeProgram("Jq/Tried.exe", commands);
        EXPECT_EQ(TryProgram(root.path("Jq/Tried.exe"), 30000), outcome) << commands;
    }
    EXPECT_EQ(TryProgram(root.path("Jq/Gone.exe"), 30000), ProgramTrial::Failed);
    writeProgram("Jq/Tried.exe", "echo $$ > started; exec sleep 600");
    EXPECT_EQ(TryProgram(root.path("Jq/Tried.exe"), 1000), ProgramTrial::Running);
    kill(root.read("Jq/started").toInt(), SIGKILL);
}

TEST_F(Installed, SeesAProgramUntilItEnds)
{
    const QString name = "LongerThanFifteenBytes.exe";
    ASSERT_TRUE(QFile::copy("/bin/cat", root.path(name)));
    QProcess process;
    process.start(root.path(name), {});
    ASSERT_TRUE(process.waitForStarted());
    QFile::remove(root.path(name)); // as an update does
    EXPECT_EQ(RunningProgramsBelow(root.path()), QStringList{root.path(name)});
    EXPECT_EQ(RunningProgramsBelow(root.path("DeVoz")), QStringList());
    EXPECT_FALSE(WaitForProcessExit(process.processId(), 30));

    process.kill();
    EXPECT_TRUE(WaitForProcessExit(process.processId(), 30000));
    EXPECT_EQ(RunningProgramsBelow(root.path()), QStringList());
    process.waitForFinished();
}

TEST_F(Installed, MeasuresMemoryAndTheVolumeOfAFutureFile)
{
    const auto snapshot = QuerySystemResourceSnapshot(root.path("not/yet/there.jlas"), "");
    EXPECT_GT(snapshot.workingSetBytes, 1u << 20);
    EXPECT_GT(snapshot.availablePhysicalBytes, 0u);
    EXPECT_GE(snapshot.totalPhysicalBytes, snapshot.availablePhysicalBytes);
    EXPECT_GT(snapshot.firstPathAvailableBytes, 0u);
    EXPECT_EQ(snapshot.secondPathAvailableBytes, 0u);
}
