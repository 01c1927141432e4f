#include "gnss/store/ProjectDocument.h"

#include "ErrorOf.h"
#include "ProjectMaker.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/EditedJson.h"
#include "gnss/LocalFrame.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/store/ProjectFile.h"

#include <QJsonDocument>
#include <QRegularExpression>

#include <gmock/gmock.h>

#include <functional>
#include <limits>

using namespace JqDomain;
using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using JqAlgorithm::TransformToTargetPlane;
using JqAlgorithm::Gnss::ToGeodetic;
using JqAlgorithm::Gnss::ToPoint;
using JqAlgorithm::Gnss::ToTriple;

namespace {

/// Each edit sets the member at a path to a JSON text, or removes it for an empty one.
QJsonObject Written(const Project& project)
{
    return QJsonDocument::fromJson(ProjectToJson(project)).object();
}

Project ReadWith(std::initializer_list<std::pair<QString, QByteArray>> edits)
{
    QJsonValue document = Written(NetworkProject());
    for (const auto& [path, json] : edits)
        document = Edited(document, path, QJsonDocument::fromJson('[' + json + ']').array().at(0));
    return ProjectFromDocument(QJsonDocument(document.toObject()).toJson());
}

} // namespace

TEST(ProjectDocument, KeepsEveryMemberAndLeavesOutWhatIsNotThere)
{
    EXPECT_TRUE(ReadWith({}) == NetworkProject());
    const QJsonObject document = Written(NetworkProject());
    EXPECT_EQ(document["baselines"][1].toObject().size(), 10);
    EXPECT_EQ(document["controls"][1].toObject().size(), 14);
    EXPECT_EQ(document["controls"][1]["originalFields"].toArray().size(), 4);
    EXPECT_EQ(document["coordinateTransform"]["forward"],
              QJsonValue(QJsonArray({1, 2, 3e-5, 1.00001, 2, 5, 6, 7, 8, 9, 10})));
}

