#include "ErrorOf.h"
#include "gnss/GnssProcessingService.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/ScriptedWorker.h"
#include "gnss/baselines/PpkTrajectories.h"

#include <QJsonArray>
#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqTest;
using JqService::GnssProcessingService;
using testing::IsEmpty;

class WorkerReadings : public testing::Test, protected ProjectOnDisk {
protected:
    WorkerReadings() : ProjectOnDisk({StaticFile("A"), StaticFile("B", 60, 3600)}) {}

    ObservationFile inspect(const JqService::RtcmDateCallback& askDate = {},
                            const JqShared::CancelCallback& cancel = {}) const
    {
        return GnssProcessingService::ReadRtcmObservation(project, recording, cancel, 0, askDate);
    }

    BaselineResidualPlot plot(const JqShared::CancelCallback& cancel = {}) const
    {
        return GnssProcessingService::ReadResidualPlot(project, project.tasks[0].id, cancel);
    }

    static QJsonObject plotFile(const char* satellite)
    {
        return {{"version", 1},
                {"taskId", "an older id"},
                {"startGps", SessionStart},
                {"endGps", SessionStart + 3600},
                {"interval", 10},
                {"satellites", QJsonArray{QJsonObject{{"satellite", satellite}}}}};
    }

    ScriptedWorker worker;
    const std::string recording = folder.write("raw/机.1.rtcm3", "abc").toStdString();
    const QJsonObject decoded{{"success", true},
                              {"startGps", SessionStart},
                              {"endGps", SessionStart + 60},
                              {"dateAnchorGps", SessionStart},
                              {"dateSource", "星历"},
                              {"position", QJsonArray{1, 2, 3}},
                              {"decodeErrors", 3},
                              {"hasNavigation", true}};
};

TEST_F(WorkerReadings, AnRtcmRecordingBecomesAKinematicFile)
{
    worker.prepare("result.json", decoded);
    const ObservationFile file = inspect();
    EXPECT_EQ(worker.lastRequest().value("dateHintGps"), SessionStart + 60);
    EXPECT_EQ(file.station + file.mode, "机.1动态");
    EXPECT_EQ(file.endUtc, "2024-05-01T08:08:30Z");
    EXPECT_EQ(file.position, (Triple{1, 2, 3}));
    EXPECT_EQ(file.originalHeader, "RTCM3 原始观测；解码日期（UTC） 2024-05-01；星历");
    EXPECT_EQ(file.status, "已读取；存在解码失败帧");
    EXPECT_EQ(file.navigation, std::vector{recording});
    EXPECT_THAT(file.fingerprint, testing::StartsWith("ba7816bf"));

    project.files[1].startGps += 86400;
    inspect();
    EXPECT_EQ(worker.lastRequest().value("dateHintGps"), 0);
}

TEST_F(WorkerReadings, TheDateOfARecordingIsAskedForOnce)
{
    worker.prepare("result.json", {{"success", true}, {"needsDate", true}});
    int asked = 0;
    const auto answer = [&](double date) {
        return [&asked, date](auto&, auto&) { return ++asked, date; };
    };
    EXPECT_EQ(ErrorOf([&] { inspect(); }), "未能确定 RTCM3 采集日期");
    EXPECT_EQ(ErrorOf([&] { inspect(answer(SessionStart)); }), "未能确定 RTCM3 采集日期");
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(ErrorOf([&] { inspect(answer(0)); }), "导入已取消");
    EXPECT_EQ(ErrorOf([&] { inspect(answer(NAN)); }), "RTCM3 采集日期无效");

    worker.prepare("dated.json", decoded);
    worker.thenRun("grep -q '\"dateAnchorGps\": 1714550868' \"$1\" && cp dated.json \"$2\"; true");
    EXPECT_EQ(inspect(answer(SessionStart)).startGps, SessionStart);
}

TEST_F(WorkerReadings, AFailedInspectionSaysWhyAndLeavesNoFolder)
{
    EXPECT_EQ(ErrorOf([&] { inspect(); }), "RTCM3 解码进程未返回结果");
    worker.prepare("result.json", {{"success", true}}); // without a period
    EXPECT_EQ(ErrorOf([&] { inspect(); }), "RTCM3 解码失败");
    worker.prepare("result.json", {{"message", "不支持"}});
    EXPECT_EQ(ErrorOf([&] { inspect(); }), "不支持");
    worker.thenRun(ScriptedWorker::Hang);
    EXPECT_EQ(ErrorOf([&] { inspect({}, [] { return true; }); }), "导入已取消");
    EXPECT_THAT(QDir(folder.path()).entryList({"rtcm-probe-*"}), IsEmpty());
}

