#include "gnss/document/ProcessingDocument.h"

#include "EditedJson.h"
#include "ErrorOf.h"
#include "TestFiles.h"

#include <QJsonArray>
#include <QJsonDocument>

#include <gtest/gtest.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

/// A document with every member.
QJsonObject FullDocument()
{
    return QJsonDocument::fromJson(JqTest::ReadBytes(JqTest::DataPath("processing.json"))).object();
}

/// The full document with one member set to a JSON text, or removed for an empty one.
Project ReadWith(const QString& path, const QByteArray& json, std::vector<std::string> history = {})
{
    const QJsonValue replacement = QJsonDocument::fromJson('[' + json + ']').array().at(0);
    Project project;
    project.history = std::move(history);
    ReadProcessingDocument(Edited(FullDocument(), path, replacement).toObject(), project);
    return project;
}

QJsonObject Written(const Project& project)
{
    std::string text = "{";
    WriteProcessingDocument(JsonTextWriter(text), project);
    const auto document = QJsonDocument::fromJson(QByteArray::fromStdString(text + '}'));
    EXPECT_TRUE(document.isObject()) << text;
    return document.object();
}

} // namespace

TEST(ProcessingDocument, WritesBackEveryMemberThatItRead)
{
    Project project;
    ReadProcessingDocument(FullDocument(), project);
    EXPECT_EQ(QJsonDocument(Written(project)).toJson(), QJsonDocument(FullDocument()).toJson());

    const BaselineTask& task = project.tasks.at(0);
    EXPECT_EQ(task.result.id, "B1");
    EXPECT_EQ(task.result.from, "基准站");
    EXPECT_EQ(task.result.to, "P1");
    EXPECT_FALSE(task.result.enabled);
    EXPECT_EQ(task.result.observationStart, "from then");
    EXPECT_EQ(task.result.delta, (Triple{1234.5678901234567, -2, 3}));
    EXPECT_EQ(project.files.at(0).occupations.at(0).antennaDelta, (Triple{0.01, 0.02, 1.81}));
}

TEST(ProcessingDocument, LeavesOutWhatIsNotThereAndStaysAtVersion1)
{
    Project project;
    project.files.push_back({.id = "f", .station = "A", .startGps = 5, .endGps = 5});
    project.tasks.emplace_back().outputVersion = "of no key";
    const QJsonObject document = Written(project);
    EXPECT_EQ(document["version"], 1);
    for (const char* key : {"importWarnings", "antennaSnapshot", "antennaHeightReference",
                            "occupations", "recordPoint", "recordIndex"})
        EXPECT_TRUE(document["files"][0][key].isUndefined()) << key;
    for (const char* key : {"processingSettings", "outputKey", "outputVersion", "result"})
        EXPECT_TRUE(document["tasks"][0][key].isUndefined()) << key;

    Project read;
    ReadProcessingDocument({}, read);
    EXPECT_TRUE(read == Project());
    ReadProcessingDocument(document, read);
    project.tasks[0].outputVersion.clear();
    EXPECT_TRUE(read == project);
}

TEST(ProcessingDocument, MendsOlderAndOddMembers)
{
    EXPECT_EQ(ReadWith("files/0/mode", R"("静态")").files[0].mode, "动态");
    EXPECT_EQ(ReadWith("files/0/satelliteCounts/G", "7.5").files[0].satelliteCounts["G"], 0);
    EXPECT_EQ(ReadWith("tasks/0/state", R"("处理中")").tasks[0].state, "已取消");
    EXPECT_EQ(ReadWith("tasks/0/state", R"("排队中")").tasks[0].state, "已取消");
    EXPECT_EQ(ReadWith("tasks/0/solutionMode", R"("LC")").tasks[0].solutionMode, "auto");
    EXPECT_FALSE(ReadWith("tasks/0/processingEnabled", "").tasks[0].processingEnabled);
    EXPECT_TRUE(ReadWith("tasks/0/result/hasRatio", "").tasks[0].result.hasRatio);
    EXPECT_EQ(ReadWith("tasks/0/result/observationMode", "").tasks[0].result.observationMode,
              "Static");
    EXPECT_EQ(ReadWith("tasks/0/result/ppkBaseWarning", "").tasks[0].result.ppkBaseWarning,
              "基站坐标与其观测值相差约 27 m，请核对：a.26o");
    EXPECT_EQ(ReadWith("tasks/0/hasResult", "false").tasks[0].result, Baseline{.enabled = false});
    EXPECT_TRUE(ReadWith("tasks/0/processingSettings", "{}").tasks[0].hasOwnSettings);
    EXPECT_EQ(ReadWith("settings", "").processingSettings, ProcessingSettings());
    EXPECT_EQ(
        ReadWith("settings/options", R"({"ppk-engine":"dll"})").processingSettings.options.size(),
        21u);
    EXPECT_TRUE(ReadWith("settings/automaticSatelliteScreening", "false")
                    .processingSettings.automaticSatelliteScreening);
    EXPECT_EQ(ReadWith("navigationFiles", R"([1,"a"])").navigationFiles,
              (std::vector<std::string>{"", "a"}));
    EXPECT_EQ(ReadWith("drone/flights/0/photos/0/hasSourceCoordinate", "false")
                  .droneFlights[0]
                  .photos[0]
                  .sourceGeodetic,
              Triple());
}

