#include "ObservationReading.h"
#include "gnss/observations/FileCursor.h"

#include <QCryptographicHash>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

constexpr double May1 = 1714521600; // date -u -d 2024-05-01 +%s

QByteArray Line(const QByteArray& content, const QByteArray& label)
{
    return content.leftJustified(60) + label + "\r\n";
}

QByteArray FirstLine(const QByteArray& version, char type = 'O', char system = 'M')
{
    return Line(version.rightJustified(9).leftJustified(20) + type + QByteArray(19, ' ') + system,
                "RINEX VERSION / TYPE");
}

const QByteArray End = Line("", "END OF HEADER");
const QByteArray Header = FirstLine("3.04") + End;

QByteArray Epoch(int minute)
{
    return "> 2024 05 01 00 " + QByteArray::number(minute).rightJustified(2, '0') +
           "  0.0000000  0  1\r\nG05  21000000.123   110000000.456\r\n";
}

QByteArray Event(int flag, const QByteArray& lines = {})
{
    return '>' + QByteArray(30, ' ') + QByteArray::number(flag) +
           QByteArray::number(lines.count('\n')).rightJustified(3) + "\r\n" + lines;
}

} // namespace

TEST(RinexFile, ReadsHeaderAndPeriodOfVersion3)
{
    const QByteArray header =
        FirstLine("3.04") + Line("GP01", "MARKER NAME") +
        Line("5001                MODEL X             1.0", "REC # / TYPE / VERS") +
        Line("77                  ANT-1           NONE", "ANT # / TYPE") +
        Line(" -2248562.1597  5050353.2992  3170398.7353", "APPROX POSITION XYZ") +
        Line("        1.2000        0.4000        0.3000", "ANTENNA: DELTA H/E/N") +
        Line("G    2 C1C L1C", "SYS / # / OBS TYPES") +
        Line("C    2 C2I L2I", "SYS / # / OBS TYPES") + Line("    60.000", "INTERVAL") + End;
    const QByteArray noSatellites = "> 2024 05 01 09 00  0.0000000  0  0\r\n";
    const QByteArray cycleSlips = "> 2024 05 01 09 00  0.0000000  6  1\r\nG05\r\n";
    const QByteArray mark = "\xEF\xBB\xBF"; // of an editor
    const QByteArray bytes = mark + header + Epoch(2) + Epoch(1) + Event(4, Epoch(59)) + Epoch(5) +
                             Epoch(3) + noSatellites + cycleSlips;

    const ObservationFile file = ReadObservations("测站.24o", bytes);
    EXPECT_EQ(file.name, "测站.24o");
    EXPECT_EQ(file.station, "GP01");
    EXPECT_EQ(file.version, "3.04");
    EXPECT_EQ(file.receiverSerial, "5001");
    EXPECT_EQ(file.receiver, "MODEL X");
    EXPECT_EQ(file.antenna, "ANT-1           NONE");
    EXPECT_EQ(file.position, (Triple{-2248562.1597, 5050353.2992, 3170398.7353}));
    EXPECT_EQ(file.antennaDelta, (Triple{0.4, 0.3, 1.2}));
    EXPECT_DOUBLE_EQ(file.measuredHeight, 1.3);
    EXPECT_TRUE(file.hasPosition && file.hasAntennaDelta && file.hasMeasuredHeight);
    EXPECT_EQ(file.signalTypes, "G    2 C1C L1C\nC    2 C2I L2I\n");
    EXPECT_EQ(file.interval, 60);
    EXPECT_EQ(file.startGps, May1 + 60);
    EXPECT_EQ(file.endGps, May1 + 300);
    EXPECT_EQ(file.startUtc, "2024-05-01T00:00:42Z");
    EXPECT_EQ(file.endUtc, "2024-05-01T00:04:42Z");
    EXPECT_EQ(file.originalHeader, header.toStdString());
    EXPECT_EQ(file.status, "已读取");
    EXPECT_TRUE(file.importWarnings.empty());
    EXPECT_EQ(file.fingerprint,
              QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex().toStdString());
    EXPECT_EQ(file.id.size(), 36u);
    EXPECT_NE(file.id, ReadObservations("测站.24o", bytes).id);
}

