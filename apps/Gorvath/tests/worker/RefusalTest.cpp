#include "SurveyJob.h"
#include "baseline/SolverRun.h"
#include "gnss/baselines/WorkerProcess.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/store/GnssCacheIO.h"

#include <QJsonArray>

namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using namespace testing;
using Refusal = SurveyJob;

QJsonObject ImportRequest(const std::vector<QJsonObject>& jobs)
{
    QJsonArray files;
    for (QJsonObject job : jobs) {
        job["requiredKind"] = "observations";
        files.append(job);
    }
    QJsonObject request = NewWorkerRequest("cache-import");
    request["files"] = files;
    return request;
}

TEST_F(Refusal, RequestsThatCannotBeServedEndWithAResultAndAnExitCode)
{
    const struct {
        QJsonObject request;
        const char* message;
    } cases[] = {
        {{{"protocol", 2}, {"operation", "cache-import"}}, "不支持的解算请求"},
        {NewWorkerRequest("dance"), "不支持的解算请求"},
        {NewWorkerRequest(), "不支持的解算请求"},
        {NewWorkerRequest("rtcm-inspect"), "无法读取 RTCM3 文件："},
    };
    for (const auto& [request, message] : cases) {
        const JqTest::TempFolder exchange;
        WriteRequestFile(exchange.path("request.json"), request);
        const WorkerAnswer answer = RunWorker({.folder = exchange.path()});
        EXPECT_FALSE(answer.exitedCleanly) << message;
        EXPECT_EQ(answer.result["success"], false);
        EXPECT_THAT(answer.MessageOr(""), StartsWith(message));
    }
}

TEST_F(Refusal, AnImportNamesTheFilesItCannotReadAndBuildsTheOthers)
{
    const QString rinex = QString::fromStdString(survey.writeTo(folder.path("观测"))[0]);
    const QJsonObject bySize{{"sourceSize", 5}, {"sourcePath", rinex}};
    const JqTest::TempFolder exchange;
    WriteRequestFile(
        exchange.path("request.json"),
        ImportRequest({QJsonObject{{"id", "1-gns2"}, {"path", "raw/点1.GNS"}},
                       QJsonObject{{"id", "2-rinex1"}, {"path", rinex}},
                       QJsonObject{{"id", "3-hcn2"}, {"path", "a"}, {"legacyHcnDatabase", "old"}},
                       QJsonObject{{"id", "4-rinex1"}, {"path", "gone.24o"}},
                       QJsonObject{{"id", "5-rinex1"}, {"path", rinex}, {"metadata", bySize}}}));
    const WorkerAnswer answer = RunWorker({.folder = exchange.path()});
    ASSERT_TRUE(answer.Succeeded()) << answer.MessageOr("");

    const QJsonObject files = answer.result["assetFiles"].toObject();
    EXPECT_EQ(files.keys(), QStringList("2-rinex1"));
    EXPECT_TRUE(
        CacheDatabase(files["2-rinex1"].toString().toStdString(), false).HasAsset("2-rinex1"));
    std::vector<std::string> failures;
    for (const QJsonValue failure : answer.result["failures"].toArray())
        failures.push_back((failure["id"].toString() + ' ' + failure["path"].toString() + ' ' +
                            failure["message"].toString())
                               .toStdString());
    EXPECT_THAT(failures,
                ElementsAre(StartsWith("1-gns2 raw/点1.GNS 无法读取观测文件："),
                            "3-hcn2 a 早期 HCN 缓存无法转换，请恢复源文件后重新导入",
                            StartsWith("4-rinex1 gone.24o 无法读取观测文件："),
                            "5-rinex1 " + rinex.toStdString() + " 导入期间文件已变化，请重新导入"));
}

