#include "ErrorOf.h"
#include "TestFiles.h"
#include "gnss/EditedJson.h"
#include "gnss/store/AntennaLibraryFile.h"

#include <QJsonDocument>

#include <gtest/gtest.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

const AntennaModel Full{
    .id = "a",
    .name = "K5",
    .receiverAlias = "K5 Pro",
    .source = "检定证书",
    .antex = "K5 NONE",
    .manufacturer = "甲厂",
    .bottomToPhaseCenter = 0.0815,
    .bottomToArp = -0.002,
    .slantToArp = -0.03,
    .slantRadius = 0.13,
    .frequencies = {{"G01", {1, 2, 3, 0, 5, std::vector<double>(19, 0.5)}}},
    .bottomFrequencyOffsets = {{"L1", {0.001, 0.002, 0.08}}, {"L2", {0, 0, 0.075}}}};

} // namespace

TEST(AntennaLibrary, ChecksTheFullForm)
{
    EXPECT_EQ(AntennaFromJson(AntennaToJson(Full)), Full);
    const struct {
        const char* path;
        QJsonValue value;
        const char* message;
    } cases[] = {
        {"name", " ", "天线型号与标识不能为空"},
        {"bottomToArp", QJsonValue::Null, "天线库数值格式错误"},
        {"slantRadius", -0.1, "量测点半径不能为负数"},
        {"frequencies", QJsonValue::Undefined, "天线频率表格式错误"},
        {"frequencies/X01", QJsonObject(), "ANTEX 频率编号错误"},
        {"frequencies/G01/zenithStep", 0, "ANTEX 天顶距网格无效"},
        {"frequencies/G01/zenithStart", 5, "ANTEX PCV 网格超出范围"},
        {"bottomFrequencyOffsets/L2", QJsonValue::Undefined, "底部频段偏移需完整提供 L1/L2"},
        {"bottomFrequencyOffsets/L2/down", 1, "底部频段偏移字段错误"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ErrorOf([&] {
                      AntennaFromJson(Edited(AntennaToJson(Full), c.path, c.value).toObject());
                  }),
                  c.message)
            << c.path;
}

TEST(AntennaLibrary, RefusesAHandEditedFileWithAMistake)
{
    const std::pair<QByteArray, const char*> cases[] = {
        {R"({"antennas":[)", "antennas.json 格式错误，请检查 JSON"},
        {R"({"antennas":[],"note":1})", "天线库应包含 antennas 数组"},
        {R"({"antennas":[1]})", "天线条目必须为对象"},
        {R"({"antennas":[{"manufacturer":"a","Model":"b"}]})", "天线条目包含未知字段，请检查拼写"},
        {R"({"antennas":[{"manufacturer":"a","model":5}]})", "厂商和天线型号必须为文本"},
        {R"({"antennas":[{"manufacturer":"a","model":"b","slantRadius":-1}]})",
         "斜高半径不能为负数"},
        {R"({"antennas":[{"manufacturer":"a","model":"b"},{"manufacturer":" A ","model":"B"}]})",
         "同一厂商下天线型号重复"},
        {QByteArray(8 << 20, ' '), "天线库文件过大"},
    };
    const JqTest::TempFolder folder;
    for (const auto& c : cases)
        EXPECT_EQ(
            ErrorOf([&] { ReadAntennaFile(folder.write("antennas.json", c.first).toStdString()); }),
            c.second);
}

TEST(AntennaLibrary, TakesDefaultOffsetsOnlyForTheSameGeometry)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("new/antennas.json");
    EXPECT_TRUE(ReadAntennaFile(path).empty());
    EXPECT_EQ(AntennaLibraryVersion(path), "missing");
    SaveAntennaFile(folder.utf8Path("new/antennas.defaults.json"), {Full});

    AntennaModel own = Full;
    own.bottomFrequencyOffsets.clear();
    SaveAntennaFile(path, {own});
    EXPECT_EQ(ReadAntennaFile(path).at(0).bottomFrequencyOffsets, Full.bottomFrequencyOffsets);
    EXPECT_EQ(ReadAntennaFile(path).at(0).id,
              "2759ee07d7a65b79f66a7df6"); // printf '甲厂\nk5' | sha256sum
    const std::string version = AntennaLibraryVersion(path);

    own.bottomToPhaseCenter = -0.1;
    EXPECT_EQ(ErrorOf([&] { SaveAntennaFile(path, {own}); }), "H0 必须为非负有限数值");
    EXPECT_EQ(AntennaLibraryVersion(path), version);

    own.bottomToPhaseCenter.reset();
    SaveAntennaFile(path, {own});
    EXPECT_NE(AntennaLibraryVersion(path), version);
    EXPECT_TRUE(ReadAntennaFile(path).at(0).bottomFrequencyOffsets.empty());
}