TEST(RinexFile, AnOldMacEndsLinesWithACarriageReturn)
{
    const QByteArray text =
        FirstLine("3.04") + Line("GP01", "MARKER NAME") + End + Epoch(1) + Epoch(5);
    const ObservationFile file = ReadObservations("a.24o", QByteArray(text).replace("\r\n", "\r"));
    EXPECT_EQ(file.station, "GP01");
    EXPECT_EQ(file.startGps, May1 + 60);
    EXPECT_EQ(file.endGps, May1 + 300);
    EXPECT_TRUE(file.importWarnings.empty());
}

TEST(RinexFile, TellsVersion2EpochsFromObservations)
{
    const ObservationFile file = ReadObservations(
        "a.b.99o", FirstLine("2.1", 'O', 'G') + End + Line("", "") +
                       " 99 12 31 23 59 30.0000000  0  2G 3G 7\n"
                       "  55923622.160    24767686.375    43647388.2424   24767684.8224\n"
                       "                          .123 7\n"
                       "                            4  1\n"
                       " 05  1  1  0  0  0.0000000  0  1 is only a comment          COMMENT\n"
                       " 00  1  1  0  0 60.5000000  1  1G 3");
    EXPECT_EQ(file.version, "2.10");
    EXPECT_EQ(file.startGps, 946684800 - 30);
    EXPECT_EQ(file.endGps, 946684800 + 60.5);
    EXPECT_EQ(file.station, "a.b");
    EXPECT_EQ(file.status, "缺少近似坐标");
    EXPECT_EQ(file.importWarnings, std::vector<std::string>{"文件末尾被截断，可能未完整复制"});
}

TEST(RinexFile, EpochsTellTheIntervalThatTheHeaderDoesNot)
{
    const QByteArray drifting = "> 2024 05 01 00 06 59.9980000  0  1\r\nG05  21000000.123\r\n";
    const QByteArray epochs =
        Epoch(1) + Epoch(2) + Epoch(3) + Epoch(3) + Epoch(6) + drifting + Epoch(9);
    for (const auto& [header, interval] : {std::pair(QByteArray(), 60.),
                                           {Line("     0.000", "INTERVAL"), 60.},
                                           {Line("    30.000", "INTERVAL"), 30.}})
        EXPECT_EQ(ReadObservations("a.24o", FirstLine("3.04") + header + End + epochs).interval,
                  interval);
    EXPECT_EQ(ReadObservations("a.24o", Header + Epoch(1)).interval, 0);
}

TEST(RinexFile, OnlyACutLineIsCalledCut)
{
    const QByteArray epoch = "> 2024 05 01 00 00  0.0000000  0  2\n"
                             "G05  21000000.123 7 110355000.12306\n"
                             "G07  22000000.456 6 115610000.456";
    const auto isCalledCut = [&](const QByteArray& rows) {
        return !ReadObservations("a.24o", FirstLine("3.04") + End + rows).importWarnings.empty();
    };
    for (const char* end : {"", "\n", "07", " 7   ", "\r"})
        EXPECT_FALSE(isCalledCut(epoch + end)) << '"' << end << '"';
    for (const int missing : {1, 5, 12, 34})
        EXPECT_TRUE(isCalledCut(epoch.chopped(missing))) << missing;
}