TEST_F(Refusal, ATaskSaysWhatItLacks)
{
    keepOnePair();
    importSurvey();
    const struct {
        std::function<void(Project&)> change;
        std::string message;
    } cases[] = {
        {[](Project& p) {
             p.files[1].hasPosition = false;
             p.processingSettings.options["pos1-navsys"] = "8"; // it has no Galileo
         },
         "缺少近似坐标，由观测值也算不出，请检查导航文件和卫星系统设置：GP020370.24o"},
        {[](Project& p) { p.files[0].antennaDelta[1] = 0.01; },
         "静态解算要求天线水平偏心（E、N）为 0，请核对观测文件头的 ANTENNA: DELTA H/E/N：GP010370.24o"},
        {[](Project& p) { p.tasks[0].endGps = (p.tasks[0].startGps += 5) + 20; },
         "处理时段内无共同观测历元"},
        {[](Project& p) { p.processingSettings.options["pos1-navsys"] = "8"; },
         "基线解算失败：两站共同观测的卫星不足 4 颗"},
        {[](Project& p) { p.tasks[0].endGps = p.tasks[0].startGps + 60; },
         "基线解算失败：时段过短，请减小采样间隔"},
        {[](Project& p) {
             CacheDatabase(p.workingCachePath, true).WriteAssetMetadata("other", {{"codec", "x"}});
             p.files[0].cacheId = "other";
         },
         "缓存由其他解算程序生成，无法读取：other"},
    };
    for (const auto& [change, message] : cases) {
        Project changed = project;
        change(changed);
        const auto result = Service::Process(changed, task().id);
        EXPECT_FALSE(result.success);
        EXPECT_THAT(result.message, StartsWith(message));
    }
}

TEST_F(Refusal, TheNavigationFileOfAnotherDayIsNamedAsTheReason)
{
    keepOnePair();
    const auto paths = survey.writeTo(folder.path("观测"));
    survey.scenario.start -= GnssSimulator::Day;
    folder.write("观测/BRDC0370.24p", QByteArray::fromStdString(JqTest::SimulatedNavigationFile(
                                          GnssSimulator::Sky(survey.scenario))));
    import(paths);
    EXPECT_EQ(solve().message, "基线解算失败：导航文件不含处理时段的星历，请导入同日导航文件");
}

TEST_F(Refusal, AnUnusableNavigationFileInTheFolderDoesNoHarm)
{
    keepOnePair();
    folder.write("观测/new.rnx", QByteArray("     4.00           N").leftJustified(60) +
                                     "RINEX VERSION / TYPE\n> EPH G01 LNAV\n");
    importSurvey();
    EXPECT_EQ(project.files[0].navigation.size(), 2u);
    EXPECT_EQ(solve().solution.solutionStatus, "Fixed");
}

TEST_F(Refusal, AReceiverThatSoonLeftItsMarkHasNoStaticSolution)
{
    keepOnePair();
    for (auto& [name, receiver] : survey.stations) {
        receiver.signalMask = GnssSimulator::FirstFrequencies;
        receiver.interval = 10;
    }
    for (const double speed : {0.2, 0.02}) { // far from where the ranges have it, and near
        SCOPED_TRACE(speed);
        survey.stations["GP02"].path = [=](double elapsed) {
            return GnssSimulator::NorthEastUp{.north = speed * std::max(elapsed - 180, 0.)};
        };
        project.files.clear();
        project.tasks.clear();
        const JqTest::TempFolder observations;
        import(survey.writeTo(observations.path()));
        EXPECT_THAT(solve().message,
                    StartsWith("基线解算失败：该文件可能为动态观测，请将类型改为动态"));
    }
}

TEST_F(Refusal, ACancelStopsTheSolver)
{
    const GnssSimulator::Sky sky(survey.scenario);
    auto &base = survey.stations["GP01"], &rover = survey.stations["GP02"];
    auto baseData = sky.Observe(base), roverData = sky.Observe(rover);
    auto navigation = sky.Broadcast();
    Gorvath::SolverRun run;
    run.config.base = base.Station();
    run.config.rover = rover.Station();
    Gorvath::Exchange exchange(folder.path());
    folder.write("cancel", {});

    EXPECT_THROW(run.Solve(baseData.Feed(), roverData.Feed(), navigation.View(), exchange),
                 JqShared::Canceled);
    EXPECT_FALSE(run.IsFixed()) << "it ran to its end";
}

} // namespace
