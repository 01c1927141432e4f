#include "gnss/baselines/TaskProcessing.h"

#include "gnss/AntennaHeights.h"
#include "gnss/GnssProcessingService.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/ScriptedWorker.h"
#include "gnss/store/AntennaLibraryFile.h"

#include <QJsonArray>
#include <gmock/gmock.h>

#include <future>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using namespace JqTest;
using JqService::GnssProcessingService;
using testing::ElementsAre;
using testing::StartsWith;

QJsonObject GoodResult(const QJsonObject& changes = {})
{
    QJsonObject result{{"success", true},
                       {"message", "完成"},
                       {"engine", "Scripted 1"},
                       {"status", "Fixed"},
                       {"delta", QJsonArray{10, -20, 30}},
                       {"covariance", QJsonArray{4e-6, 1e-6, 0, 9e-6, 0, 4e-6}},
                       {"reference", QJsonArray{6378137, 20, -30}},
                       {"ratio", 7.5},
                       {"hasRms", true},
                       {"rms", 0.003},
                       {"satellites", 11},
                       {"fixedEpochs", 360},
                       {"configuration", "mask=15"}};
    for (const QString& key : changes.keys())
        result[key] = changes[key];
    return result;
}

QStringList FilesOf(const BaselineProcessingResult& result)
{
    return QDir(QString::fromStdString(result.directoryPath)).entryList(QDir::Files, QDir::Name);
}

class TaskProcessing : public testing::Test, protected ProjectOnDisk {
protected:
    // The tasks: A to B, and A to K1, K2 and K3.
    TaskProcessing()
        : ProjectOnDisk({StaticFile("A"), StaticFile("B", 1000, 2000), KinematicFile("K", 3)})
    {
        worker.prepare("result.json", GoodResult());
    }

    BaselineProcessingResult process(int task, const JqShared::CancelCallback& cancel = {},
                                     const JqShared::ProgressCallback& progress = {}) const
    {
        return GnssProcessingService::Process(project, project.tasks[task].id, cancel, progress);
    }

    void accept(int index, const BaselineProcessingResult& result)
    {
        BaselineTask& task = project.tasks[index];
        Solve(task, result.solution);
        task.inputSignature = result.inputSignature;
        task.configuration = result.configuration;
        RebuildBaselineTasks(project);
    }

    std::vector<std::string> recordPointIds() const
    {
        return {project.tasks[1].id, project.tasks[2].id, "unknown", project.tasks[3].id};
    }

    ScriptedWorker worker;
};

TEST_F(TaskProcessing, AStaticResultEntersTheNetworkAndSurvivesASave)
{
    worker.prepare("progress.json", {{"percent", 40}, {"phase", "解算"}});
    worker.thenRun("cd \"$here\"; touch base.obs nav1 solution.pos");
    project.processingSettings.endGps = SessionStart + 1500.5;
    std::vector<std::string> steps;
    const auto result = process(0, {}, [&](int percent, const std::string& text) {
        steps.push_back(std::to_string(percent) + text);
    });

    ASSERT_TRUE(result.success) << result.message;
    EXPECT_THAT(steps, ElementsAre("0准备输入", "5已准备解算输入", "10已启动 RTKLIB", "40解算",
                                   "99正在读取并校验解算结果", "100成果提交完成"));
    EXPECT_EQ(result.message, "完成");
    EXPECT_EQ(result.solution.observationStart, "2024-05-01T08:24:10");
    EXPECT_EQ(result.solution.observationEnd, "2024-05-01T08:32:30.5");
    EXPECT_THAT(FilesOf(result), ElementsAre("progress.json", "request.json", "result.json",
                                             "solution.pos", "worker-errors.log", "worker.log"));
    accept(0, result);
    const Project opened = savedAndOpened();
    const auto network = JqAlgorithm::Gnss::NetworkBaselines(opened);
    ASSERT_EQ(network.size(), 1u);
    EXPECT_TRUE(network[0]->enabled);
    EXPECT_EQ(network[0]->delta, (Triple{10, -20, 30}));
}