TEST(ProjectDocument, NamesTheFirstBadMember)
{
    const struct {
        const char* path;
        const char* json;
        const char* message;
    } cases[] = {
        {"format", R"("Other")", "不支持的工程格式或版本"},
        {"version", "4", "不支持的工程格式或版本"},
        {"version", "", "工程字段必须为有限数值：version"},
        {"epoch", "2020", "工程字段必须为字符串：epoch"},
        {"hasReference", "1", "工程字段必须为布尔值：hasReference"},
        {"referenceCoordinate/1", "null", "工程字段必须为有限数值：Y"},
        {"configuredNetworkReferenceFactor", "0", "设置网参考因子必须为正数"},
        {"baselineCheckFixedError", "-1", "基线检核固定误差和比例误差不能为负数"},
        {"coordinateParameterRows/0/8", "0", "求参共同点必须为文本"},
        {"projection", "[]", "工程记录必须为对象"},
        {"projection/zoneWidth", "4", "无效的投影分带"},
        {"projectionPlanes/heightDifference", "0", "分段高差必须大于零"},
        {"projectionPlanes/consecutivePoints", "2.5", "分段整数参数无效"},
        {"projectionPlanes/pointOrder/1", R"("B")", "投影点序含空点号或重复点号"},
        {"projectionPlanes/planes/0/centralMeridian", "180.0001", "投影面参数超出范围"},
        {"coordinateTransform/forward/2", R"("0")", "工程字段必须为有限数值：Ra"},
        {"coordinateTransform/forward/4", "4", "高程拟合类型无效"},
        {"coordinateTransform/sevenInverse", "", "工程数组长度或类型错误：地心七参数"},
        {"coordinateTransform/modelCode", "5", "T47 转换模型无效"},
        {"baselines/0/covariance", "[1,2,3,4,5]", "工程数组长度或类型错误：covariance"},
        {"baselines/0/sourceLine", "2147483648", "sourceLine 必须为非负整数"},
        {"baselines/0/segmentFixedCount", "3", "分段复核数据无效"},
        {"controls", "", "工程数组长度或类型错误：controls"},
        {"controls/0/use", R"("Fixed")", "控制点 mode 必须为 weighted、fixed、check 或 excluded"},
        {"controls/0/originalFields", R"(["A"])", "原始控制点字段必须为四列或七列"},
        {"controls/0/originalFields/2", R"(" ")", "原始控制点字段必须为非空文本"},
        {"history/0", "1", "历史记录必须为字符串"},
        {"processing/version", "3", "观测数据工程版本不支持"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ErrorOf([&] { ReadWith({{c.path, c.json}}); }), c.message) << c.path;
}

TEST(ProjectDocument, WritesAnyTextAndRefusesWhatItCouldNotReadAgain)
{
    Project project = NetworkProject();
    project.name = std::string("\"\\\n\x01\x1f\0", 6) + "南山 😀";
    project.history = {"", "{", "[", "broken \xe5\x8d"};
    project.files = {{.id = "f", .station = "A", .startGps = 1, .endGps = 2}};
    project.tasks = {{.id = "t", .startGps = 0, .endGps = 9, .hasResult = true}};
    project.tasks[0].result.ratio = std::numeric_limits<double>::infinity(); // not needed again
    const Project read = ProjectFromDocument(ProjectToJson(project));
    EXPECT_EQ(read.name, project.name);
    EXPECT_EQ(read.history.at(3), "broken \uFFFD\uFFFD");
    EXPECT_EQ(read.tasks.at(0).result.ratio, 0);

    constexpr double NaN = std::numeric_limits<double>::quiet_NaN();
    const std::pair<std::function<void(Project&)>, const char*> cases[] = {
        {[](auto& p) { p.referenceCoordinate[1] = NaN; },
         "工程字段必须为有限数值：referenceCoordinate"},
        {[](auto& p) { p.configuredNetworkReferenceFactor = 0; }, "设置网参考因子必须为正数"},
        {[](auto& p) { p.baselineCheckFixedError = NaN; }, "基线检核固定误差和比例误差不能为负数"},
        {[](auto& p) { p.projection.zoneWidth = 4; }, "无效的投影分带"},
        {[](auto& p) { p.projection.forward.Type = 4; }, "高程拟合类型无效"},
        {[](auto& p) { p.importedBaselines[0].sourceLine = 1u << 31; },
         "sourceLine 必须为非负整数"},
        {[](auto& p) { p.importedBaselines[0].segmentFixedCount = 3; }, "分段复核数据无效"},
        {[](auto& p) { p.controls[0].originalFields[2] = " "; }, "原始控制点字段必须为非空文本"},
        {[](auto& p) { p.deletedTasks[0].toFile = "f1"; }, "已删除基线身份或时段无效"},
        {[](auto& p) { p.files[0].station.clear(); }, "观测记录身份或时间无效"},
        {[](auto& p) { p.files[0].position[2] = NaN; }, "观测坐标必须为有限数值"},
        {[](auto& p) { p.files[0].occupations.resize(1); }, "记录点身份或时间无效"},
        {[](auto& p) { p.processingSettings.engine = "other"; }, "基线处理模板版本不支持"},
        {[](auto& p) { p.processingSettings.options["new"] = "on"; }, "不支持的基线处理参数"},
        {[](auto& p) {
             p.tasks[0].observationSelections = {{"G05", true, {{1, 11}}}};
         },
         "人工观测时段超出基线范围"},
        {[](auto& p) { p.tasks[0].result.covariance[5] = NaN; }, "基线协方差无效"},
        {[](auto& p) { p.tasks[0].result.segmentFixedCount = -1; }, "分段复核数据无效"},
    };
    for (const auto& [spoil, message] : cases) {
        Project spoilt = project;
        spoil(spoilt);
        EXPECT_EQ(ErrorOf([&] { ProjectToJson(spoilt); }), message);
    }
}

TEST(ProjectDocument, ReadsTheSwitchesOfOlderCoordinateSystems)
{
    const auto read = [](const char* four, const char* height, const char* seven) {
        return ReadWith({{"coordinateTransform/modelCode", ""},
                         {"coordinateTransform/fourEnabled", four},
                         {"coordinateTransform/heightEnabled", height},
                         {"coordinateTransform/sevenEnabled", seven}})
            .projection;
    };
    // With no height fit, the anomaly of -14.5 m becomes the constant of one.
    const auto plane = read("true", "false", "");
    EXPECT_EQ(plane.forward, (PlaneFitParameters{1, 2, 3e-5, 1.00001, 0, 14.5}));
    EXPECT_EQ(plane.inverse.a, -14.5);
    EXPECT_FALSE(plane.hasHeightAnomaly);
    EXPECT_EQ(plane.sevenForward, T47SevenParameters());
    EXPECT_EQ(plane.modelCode, 0);
    EXPECT_EQ(read("false", "true", "").forward,
              (PlaneFitParameters{0, 0, 0, 1, 2, 5, 6, 7, 8, 9, 10}));
    EXPECT_EQ(read("false", "false", "").forward, PlaneFitParameters());
    EXPECT_TRUE(read("false", "false", "").hasHeightAnomaly);
    EXPECT_EQ(read("true", "true", "true").sevenForward.CZ, 3);
    EXPECT_EQ(read("true", "true", "true").forward, PlaneFitParameters());
}

TEST(ProjectDocument, CompletesOlderMembers)
{
    const ControlPoint control = ReadWith({{"controls/0/hasTarget", ""}}).controls[0];
    EXPECT_EQ(control.target, (Triple{4.5, 5, 6}));
    EXPECT_TRUE(control.hasTarget && control.targetHorizontal && !control.targetVertical);
    EXPECT_EQ(
        ErrorOf([] {
            ReadWith({{"controls/0/hasTarget", ""}, {"controls/0/originalFields/4", R"("x")"}});
        }),
        "原始目标坐标不是有限数值");
    EXPECT_FALSE(ReadWith({{"controls/0/automaticWeight", ""}}).controls[0].automaticWeight);
    EXPECT_TRUE(ReadWith({{"controls/1/automaticWeight", ""}}).controls[1].automaticWeight);
    EXPECT_EQ(ReadWith({{"projection/zoneWidth", "0"}}).projection.zoneWidth, 3);
    EXPECT_FALSE(ReadWith({{"projectionPlanes/requestedPlanes", "1"}}).projectionPlanes.multiple);
    EXPECT_EQ(ReadWith({{"projectionPlanes/multiple", "false"}}).projectionPlanes.requestedPlanes,
              1u);
}

TEST(ProjectDocument, ComputedTargetsAreFoundInDocumentsThatDoNotMarkThem)
{
    JqTest::SimulatedNetwork network;
    Project& project = network.project;
    project.projection = MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"computed", "typed height", "typed", "imported"}) {
        ControlPoint& control = network.AddTarget("P5");
        control.id = name;
        control.hasComputedPlace = control.hasComputedHeight = true;
    }
    const auto& [north, east, height] = project.controls[0].target;
    project.controls[1].target[2] = 25.125;
    project.controls[2].target = {std::round(north), std::round(east), std::round(height)};
    project.controls[3].originalFields = {"P5", "1", "2", "3", "4", "5", "6"};

    const QJsonObject marked = Written(project);
    EXPECT_TRUE(ProjectFromDocument(QJsonDocument(marked).toJson()) == project);
    QString text = QJsonDocument(marked).toJson();
    text.remove(QRegularExpression(R"-("(holdsChoices|target(Height)?Origin)": (true|1),)-"));
    const auto found = ProjectFromDocument(text.toUtf8());
    std::vector<std::pair<bool, bool>> computed;
    for (const ControlPoint& control : found.controls)
        computed.emplace_back(control.hasComputedPlace, control.hasComputedHeight);
    EXPECT_THAT(computed, testing::ElementsAre(std::pair(true, true), std::pair(true, false),
                                               std::pair(false, false), std::pair(false, false)));
    EXPECT_EQ(found.projection.forward.Type, HeightFittingType::Plane) << "nobody chose one";
}