TEST(RinexFile, BringsEpochsToGpsTime)
{
    const struct {
        char system;
        const char* named;
        double offset;
    } cases[] = {{'M', "", 0}, {'C', "", 14}, {'R', "", 18}, {'C', "GAL", 0}, {'M', "BDT", 14}};
    for (const auto& c : cases) {
        const QByteArray bytes = FirstLine("3.05", 'O', c.system) +
                                 Line(QByteArray(48, ' ') + c.named, "TIME OF FIRST OBS") + End +
                                 Epoch(0);
        EXPECT_EQ(ReadObservations("a.obs", bytes).startGps, May1 + c.offset)
            << c.system << c.named;
    }
}

TEST(RinexFile, DecodesChineseStationNamesButKeepsTheHeader)
{
    // The last byte of 堠 is 0xA0 in UTF-8: a no-break space to whoever trims Latin-1.
    const std::pair<QByteArray, const char*> cases[] = {{"\xBB\xF9\xD7\xBC\xD5\xBE", "基准站"},
                                                        {"石堠", "石堠"}};
    for (const auto& [bytes, name] : cases) {
        const QByteArray header = FirstLine("3.04") + Line(bytes, "MARKER NAME") + End;
        const auto file = ReadObservations(
            "a.obs", header + Event(3, Line(bytes + '2', "MARKER NAME")) + Epoch(0));
        EXPECT_EQ(file.station, name);
        EXPECT_EQ(file.occupations.at(0).station, name + std::string("2"));
        EXPECT_EQ(file.originalHeader, QString::fromLatin1(header).toStdString());
    }
}

TEST(RinexFile, FindsOccupationsWhateverTheOrderOfTheirEpochs)
{
    const auto file = ReadObservations(
        "a.obs", FirstLine("3.04") + Line("1.8 0 0", "ANTENNA: DELTA H/E/N") + End + Epoch(0) +
                     Event(3, Line("P1", "MARKER NAME") + Line("2 0 0", "ANTENNA: DELTA H/E/N") +
                                  Line("6371000 0 0", "APPROX POSITION XYZ")) +
                     Epoch(3) + Epoch(1) + Epoch(2) + Event(2) + Epoch(4) +
                     Event(3, Line("P2", "MARKER NAME")) + Event(4, Line("X", "MARKER NAME")) +
                     Epoch(5));
    ASSERT_EQ(file.occupations.size(), 2u);
    const auto &first = file.occupations[0], &second = file.occupations[1];
    EXPECT_EQ(std::tie(first.station, first.startGps, first.endGps, first.measuredHeight),
              std::tuple("P1", May1 + 60, May1 + 180, 2.0));
    EXPECT_EQ(std::tie(second.station, second.startGps, second.endGps, second.measuredHeight),
              std::tuple("P2", May1 + 300, May1 + 300, 1.8));
    EXPECT_TRUE(first.hasPosition);
    EXPECT_FALSE(second.hasPosition);
    EXPECT_EQ(file.measuredHeight, 1.8);
}