TEST_F(TaskProcessing, TheRequestNamesEverythingRelativeToTheProject)
{
    const std::string orbit = folder.write("raw/igs.final.sp3", "orbit").toStdString();
    JqIO::Gnss::ImportProjectAttachment(project, orbit);
    project.processingSettings.preciseFiles = {orbit};
    project.independentCaches["x"] = folder.utf8Path("temp/import/x.jqcache");
    project.tasks[0].observationSelections = {{"G05", false, {}}};
    const auto result = process(0);

    const QJsonObject request = worker.lastRequest();
    EXPECT_THAT(request.keys(),
                ElementsAre("assetPrefix", "automaticDirection", "base", "endGps", "navigation",
                            "navigationCacheRoot", "observationCacheRoot", "observationSelections",
                            "pendingAssets", "ppkOccupations", "preferredMultiConfiguration",
                            "projectCache", "protocol", "rover", "settings", "solutionMode",
                            "startGps", "taskId", "workingCache"));
    EXPECT_EQ(request["solutionMode"], "auto");
    EXPECT_EQ(request["base"]["path"], "raw/A.24o");
    EXPECT_EQ(request["rover"]["cacheId"], "B-cache");
    EXPECT_EQ(request["navigation"], QJsonArray{"nav-cache"});
    EXPECT_EQ(request["pendingAssets"]["x"], "temp/import/x.jqcache");
    EXPECT_EQ(request["observationSelections"][0]["satellite"], "G05");
    EXPECT_TRUE(QFile::exists(folder.path(request["workingCache"].toString())));
    EXPECT_EQ(request["settings"]["preciseFiles"], QJsonArray{"product-0.sp3"});
    EXPECT_EQ(ReadBytes(QString::fromStdString(result.directoryPath + "/product-0.sp3")), "orbit");
}

TEST_F(TaskProcessing, OnlyAResultOfTheSameInputsSeedsTheNextRun)
{
    accept(0, process(0));
    (void)process(0);
    EXPECT_EQ(worker.lastRequest().value("preferredMultiConfiguration"), "mask=15");
    project.processingSettings.interval = 30;
    (void)process(0);
    EXPECT_EQ(worker.lastRequest().value("preferredMultiConfiguration"), "");
}

TEST_F(TaskProcessing, UnfitInputsAreRefusedBeforeAnyWorkerStarts)
{
    const auto gns = [](ObservationFile& file) { file.version = "GNS 1"; };
    const struct {
        int task;
        std::function<void(Project&)> change;
        const char* message;
    } cases[] = {
        {0, [](auto& p) { p.tasks[0].processingEnabled = false; }, "基线任务不可处理"},
        {0, [](auto& p) { p.processingSettings.options.clear(); }, "解算参数不完整"},
        {0, [](auto& p) { p.files[1].id = "?"; }, "找不到基线关联观测文件"},
        {0, [](auto& p) { p.projectFilePath.clear(); }, "请先创建或打开工程"},
        {0, [](auto& p) { p.files[1].cacheId.clear(); }, "观测文件尚未缓存"},
        {0, [](auto& p) { p.files[1].cacheId = "lost"; }, "工程内部缓存缺失，请重新导入：lost"},
        {0, [&](auto& p) { gns(p.files[0]); }, "GNS 缓存健康编码需升级"},
        {1, [](auto& p) { p.files[2].version = "HCN 1"; }, "原始文件量高尚未确认"},
        {0, [](auto& p) { p.files[1].antennaDelta[2] = 1458; }, "B（B.24o）的天线高超过 100 m"},
        {0,
         [](auto& p) {
             p.files[1].antennaHeightReference = "phase-center";
             p.processingSettings.receiverAntennaFile = "a.atx";
         },
         "观测已采用相位中心高"},
        {0, [](auto& p) { p.files[1].navigation = {"n"}; }, "工程内部缓存缺失，请重新导入：n"},
        {0, [](auto& p) { p.files[0].navigation = p.files[1].navigation = {}; }, "未关联导航文件"},
        {0, [](auto& p) { p.processingSettings.endGps = 5; }, "处理时段内无共同观测历元"},
        {1, [](auto& p) { p.processingSettings.endGps = 5; }, "记录点共同观测不足两个历元"},
        {1, [](auto& p) { p.files[0].hasPosition = false; },
         "PPK 基站起算坐标不可用：观测近似坐标"},
        {1, [](auto& p) { p.files[0].hasMeasuredHeight = true; }, "基站已填写量高但尚未换算"},
        {0, [](auto& p) { p.processingSettings.preciseFiles = {"p"}; }, "工程附件尚未缓存"},
    };
    const Project sound = project;
    for (const auto& c : cases) {
        project = sound;
        c.change(project);
        const auto result = process(c.task);
        EXPECT_FALSE(result.success);
        EXPECT_THAT(result.message, StartsWith(c.message));
    }
    EXPECT_EQ(worker.runCount(), 0);
}

