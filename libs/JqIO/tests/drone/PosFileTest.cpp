#include "TestFiles.h"
#include "drone/DroneFiles.h"
#include "drone/PosFields.h"
#include "drone/PosFileReader.h"
#include "files/TextFile.h"

#include <gmock/gmock.h>

namespace {

using namespace JqIO;
using namespace JqTest;

auto Read(const QByteArray& bytes)
{
    return ParsePosFile(TempFolder().write("a.txt", bytes));
}

TEST(PosFile, ReadsEveryEncodingIntoSortedGpsTime)
{
    const QByteArray text = PosHeader("架次:1 ", "* 时间(utc)").replace("点名:", "点名：") +
                            PosLine(2.25, "宽巷固定解").replace(",R1", " \tR1") + "% note\r\n\r\n" +
                            PosLine(1, "浮动").replace('-', '/') + PosLine(3, "伪距") +
                            PosLine(4, "无效");
    constexpr double day = 8884 * 86400.;
    for (const QByteArray& bytes : {text, "\xEF\xBB\xBF" + text, EncodeGbk(text)}) {
        const auto pos = Read(bytes);
        EXPECT_EQ(pos.message, "");
        EXPECT_EQ(pos.pointName, "架次:1");
        using testing::FieldsAre;
        EXPECT_THAT(pos.epochs, testing::ElementsAre(FieldsAre(day + 19, 30.5, 114.25, 1, 2),
                                                     FieldsAre(day + 20.25, 30.5, 114.25, 2.25, 1),
                                                     FieldsAre(day + 21, 30.5, 114.25, 3, 3),
                                                     FieldsAre(day + 22, 30.5, 114.25, 4, -1)));
    }
    EXPECT_EQ(Read(PosHeader("A", "GPS时间") + PosLine(1)).epochs.at(0).time, day + 1);
}

TEST(PosFile, OneFaultRejectsTheFileAndNamesTheLine)
{
    const auto withBadLine = [](const char* good, const char* bad) {
        return PosHeader("A") + PosLine(1) + PosLine(2).replace(good, bad);
    };
    const char* unclearTitle = "第4行：POS时间制无法识别，请使用明确的UTC或GPS/GPST表头";
    const std::pair<QByteArray, const char*> cases[] = {
        {"", "第3行：POS点名为空或格式无效"},
        {PosHeader(" ") + PosLine(1), "第3行：POS点名为空或格式无效"},
        {EncodeGbk(PosHeader("A") + PosLine(1)) + "\x81\x20", "POS文件编码无效，要求UTF-8或GBK"},
        {"%\xFF\n" + PosHeader("A"), "POS文件编码无效，要求UTF-8或GBK"},
        {"2024\nb\nc:A\nGPST,x\n", "POS时间制无法识别，未找到UTC或GPS/GPST列标题"},
        {PosHeader("A", "UTC/GPST"), unclearTitle},
        {PosHeader("A", "GPSTIME"), unclearTitle},
        {PosHeader("A", "TIME,UTC"), unclearTitle},
        {PosHeader("A"), "POS文件中没有有效数据行"},
        {withBadLine(",R1", ""),
         "第6行：POS字段数量为15，要求16列；仅支持时间与移动站之间省略逗号"},
        {withBadLine("04-28", "02-30"), "第6行：POS时间格式或日期无效"},
        {withBadLine("00:02.000", "00:60"), "第6行：POS时间格式或日期无效"},
        {withBadLine("02.000", "02."), "第6行：POS时间格式或日期无效"},
        {withBadLine("R1", " "), "第6行：POS移动站名为空"},
        {withBadLine("固定", "RTK"), "第6行：POS解算类型无法识别：RTK"},
        {withBadLine("0N", "0E"), "第6行：POS纬度格式或范围无效"},
        {withBadLine("114:", "180:"), "第6行：POS经度格式或范围无效"},
        {withBadLine("E,2.0000", "E,nan"), "第6行：POS大地高缺失或数值无效"},
    };
    for (const auto& [bytes, message] : cases) {
        const auto pos = Read(bytes);
        EXPECT_EQ(pos.message, message);
        EXPECT_TRUE(pos.epochs.empty());
    }
    EXPECT_THAT(ParsePosFile("/no/such/file").message, testing::StartsWith("POS文件无法读取："));
}

TEST(PosFile, ReadsAnglesInEveryNotation)
{
    const std::pair<QStringView, double> latitudes[] = {
        {u"30:15:36N", 30.26},   {u"30°15′36″S", -30.26},         {u"-30:15:36N", -30.26},
        {u"-30:15:36s", -30.26}, {u"+030 º 15 ' 36 \" n", 30.26}, {u"-0:0:0.036:N", -1e-5}};
    for (const auto& [text, degrees] : latitudes)
        EXPECT_NEAR(ParseHemisphereDms(text, true).value_or(99), degrees, 1e-13);
    EXPECT_EQ(ParseHemisphereDms(u"180:00:00W", false), -180);
    for (const QStringView text : {u"30:60:00N", u"30:00:60N", u"90:00:00.1N", u"30:15N",
                                   u"30:15:36", u"30:15:36Nx", u"30:15:036N", u""})
        EXPECT_FALSE(ParseHemisphereDms(text, true)) << text.toString().toStdString();
}

} // namespace
