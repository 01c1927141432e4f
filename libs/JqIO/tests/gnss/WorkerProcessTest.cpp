#include "gnss/baselines/WorkerProcess.h"

#include "ErrorOf.h"
#include "gnss/ScriptedWorker.h"
#include "gnss/baselines/WorkerRequest.h"

#include <gmock/gmock.h>

#include <csignal>

namespace {

using namespace JqIO::Gnss;
using JqTest::ScriptedWorker;

class WorkerProcess : public testing::Test {
protected:
    WorkerProcess()
    {
        QDir().mkpath(call.folder);
        WriteRequestFile(call.folder + "/request.json", NewWorkerRequest("probe"));
    }

    void runWithProcessId(const QByteArray& commands)
    {
        worker.thenRun("echo $$ > \"$home/new\"; mv \"$home/new\" \"$home/pid\"; " + commands);
    }

    bool isUnderWay() const { return QFile::exists(worker.path("pid")); }

    bool isGone() const
    {
        return kill(JqTest::ReadBytes(worker.path("pid")).trimmed().toInt(), 0) != 0;
    }

    std::string errorOfRun()
    {
        return ErrorOf([&] { (void)RunWorker(call); });
    }

    ScriptedWorker worker;
    JqTest::TempFolder job;
    WorkerCall call{.folder = job.path("temp/一 次"), .canceledText = "已取消"};
};

TEST_F(WorkerProcess, StartsInTheProjectFolderOrElseInTheExchangeFolder)
{
    worker.thenRun("echo said; echo complained >&2");
    (void)RunWorker(call);
    EXPECT_EQ(worker.lastCall(), QStringList({call.folder, call.folder + "/request.json",
                                              call.folder + "/result.json"}));
    EXPECT_EQ(worker.lastRequest(), QJsonObject({{"protocol", 1}, {"operation", "probe"}}));

    call.projectFilePath = job.utf8Path("网.vezevo");
    call.resultName = "plot.json";
    call.outputLogName = "out.log";
    call.errorLogName = "err.log";
    (void)RunWorker(call);
    EXPECT_EQ(worker.lastCall(),
              QStringList({QDir(job.path()).absolutePath(), "temp/一 次/request.json",
                           "temp/一 次/plot.json", "--project", job.path("网.vezevo")}));
    EXPECT_EQ(job.read("temp/一 次/out.log"), "said\n");
    EXPECT_EQ(job.read("temp/一 次/err.log"), "complained\n");
}

TEST_F(WorkerProcess, SucceedsOnlyWhenExitAndResultAgree)
{
    EXPECT_FALSE(RunWorker(call).hasResult);
    const struct {
        const char* result;
        const char* commands;
        bool succeeded;
    } cases[] = {
        {R"({"success": true})", "", true},
        {R"({"success": true})", "head -c 20000000 /dev/zero", true},
        {R"({"success": true})", "exit 3", false},
        {R"({"success": true})", ScriptedWorker::Crash, false},
        {R"({"success": 1})", "", false},
        {R"({"success": tr)", "", false},
        {R"([true])", "", false},
    };
    for (const auto& c : cases) {
        worker.prepareBytes("result.json", c.result);
        worker.thenRun(c.commands);
        const WorkerAnswer answer = RunWorker(call);
        EXPECT_TRUE(answer.hasResult);
        EXPECT_EQ(answer.Succeeded(), c.succeeded) << c.result << c.commands;
    }
}

TEST_F(WorkerProcess, SaysWhyItCannotStart)
{
    QFile::remove(worker.path("Gorvath.exe"));
    call.notStartedText = "无法启动";
    EXPECT_EQ(errorOfRun(), "无法启动");
    call.notStartedText = "无法启动：";
    EXPECT_THAT(errorOfRun(), testing::MatchesRegex("无法启动：.+"));
}

TEST_F(WorkerProcess, LetsACancelledWorkerStopByItself)
{
    worker.thenRun(ScriptedWorker::WaitForCancel);
    call.cancelGraceMs = 60000;
    call.cancel = [] { return true; };
    EXPECT_THROW((void)RunWorker(call), JqShared::Canceled);
    EXPECT_TRUE(QFile::exists(call.folder + "/stopped"));
}

TEST_F(WorkerProcess, KillsAWorkerThatIgnoresTheCancel)
{
    runWithProcessId(ScriptedWorker::Hang);
    call.cancelGraceMs = 50;
    call.cancel = [&] { return isUnderWay(); };
    EXPECT_EQ(errorOfRun(), "已取消");
    EXPECT_TRUE(isGone());
}

TEST_F(WorkerProcess, LeavesNoWorkerBehindWhenACallbackThrows)
{
    runWithProcessId(ScriptedWorker::Hang);
    call.poll = [&] { Require(!isUnderWay(), "窗口已关闭"); };
    EXPECT_EQ(errorOfRun(), "窗口已关闭");
    EXPECT_TRUE(isGone());
}

TEST_F(WorkerProcess, KillsAnIdleWorkerButNotOneThatComputesOrReports)
{
    call.idleLimitMs = 1000;
    worker.thenRun(ScriptedWorker::Hang);
    EXPECT_EQ(errorOfRun(), "解算进程长时间无响应，已终止");

    int polls = 0;
    call.cancelGraceMs = 0;
    call.cancel = [&] { return ++polls % 22 == 0; };
    call.poll = [&] { job.write("temp/一 次/progress.json", "{}"); };
    EXPECT_EQ(errorOfRun(), "已取消");

    call.poll = {};
    worker.thenRun("while :; do :; done");
    EXPECT_EQ(errorOfRun(), "已取消");
}

TEST(WorkerProgressFile, OnlySensibleChangesAreReported)
{
    const struct {
        const char* file;
        const char* report;
    } steps[] = {
        {"", ""},
        {R"({"percent": 20, "pha)", ""},
        {R"({"percent": "20", "phase": "读取"})", ""},
        {R"({"percent": 101, "phase": "读取"})", ""},
        {R"({"percent": -2, "phase": "读取"})", ""},
        {R"({"percent": 20, "phase": ""})", ""},
        {R"({"percent": -1, "phase": "读取"})", "-1 读取"},
        {R"({"percent": 20, "phase": "读取"})", "20 读取"},
        {R"({"percent": 20, "phase": "读取"})", ""},
        {R"({"percent": 20, "phase": "解算"})", "20 解算"},
    };
    const JqTest::TempFolder folder;
    WorkerProgress last;
    for (const auto& step : steps) {
        folder.write("progress.json", step.file);
        std::string report;
        PollWorkerProgress(folder.path(), last, [&](int percent, const std::string& phase) {
            report += std::to_string(percent) + " " + phase;
        });
        EXPECT_EQ(report, step.report) << step.file;
    }
}

} // namespace