TEST_F(TaskProcessing, ABadWorkerFailsItsTaskWithAMessage)
{
    const struct {
        QJsonObject changes;
        const char* commands;
        const char* message;
    } cases[] = {
        {{}, "rm \"$2\"; kill -KILL $$", "解算进程未生成结果；请查看诊断目录"},
        {{{"message", ""}}, ScriptedWorker::Crash, "解算进程失败"},
        {{}, "head -c 9999 /dev/urandom | tee \"$2\" \"$here/progress.json\"", "解算进程失败"},
        {{{"success", false}, {"message", "星历不足"}}, "exit 1", "星历不足"},
        {{{"delta", QJsonArray{1, 2}}}, "", "解算结果结构不完整"},
        {{{"delta", QJsonArray{1, 2, "3"}}}, "", "解算向量无效"},
        {{{"delta", QJsonArray{1, 2, 1e200}}}, "", "解算向量无效"},
        {{{"covariance", QJsonArray{1, 0, 0, 1, 0, true}}}, "", "解算协方差无效"},
        {{{"covariance", QJsonArray{1, 2, 0, 4, 0, 1}}}, "", "解算协方差非正定，未写入平差观测"},
        {{{"segmentConsistency", QJsonObject{{"fixedSegments", 3}}}}, "", "分段复核数据无效"},
        {{{"reference", 5}}, "", "PPK 测点缺少解算基准坐标"},
        {{{"reference", QJsonArray{1, 2, ""}}}, "", "PPK 解算基准坐标无效"},
        {{{"reference", QJsonArray{6528137, 0, 0}}}, "", "PPK 测点坐标无效"},
    };
    for (const auto& c : cases) {
        worker.prepare("result.json", GoodResult(c.changes));
        worker.thenRun(c.commands);
        const auto result = process(1);
        EXPECT_FALSE(result.success || result.canceled || result.hasPointCoordinate);
        EXPECT_EQ(result.message, c.message);
        EXPECT_THAT(FilesOf(result), testing::Contains("worker-errors.log"));
    }
}

TEST_F(TaskProcessing, AStuckAndACrashingWorkerLeaveTheOthersAlone)
{
    worker.thenRun(QByteArray("grep -q '\"taskId\": \"A-K2' \"$1\" && rm \"$2\" && kill -KILL $$\n"
                              "grep -q '\"taskId\": \"A-B' \"$1\" || exit 0\n"
                              "touch \"$home/stuck\"; ") +
                   ScriptedWorker::WaitForCancel);
    std::atomic<bool> stop = false;
    auto stuck = std::async([&] { return process(0, [&] { return stop.load(); }); });
    auto crashing = std::async([&] { return process(2); });
    EXPECT_TRUE(process(1).success);
    EXPECT_EQ(crashing.get().message, "解算进程未生成结果；请查看诊断目录");

    while (!QFile::exists(worker.path("stuck")) &&
           stuck.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
    }
    EXPECT_EQ(process(0).message, "同一基线正在处理中");
    stop = true;
    const auto result = stuck.get();
    EXPECT_TRUE(result.canceled && !result.success);
    EXPECT_EQ(result.message, "已取消");
}

