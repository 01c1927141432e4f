#include "gnss/baselines/TaskSignatures.h"

#include "gnss/TaskProject.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/document/ProcessingSettingsJson.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using namespace JqTest;

Project ProjectWith(const ObservationFile& rover)
{
    Project project{.cachedFiles = {{"a.nav", "n2"}, {"b.nav", "n1"}, {"copy.nav", "n1"}},
                    .files = {StaticFile("A"), rover}};
    project.files[0].navigation = {"a.nav", "b.nav"};
    RebuildBaselineTasks(project);
    return project;
}

TEST(TaskSignature, KeepsTheBytesThatStoredProjectsRelyOn)
{
    const auto expectDigest = [](const Project& project, const QByteArray& beforeRover,
                                 const QByteArray& afterRover, const QByteArray& afterSettings) {
        ObservationSignatureCache cache;
        const QByteArray bytes =
            "Gorvath/processing-9-local-repair-duration-validation"
            "lc-seed-all-band-prescreen-dual-enhanced-ar-v8-default10-all-modes-min4" +
            ObservationSignatureJson(cache, project.files[0]) + beforeRover +
            ObservationSignatureJson(cache, project.files[1]) + afterRover +
            QJsonDocument(JqIO::Gnss::ProcessingSettingsToJson(project.processingSettings))
                .toJson(QJsonDocument::Compact) +
            afterSettings;
        (void)TaskInputSignature(project, project.tasks.front(), cache); // must leave no trace
        EXPECT_EQ(
            TaskInputSignature(project, project.tasks.back(), cache),
            QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex().toStdString());
    };

    Project stationary = ProjectWith(StaticFile("B"));
    stationary.files[1].interval = 15;
    expectDigest(stationary, "native-interval-floor-v1",
                 "static-core-contract-2-health-band-pco-galileo", "auton1n2");

    Project points = ProjectWith(KinematicFile("K", 2));
    points.files[0].position = {-2248562.5, 5050353.1, 3170398};
    points.processingSettings.options["ppk-engine"] = "native";
    expectDigest(points, "",
                 "ppk-station-base-v2/chc-2.0.8641.32877-bridge-v1"
                 "jq-ppk-batch-1/conditional-success-temporal-review-4/full-or-training-partial/"
                 "ratio-diagnostic-2248562.55050353.09999999963170398",
                 "auto217145510681714551078n1n2");
}

TEST(TaskSignature, ChangesWithWhatDecidesTheSolutionAndNothingElse)
{
    enum Effect { Same, Differs, Empty };
    const struct {
        std::function<void(Project&)> change;
        Effect effect;
    } cases[] = {
        {[](auto& p) { p.files[0].path = p.files[0].name = p.files[0].status = "moved"; }, Same},
        {[](auto& p) { p.files[0].navigation[1] = "copy.nav"; }, Same},
        {[](auto& p) { p.processingSettings.preciseFiles = {"copy.nav"}; }, Same},
        {[](auto& p) { p.processingSettings.options["static-frequency"] = "auto"; }, Same},
        {[](auto& p) { p.tasks[0].solutionMode = "l1"; }, Same},
        {[](auto& p) { p.tasks[0].hasOwnSettings = true, p.processingSettings.interval = 1; },
         Same},
        {[](auto& p) { p.processingSettings.options["static-frequency"] = "lc"; }, Differs},
        {[](auto& p) { p.files[1].antennaDelta[2] = 0.001; }, Differs},
        {[](auto& p) { p.cachedFiles["a.nav"] = "n3"; }, Differs},
        {[](auto& p) {
             p.tasks[0].observationSelections = {{"G01", false, {}}};
         },
         Differs},
        {[](auto& p) { p.files[1].cacheId.clear(); }, Empty},
        {[](auto& p) { p.processingSettings.receiverAntennaFile = "uncached.atx"; }, Empty},
    };
    const Project original = ProjectWith(StaticFile("B"));
    const std::string before = TaskInputSignature(original, original.tasks[0]);
    for (const auto& c : cases) {
        Project project = original;
        c.change(project);
        const std::string after = TaskInputSignature(project, project.tasks[0]);
        EXPECT_EQ(after.empty() ? Empty : after == before ? Same : Differs, c.effect) << &c - cases;
    }
}

TEST(StationCoordinate, ControlPointThenTypedThenOwn)
{
    const auto typed = [](const char* id, Triple geodetic) {
        return ControlPoint{.id = id, .hasGeodeticInput = true, .geodeticInput = geodetic};
    };
    const ApproximateStation byHand{"Base", {0, 0, 5}, "站点属性"};
    const struct {
        std::vector<ControlPoint> controls;
        std::vector<ApproximateStation> stations;
        const char* source;
        std::optional<double> x;
    } cases[] = {
        {{}, {{"Base", {0, 0, 5}, "PPK固定解"}}, "观测近似坐标", SitePosition[0]},
        {{typed("other", {})}, {byHand}, "手工站点坐标", 6378142},
        {{typed(" BASE ", {0, 0, 20})}, {byHand}, "控制点： BASE ", 6378157},
        {{{.id = "base", .coordinate = {6378100, 0, 0}}}, {}, "控制点：base", 6378100},
        {{typed("base", {}), typed("BASE", {})}, {byHand}, "同名控制点存在歧义，请检查点名", {}},
        {{typed("Base", {95, 0, 0})}, {byHand}, "控制点经纬度或椭球高无效", {}},
        {{{.id = "Base"}}, {}, "控制点经纬度或椭球高无效", {}},
    };
    for (const auto& c : cases) {
        std::string source;
        const ObservationFile base =
            ResolveStationCoordinate({.controls = c.controls, .approximateStations = c.stations},
                                     StaticFile("Base"), &source);
        EXPECT_EQ(source, c.source);
        EXPECT_EQ(base.hasPosition, c.x.has_value()) << source;
        if (c.x) {
            EXPECT_NEAR(base.position[0], *c.x, 1e-6) << source;
        }
    }
}

} // namespace