TEST(ProjectDocument, PositionsThatHeldANetworkInOlderDocumentsStayKnown)
{
    JqTest::SimulatedNetwork network;
    for (const char* source : {"自由网", "三维约束", "三维约束（起算点取自自由网）"}) {
        ControlPoint& control = network.AddControl("P5", ControlPointUse::Weighted);
        control.id = source;
        control.automaticWeight = true;
        control.source = std::string(AddedControlSource) + source;
        control.hasComputedPosition = true;
    }
    const QByteArray own = QJsonDocument(Written(network.project)).toJson();
    EXPECT_TRUE(ProjectFromDocument(own) == network.project);
    const auto older =
        ProjectFromDocument(QByteArray(own).replace("\"followsNetwork\": true,", ""));
    EXPECT_FALSE(older.controls[0].HasKnownPosition());
    EXPECT_TRUE(older.controls[1].HasKnownPosition());
    EXPECT_FALSE(older.controls[2].HasKnownPosition());
}

TEST(ProjectDocument, OpensTheTextFilesOfTheFirstVersion)
{
    const QByteArray text = R"({"format":"VeZevoProject","version":1,"name":"","frame":" cgcs 2000",
        "epoch":"","hasReference":false,"referencePoint":"","referenceCoordinate":[0,0,0],
        "residualLimit":3,"baselines":[],"controls":[],"history":[]})";
    const JqTest::TempFolder folder;
    const auto open = [&](const QByteArray& bytes) {
        return ProjectFromJson(folder.write("old.vezevo", bytes).toStdString());
    };
    const auto read = open("\xEF\xBB\xBF" + text);
    ASSERT_TRUE(read.success) << read.message;
    EXPECT_EQ(ProjectToJson(read.project), ProjectToJson(Project()));
    EXPECT_EQ(open(text + "\xE4\xB8").message, "文件必须使用有效 UTF-8 编码");
    EXPECT_THAT(open(text.chopped(1)).message, testing::StartsWith("工程 JSON 无效："));
    QFile::resize(folder.path("old.vezevo"), (128 << 20) + 1);
    EXPECT_EQ(ProjectFromJson(folder.utf8Path("old.vezevo")).message,
              "首版单个文件不得超过 128 MiB");
}

TEST(NetworkTextFields, AreStrictAndExact)
{
    EXPECT_EQ(ParseFiniteDouble(" 1e3\t", "dX"), 1000);
    for (const char* text : {"", "1,5", "1 m", "nan", "inf", "1e999"})
        EXPECT_EQ(ErrorOf([&] { ParseFiniteDouble(text, "dX"); }), "dX 必须为有限数值") << text;
    EXPECT_EQ(ErrorOf([] { ParseBinaryFlag(" 1", "enabled"); }), "enabled 必须为 0 或 1");

    std::map<std::string, int> counts;
    EXPECT_EQ(MakeUniqueBaselineId(counts, "A", "B"), "A-B");
    EXPECT_EQ(MakeUniqueBaselineId(counts, "B", "A"), "B-A");
    EXPECT_EQ(MakeUniqueBaselineId(counts, "A", "B"), "A-B#2");

    std::string lines;
    AppendNameValueLine(lines, "Km", 0.1);
    AppendNameValueLine(lines, "Ra", 1e-7);
    EXPECT_EQ(lines, "Km,0.10000000000000001\nRa,9.9999999999999995e-08\n");
}