TEST_F(TaskProcessing, AnAntennaCalibratedDuringTheRunVoidsTheResult)
{
    const std::string library = JqIO::Gnss::AntennaLibraryPath();
    JqIO::Gnss::SaveAntennaFile(library, {{.id = "m",
                                           .name = "Dish",
                                           .manufacturer = "Maker",
                                           .bottomToPhaseCenter = 0.05,
                                           .slantRadius = 0.1}});
    AntennaModel model = LoadAntennaLibrary().at(0);
    ApplyMeasuredAntennaHeight(project.files[0], &model, AntennaHeightMethod::Bottom, 1.5, false);
    model.bottomFrequencyOffsets = {{"L1", {.up = 0.06}}, {"L2", {.up = 0.04}}};
    const auto calibrate = [&](int percent, const std::string&) {
        if (percent == 10)
            JqIO::Gnss::SaveAntennaFile(library, {model});
    };
    EXPECT_EQ(process(0, {}, calibrate).message, "解算期间输入文件已变化，本次成果未接收");
    EXPECT_TRUE(process(0).success);
    const QJsonObject request = worker.lastRequest();
    EXPECT_TRUE(request["base"]["antennaSnapshot"].toString().contains("bottomFrequencyOffsets"));
}

TEST_F(TaskProcessing, OneRunServesAllRecordPointsOfAGroup)
{
    project.controls = {{.id = "A", .hasGeodeticInput = true, .geodeticInput = {0, 0, 0}}};
    worker.prepareBytes("trajectory.pos", "way");
    worker.prepareBytes("point-2/solution.pos", "point");
    worker.prepare("point-2/result.json", GoodResult({{"delta", QJsonArray{25, -20, 30}}}));
    worker.prepare("point-3/result.json", {{"engine", "Jq PPK Batch 1"}, {"message", "未固定"}});
    int heard = 0;
    const auto results =
        ProcessTaskGroup(project, recordPointIds(), {}, {}, [&](auto&) { ++heard; });

    ASSERT_EQ(results.size(), 3u);
    EXPECT_EQ(heard, 3);
    EXPECT_EQ(worker.runCount(), 1);
    const QJsonObject request = worker.lastRequest();
    EXPECT_EQ(request["solutionMode"], "ppk-point");
    EXPECT_EQ(request["settings"]["interval"], 5);
    EXPECT_EQ(request["base"]["position"][0], 6378137);
    EXPECT_EQ(request["ppkOccupations"][2]["recordIndex"], 3);

    EXPECT_NEAR(results[0].pointHeight, 10, 1e-6);
    EXPECT_NEAR(results[1].pointHeight, 25, 1e-6);
    EXPECT_TRUE(results[1].success);
    EXPECT_EQ(results[1].solution.to, "K2");
    EXPECT_EQ(results[1].solution.ppkBaseCoordinateSource, "控制点：A");
    EXPECT_THAT(FilesOf(results[1]),
                ElementsAre("request.json", "result.json", "solution.pos", "trajectory.pos"));
    EXPECT_EQ(results[2].message, "未固定");
    EXPECT_THAT(FilesOf(results[2]), testing::Contains("diagnostics-ppk-result.json"));
}

TEST_F(TaskProcessing, APointWithOtherSettingsOrSelectionsStaysOutOfTheBatch)
{
    project.tasks[2].observationSelections = {{"G05", false, {}}};
    project.tasks[3].hasOwnSettings = true;
    const auto batchSize = [&](int task) {
        (void)process(task);
        return worker.lastRequest().value("ppkOccupations").toArray().size();
    };
    EXPECT_EQ(batchSize(1), 2);
    EXPECT_EQ(batchSize(2), 0);
    project.tasks[3].processingSettings.interval = 2;
    EXPECT_EQ(batchSize(1), 1);
}

TEST_F(TaskProcessing, AGroupWhoseFirstTaskNeverRanStartsNoWorker)
{
    project.tasks[1].processingEnabled = false;
    EXPECT_EQ(ProcessTaskGroup(project, recordPointIds()).at(2).message, "批量记录点成果缺失");
    const auto canceled = ProcessTaskGroup(project, recordPointIds(), [] { return true; });
    ASSERT_EQ(canceled.size(), 1u);
    EXPECT_TRUE(canceled[0].canceled);
    EXPECT_EQ(worker.runCount(), 0);
}

} // namespace