TEST(ProcessingDocument, TheChangeLogTellsOfManualSwitchesOnlyInOlderDocuments)
{
    const auto isManual = [](const char* stored, const char* line) {
        return ReadWith("tasks/0/adjustmentManual", stored, {"x", line}).tasks[0].adjustmentManual;
    };
    EXPECT_TRUE(isManual("", "2024-05-01 停用基线：B1"));
    EXPECT_TRUE(isManual("", "启用基线：B1"));
    EXPECT_FALSE(isManual("", "停用基线：B10"));
    EXPECT_FALSE(isManual("false", "停用基线：B1"));
}

TEST(ProcessingDocument, RefusesWhatTheProgramCannotWorkWith)
{
    const QString selection = "tasks/0/observationSelections/0/";
    const QString photo = "drone/flights/0/photos/0/";
    const struct {
        QString path;
        const char* json;
        const char* message;
    } cases[] = {
        {"version", "3", "观测数据工程版本不支持"},
        {"version", "", "观测数据工程版本不支持"},
        {"files/0/position", "", "观测坐标字段不完整"},
        {"files/0/antennaDelta/2", R"("1")", "观测坐标必须为有限数值"},
        {"files/0/station", R"("")", "观测记录身份或时间无效"},
        {"files/0/startGps", "0", "观测记录身份或时间无效"},
        {"files/0/occupations/0/endGps", "1", "记录点身份或时间无效"},
        {"deletedTasks", "{}", "已删除基线记录格式无效"},
        {"deletedTasks/0/toFile", R"("f1")", "已删除基线身份或时段无效"},
        {"tasks/0/result", "", "观测坐标字段不完整"},
        {"tasks/0/result/ppkBaseGeodetic", "", "观测坐标字段不完整"},
        {"tasks/0/result/covariance", "[1,2,3,4,5]", "基线协方差不完整"},
        {"tasks/0/result/covariance/5", "null", "基线协方差无效"},
        {"tasks/0/result/segmentFixedCount", "3", "分段复核数据无效"},
        {"tasks/0/result/segmentMaximumDifferenceMeters", "-1", "分段复核数据无效"},
        {"tasks/0/observationSelections", "{}", "人工观测选择格式无效"},
        {selection + "enabled", "1", "人工观测选择格式无效"},
        {selection + "excluded", "[[1,2,3]]", "人工观测时段格式无效"},
        {selection + "excluded", "[[1000,2000]]", ""},
        {selection + "excluded", "[[1000,2000.001]]", "人工观测时段超出基线范围"},
        {selection + "excluded", "[[1010,1020],[1020,1030]]", "卫星剔除时段无效或重叠"},
        {selection + "excluded", "[[1020,1010]]", "卫星剔除时段无效或重叠"},
        {selection + "satellite", R"("120")", ""},
        {selection + "satellite", R"("J99")", ""},
        {selection + "satellite", R"("159")", "卫星编号无效或重复"},
        {selection + "satellite", R"("G00")", "卫星编号无效或重复"},
        {selection + "satellite", R"("g05")", "卫星编号无效或重复"},
        {selection + "satellite", R"("C21")", "卫星编号无效或重复"},
        {photo + "coordinate", "[1,2]", "照片坐标结构无效"},
        {photo + "coordinate/0", R"("x")", ""},
        {photo + "sourceCartesian", "[1,2,3,4]", "照片源坐标结构无效"},
        {"settings/engine", "", "基线处理模板版本不支持"},
        {"tasks/0/processingSettings/templateVersion", R"("2")", "基线处理模板版本不支持"},
        {"settings/options/pos1-elmask", "15", "不支持的基线处理参数"},
        {"settings/options/unknown", R"("1")", "不支持的基线处理参数"},
        {"settings/options/static-frequency", R"("l1")", "静态解算方式无效"},
        {"settings/options/ppk-engine", R"("DLL")", "PPK 引擎选项无效"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ErrorOf([&] { ReadWith(c.path, c.json); }), c.message)
            << qPrintable(c.path) << " = " << c.json;
}