TEST(RinexFile, SaysWhatIsWrong)
{
    const auto withLine = [](const char* content, const char* label) {
        return FirstLine("3.04") + Line(content, label) + End + Epoch(0);
    };
    const QByteArray point = Event(3, Line("P1", "MARKER NAME"));
    const std::pair<QByteArray, const char*> cases[] = {
        {"", "文件是空的，请重新复制或下载"},
        {"\n", "当前支持未压缩 RINEX 观测与导航文件"},
        {Line("3.0", "CRINEX VERS   / TYPE") + Header, "当前支持未压缩 RINEX 观测与导航文件"},
        {FirstLine("4.00") + End, "当前支持 RINEX 2.x、3.x，建议使用 3.04"},
        {FirstLine("2.11", 'M'), "文件不是 RINEX 观测或导航文件"},
        {FirstLine("3.04") + Epoch(0), "缺少 RINEX 文件头结束标记"},
        {FirstLine("3.04") + QByteArray(100000, '\n') + End, "RINEX 文件头过长"},
        {withLine("1 2", "APPROX POSITION XYZ"), "RINEX 坐标或天线偏心字段不完整"},
        {withLine("1 nan 3", "APPROX POSITION XYZ"), "RINEX 坐标或天线偏心无效"},
        {withLine("1e200 0 0", "ANTENNA: DELTA H/E/N"), "RINEX 天线高超出有效范围"},
        {Header, "文件内没有可用观测历元"},
        {Header + "> 2024 05 01 00 00             0  1\n", "RINEX 历元字段不完整"},
        {Header + "> 2024 02 30 00 00  0.0000000  0  1\n", "RINEX 历元时间无效"},
        {Header + "> 2024 05 01 00 00 61.0000000  0  1\n", "RINEX 历元时间无效"},
        {Header + "> 1024 05 01 00 00  0.0000000  0  1\n", "RINEX 历元时间无效"},
        {Header + Epoch(0) + Event(4, "a\nb\n").chopped(2), "RINEX 特殊事件记录被截断"},
        {Header + Event(3) + Epoch(0), "记录点点名为空"},
        {Header + point + point + Epoch(0), "记录点内没有观测历元"},
        {Header + Event(3, Line("1", "ANTENNA: DELTA H/E/N")), "记录点坐标或天线高不完整"},
        {Header + Event(3, Line("1e200 0 0", "ANTENNA: DELTA H/E/N")), "记录点坐标或天线高无效"},
    };
    for (const auto& [bytes, message] : cases)
        EXPECT_EQ(ObservationError("a.obs", bytes), message) << bytes.left(300).constData();
    EXPECT_EQ(ObservationError("a.GNS", Header + Epoch(0)), "不支持的 GNS 文件头或版本");
}

TEST(RinexFile, OnlySuccessTouchesTheRecord)
{
    const JqTest::TempFolder folder;
    const ObservationFile before{.station = "kept"};
    ObservationFile record = before;
    for (const char type : {'N', 'G'})
        EXPECT_FALSE(
            ReadObservationFile(folder.write("a", FirstLine("2.11", type)).toStdString(), record));
    const std::string error =
        ErrorOf([&] { (void)ReadObservationFile(folder.utf8Path("missing"), record); });
    EXPECT_TRUE(error.starts_with("无法读取观测文件：") && !error.ends_with("：")) << error;
    EXPECT_EQ(record, before);
}

TEST(RinexFile, LargeFilesReportProgressAndCanBeCanceled)
{
    // The tail of the long line would be an epoch if it were taken for a line of its own.
    const QByteArray longLine = QByteArray(FileCursor::BufferSize, 'x') + Epoch(59);
    const QByteArray bytes =
        Header + Epoch(1).repeated(20000) + longLine + Epoch(1).repeated(20000) + Epoch(2);
    const JqTest::TempFolder folder;
    const std::string path = folder.write("a.obs", bytes).toStdString();

    ObservationFile record;
    std::vector<int> percents;
    ASSERT_TRUE(
        ReadObservationFile(path, record, {}, "abc", [&](int p) { percents.push_back(p); }));
    EXPECT_EQ(record.fingerprint, "abc");
    EXPECT_EQ(std::pair(record.startGps, record.endGps), std::pair(May1 + 60, May1 + 120));
    ASSERT_GT(percents.size(), 50u);
    EXPECT_EQ(std::ranges::adjacent_find(percents, std::greater_equal()), percents.end());

    const auto always = [] { return true; };
    EXPECT_EQ(ErrorOf([&] { (void)ReadObservationFile(path, record, always, "abc"); }),
              "导入已取消");
    EXPECT_EQ(ErrorOf([&] { ComputeFileFingerprint(path, always); }), "导入已取消");
    EXPECT_EQ(ComputeFileFingerprint(path, {}, [&](int p) { percents = {p}; }),
              QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex().toStdString());
    EXPECT_EQ(percents.back(), 100);
    EXPECT_EQ(ComputeFileFingerprint(folder.utf8Path("missing")), "");
}