TEST_F(WorkerReadings, TheStoredPlotComesBeforeTheWorkersArcs)
{
    worker.prepare("plot.json", plotFile("G01"));
    project.files[1].interval = 15;
    const auto arcs = plot();
    ASSERT_TRUE(arcs.loaded) << arcs.message;
    EXPECT_EQ(arcs.message, "尚未解算，可先选择卫星和处理时段");
    EXPECT_EQ(worker.lastRequest().value("interval"), 15);
    EXPECT_EQ(worker.lastRequest().value("roverId"), "B-cache");
    EXPECT_THAT(QDir(folder.path("temp")).entryList({"view-*"}), IsEmpty());

    BaselineTask& task = project.tasks[0];
    Solve(task);
    task.outputDirectory = folder.utf8Path("run");
    EXPECT_EQ(plot().message, "上次成果未保存完整残差序列，请重新解算后查看曲线");
    task.result.observationMode = "Kinematic";
    EXPECT_EQ(plot().message, "动态解算没有残差序列，可选择卫星和处理时段");
    folder.write("run/residual-plot.json", QJsonDocument(plotFile("G02")).toJson());
    EXPECT_EQ(plot().satellites.at(0).satellite, "G02");
    task.outputKey = "key";
    folder.write("residuals/key.residual-plot.json", QJsonDocument(plotFile("G03")).toJson());
    EXPECT_EQ(plot().satellites.at(0).satellite, "G03");
    EXPECT_EQ(plot().taskId, task.id);
    EXPECT_EQ(worker.runCount(), 3);
}

TEST_F(WorkerReadings, ArcsAreShownWhereNothingCanBeWrittenBesideTheProject)
{
    worker.prepare("plot.json", plotFile("G01"));
    project.workingDirectory = "/proc/temp";
    EXPECT_TRUE(plot().loaded) << plot().message;
}

TEST_F(WorkerReadings, APlotThatFailsSaysWhy)
{
    worker.prepareBytes("plot.json", "rubbish");
    EXPECT_FALSE(plot().loaded || plot().message.empty());
    worker.thenRun(ScriptedWorker::Crash);
    EXPECT_EQ(plot().message, "读取卫星观测时段失败");
    worker.prepare("plot.json", {{"message", "缓存损坏"}});
    EXPECT_EQ(plot().message, "缓存损坏");
    EXPECT_EQ(plot([] { return true; }).message, "已取消残差读取");
    project.files[0].cacheId.clear();
    EXPECT_EQ(plot().message, "缺少双站观测缓存，无法生成卫星时段图");
    EXPECT_EQ(GnssProcessingService::ReadResidualPlot(project, "?").message, "基线任务不存在");
}

TEST(PpkTrajectories, EachPairOfFilesGivesItsFirstReadableTrajectory)
{
    const TempFolder folder;
    Project project{.files = {StaticFile("A"), KinematicFile("K", 5), KinematicFile("车")}};
    project.projection.configured = true;
    project.projection.centralMeridian = 90;
    JqService::Gnss::RebuildBaselineTasks(project);
    for (BaselineTask& task : project.tasks) {
        Solve(task);
        task.outputDirectory = folder.utf8Path();
        task.outputKey = task.to;
    }
    project.tasks[0].current = false;
    project.tasks[5].result.observationMode = "Kinematic";
    // On the equator and the central meridian, 100 m up.
    for (const char* name : {"K1.trajectory.pos", "K2.solution.pos", "K4.trajectory.pos",
                             "K5.trajectory.pos", "车.solution.pos"})
        folder.write(name, "2024/05/01 08:00:00.250 0 6378237 0 1 12\n");
    folder.write("K3.trajectory.pos", "rubbish\n");

    const auto loaded = JqService::Gnss::LoadPpkTrajectories(project);
    ASSERT_EQ(loaded.size(), 3u);
    EXPECT_TRUE(loaded[0].epochs.empty() && !loaded[0].error.empty());
    EXPECT_EQ(loaded[1].taskId, project.tasks[3].id);
    EXPECT_EQ(loaded[2].roverFileName, "车.24o");
    ASSERT_EQ(loaded[2].epochs.size(), 1u) << loaded[2].error;
    EXPECT_NEAR(loaded[2].epochs[0].x, 0, 1e-6);
    EXPECT_NEAR(loaded[2].epochs[0].y, 500000, 1e-6);
    EXPECT_NEAR(loaded[2].epochs[0].z, 100, 1e-6);
    EXPECT_EQ(ErrorOf([&] { JqService::Gnss::LoadPpkTrajectories(project, [] { return true; }); }),
              "打开已取消");
}

} // namespace
