#include "ObservationReading.h"
#include "gnss/RawFileMaker.h"

using namespace JqDomain::Gnss;
using namespace RawFileMaker;

namespace {

QByteArray Damaged(QByteArray bytes, int offset)
{
    ++bytes.data()[offset];
    return bytes;
}

} // namespace

TEST(GnsFile, ReadsHeaderEpochsAndSignalsOfBothFramings)
{
    const auto file = ReadObservations(
        "any.dat", GnsHeader() + "noise\xAA\x44" + Epoch(Native, 500, {}) +
                       Epoch(Native, 1000, {Signal(0, 9, true), Signal(4, 4), Signal(2, 0)}) +
                       Frame(Oem, 7, 1000, "orbit") + Epoch(Oem, 6000, {Signal(0, 9, true)}) +
                       Frame(Native, 43, 6100, "other") +
                       Frame(Oem, 140, 6200, Records({Signal(3, 1), Signal(4, 0)}, 24, 0)) +
                       Epoch(Oem, 8000));
    EXPECT_EQ(file.version, "GNS FILE4");
    EXPECT_EQ(std::tie(file.station, file.receiver, file.receiverSerial, file.antenna),
              std::tuple("GP-01", "V90", "12345678", "ANT-1"));
    EXPECT_EQ(file.measuredHeight, 1.523);
    EXPECT_TRUE(file.hasPosition && file.hasMeasuredHeight && !file.hasAntennaDelta);
    EXPECT_NEAR(file.position[0], -2248562.1597, 1e-3);
    EXPECT_NEAR(file.position[1], 5050353.2992, 1e-3);
    EXPECT_NEAR(file.position[2], 3170398.7353, 1e-3);
    EXPECT_EQ(std::tie(file.startGps, file.endGps, file.interval),
              std::tuple(WeekStart + 1, WeekStart + 8, 0.2));
    EXPECT_EQ(file.signalTypes, "C2I E1B G1C G2S G2W 未识别信号(2/0) ");
    EXPECT_EQ(file.importWarnings, std::vector<std::string>{"暂不支持的信号未导入：SBAS 0"});
    EXPECT_EQ(file.navigation, std::vector{file.path});
    EXPECT_EQ(file.originalHeader,
              "GNS 原始文件头（Base64）：" + GnsHeader().toBase64().toStdString());

    const auto farAway = ReadObservations("a.gns", With(GnsHeader(), 98, 3.2) + Epoch(Oem, 0));
    EXPECT_FALSE(farAway.hasPosition);
    EXPECT_TRUE(farAway.navigation.empty());
}

TEST(GnsFile, FallsBackOnTheFileNameForTheStation)
{
    const QByteArray epoch = Epoch(Native, 0);
    EXPECT_EQ(ReadObservations("A0011234.gns", GnsHeader('2') + epoch).station, "A001");
    EXPECT_EQ(ReadObservations("A00112345.gns", GnsHeader('2') + epoch).station, "A00112345");
    EXPECT_EQ(ReadObservations("BASE.gns", GnsHeader('4', "A B") + epoch).station, "BASE");
}

TEST(GnsFile, ForgivesALastFrameCutAnywhere)
{
    for (const Framing framing : {Native, Oem}) {
        const QByteArray last = Epoch(framing, 2000);
        for (int kept = 1; kept < last.size(); ++kept) {
            const auto file =
                ReadObservations("a.gns", GnsHeader() + Epoch(framing, 1000) + last.left(kept));
            EXPECT_EQ(file.endGps, WeekStart + 1);
            EXPECT_NE(file.originalHeader.find("\nGNS 末尾不完整帧已忽略"), std::string::npos);
        }
    }
}

TEST(GnsFile, SaysWhatIsWrong)
{
    const QByteArray header = GnsHeader(), epoch = Epoch(Oem, 1000);
    const std::pair<QByteArray, const char*> cases[] = {
        {header.chopped(1), "不支持的 GNS 文件头或版本"},
        {GnsHeader('3') + epoch, "不支持的 GNS 文件头或版本"},
        {Damaged(header, 29) + epoch, "不支持的 GNS 文件头或版本"},
        {Damaged(header, 160) + epoch, "GNS 接收机型号标识无效"},
        {With(header, 130, 65535) + epoch, ""},
        {With(header, 130, 65536) + epoch, "GNS 原始量高超出已支持范围"},
        {header + "noise", "GNS 内没有可用原始观测"},
        {header + epoch.left(27), "GNS 帧头无效或截断"},
        {header + epoch + Damaged(epoch, 3), "GNS 帧头无效或截断"},
        {header + epoch.chopped(1), "GNS 数据帧被截断"},
        {header + epoch + 'x' + Epoch(Oem, 2000), "GNS 报文区出现未识别记录"},
        {header + epoch + Damaged(Epoch(Oem, 2000), 40), "GNS 数据帧 CRC 校验失败"},
        {header + Epoch(Oem, 604800000), "GNS 报文时间无效"},
        {header + Frame(Oem, 43, 0, Records({0}, 40, 0)), "GNS 观测帧长度无效"},
        {header + Frame(Oem, 140, 0, Records(std::vector(2049, 0u), 24, 0)), "GNS 观测帧长度无效"},
        {header + epoch + epoch, "GNS 观测历元未严格递增"},
    };
    for (const auto& [bytes, message] : cases)
        EXPECT_EQ(ObservationError("a.gns", bytes), message);
}

TEST(HcnFile, ReadsNativeFramesAndOccupations)
{
    const auto file = ReadObservations(
        "any.dat",
        HcnHeader("MARKER NAME: old\nMARKER NAME: \xBB\xF9\xD7\xBC\xD5\xBE\nREC TYPE: CHC X13Air\n"
                  "REC VERS: 1.4.3\nREC #: 42\nANT TYPE: Unknown\nX: 6371000\nY: -1.5\nZ: +2\n"
                  "AntHigh: 1.8\nMeasuredTo: 1\n",
                  "1.00") +
            Epoch(Native, 10000, {Signal(4, 13), Signal(0, 14), Signal(4, 8), Signal(4, 23)}) +
            PointStart(10, "点1 ") + PointHeight(10, 3, 1.5) +
            Frame(Native, 107, 11000, QByteArray(144, 0)) + PointRecord(9, -1, {}) +
            PointEnd(20, 10) + Epoch(Native, 15000) + PointStart(21, "%2") + PointHeight(21, 4, 2) +
            PointEnd(30, 8) + Epoch(Native, 30000));
    EXPECT_EQ(std::tie(file.version, file.station, file.receiverSerial, file.antenna),
              std::tuple("HCN 1.0", "基准站", "42", ""));
    EXPECT_EQ(file.position, (Triple{6371000, -1.5, 2}));
    EXPECT_TRUE(file.hasPosition && file.hasMeasuredHeight);
    EXPECT_EQ(file.measuredHeight, 1.8);
    EXPECT_EQ(std::tie(file.startGps, file.endGps, file.interval),
              std::tuple(WeekStart + 10, WeekStart + 30, 5.0));
    EXPECT_EQ(file.signalTypes, "C7Z G1C G5X ");
    EXPECT_EQ(file.navigation, std::vector{file.path});

    ASSERT_EQ(file.occupations.size(), 2u);
    EXPECT_EQ(file.occupations[0],
              (ObservationOccupation{.station = "点1",
                                     .measurementMethod = "底部高（HCN 点记录代码=3）",
                                     .startGps = WeekStart + 10,
                                     .endGps = WeekStart + 20,
                                     .measuredHeight = 1.5,
                                     .hasMeasuredHeight = true}));
    EXPECT_EQ(file.occupations[1].measurementMethod, "斜高（HCN 点记录代码=4）");
    EXPECT_EQ(file.importWarnings,
              (std::vector<std::string>{"暂不支持的信号未导入：BDS 23、C1P",
                                        "测点 %2（开始 UTC 2024-04-28T00:00:03Z）：记录时长 8 秒，"
                                        "起止时间相差 9.000 秒；采用起止时间。"}));
    EXPECT_EQ(file.status, "已读取；待确认 ARP 高；有导入提示");
}

TEST(HcnFile, PassesOverWhatItDoesNotKnowBetweenOemFrames)
{
    const auto file = ReadObservations(
        "base.HCN", HcnHeader("X: 0\nY: 0\nZ: 0\n") + Epoch(Oem, 1000, {Signal(0, 16)}) +
                        "<OK\r\n" + PointStart(1) + Frame(Oem, 12, 1500, "x") +
                        Frame(Oem, 7, 1500, "x") + PointEnd(2, 1) + Epoch(Oem, 2000) + "\xAA\x44");
    EXPECT_EQ(file.station, "base");
    EXPECT_EQ(file.signalTypes, "G1C 未解码扩展信号(0/16) ");
    EXPECT_EQ(file.occupations.size(), 1u);
    EXPECT_TRUE(file.navigation.empty());
    EXPECT_FALSE(file.hasPosition || file.hasMeasuredHeight);
    EXPECT_TRUE(file.status.starts_with("已读取 OEM 观测"));
}

TEST(HcnFile, TrustsMethodCodesOnlyOfKnownFirmware)
{
    const QByteArray air = "REC TYPE: CHC X13Air\nREC VERS: 1.4.3\n";
    const struct {
        QByteArray lines;
        const char* ofFile;
        const char* ofCode3;
    } cases[] = {
        {air + "MeasuredTo: 3", "斜高（HCN MeasureTo=3）", "未确认"},
        {air + "MeasuredTo: 1\nMeasuredTo: 3", "斜高（HCN MeasureTo=3）", "底部高"},
        {air + "MeasuredTo:\nMeasureTo: 1", "未确认量高方式（HCN MeasureTo=）", "底部高"},
        {"REC TYPE: CHC X13Air\nREC VERS: 1.4.2\nMeasuredTo: 1",
         "未确认量高方式（HCN MeasureTo=1）", "未确认"},
        {"REC TYPE: chc m9\nREC VERS: 1.2.4\nMeasureTo: 1", "底部高（HCN MeasureTo=1）", "未确认"},
        {"Model: chc x13air\nREC VERS: 1.4.3\nMeasureTo: 1", "未确认量高方式（HCN MeasureTo=1）",
         "底部高"},
    };
    for (const auto& c : cases) {
        const auto file =
            ReadObservations("a.hcn", HcnHeader(c.lines) + Epoch(Native, 1000) + PointStart(1) +
                                          PointHeight(1, 3, 2) + PointEnd(1, 0));
        EXPECT_EQ(file.measurementMethod, c.ofFile);
        EXPECT_TRUE(file.occupations.at(0).measurementMethod.starts_with(c.ofCode3))
            << c.lines.constData();
    }
}

TEST(HcnFile, SaysWhatIsWrong)
{
    const QByteArray native = HcnHeader() + Epoch(Native, 1000) + Epoch(Native, 9000);
    const QByteArray oem = HcnHeader() + Epoch(Oem, 1000);
    const QByteArray started = native + PointStart(2);
    const QByteArray next = Epoch(Native, 10000), nextOem = Epoch(Oem, 2000);
    const std::pair<QByteArray, const char*> cases[] = {
        {HcnHeader({}, "2.0") + next, "不支持的 HCN 文件头或版本"},
        {HcnHeader().chopped(1), "不支持的 HCN 文件头或版本"},
        {HcnHeader("X: east") + next, "HCN 文件头数值无效：X"},
        {HcnHeader("AntHigh:") + next, "HCN 文件头数值无效：AntHigh"},
        {HcnHeader("AntHigh: -1") + next, "HCN 量高不能为负数"},
        {HcnHeader(), "HCN 内没有可用观测历元"},
        {oem + nextOem.left(20), "HCN OEM 帧头无效"},
        {oem + nextOem.chopped(1), "HCN OEM 帧被截断"},
        {oem + Damaged(nextOem, 40), "HCN OEM 帧 CRC 校验失败"},
        {oem + Epoch(Oem, 604800000), "HCN OEM 时间无效"},
        {oem + Frame(Oem, 43, 2000, "x"), "HCN OEM 观测帧长度无效"},
        {native + 'x' + next, "HCN 帧头损坏或不是已支持的接收机数据格式"},
        {native + next.chopped(1), "HCN 数据帧被截断"},
        {native + Damaged(next, 40), "HCN 数据帧 CRC 校验失败"},
        {native + WithCrc(With(next.chopped(4), 9, '\xC9')), "HCN 历元时间无效"},
        {native + Frame(Native, 12, 10000, "x"), "HCN 观测帧长度无效"},
        {native + Frame(Native, 110, 10000, QByteArray(220, 0)), "HCN 星历帧长度无效"},
        {native + Frame(Native, 45, 10000, {}), "HCN 含尚未支持的消息：45"},
        {native + Epoch(Native, 9000), "HCN 观测历元未严格递增"},
        {native + PointStart(2).left(3), "HCN 点记录被截断"},
        {started.chopped(1), "HCN 点记录长度无效"},
        {native + Damaged(PointStart(2), 20), "HCN 点记录校验失败"},
        {native + PointStart(604800), "HCN 点记录时间无效"},
        {native + PointRecord(6, 2, "\x03P1"), "HCN 点名长度无效"},
        {native + PointStart(2, "  "), "HCN 点名为空"},
        {started + PointHeight(2.5, 1, 2), "HCN 点天线高没有匹配的占测记录"},
        {started + PointHeight(2, 1, -2), "HCN 点天线高无效"},
        {started + PointRecord(12, 2,
                               "\x01"
                               "ab"),
         "HCN 字段被截断"},
        {started + PointEnd(1, 0), "HCN 点占测时段不完整"},
        {started + PointEnd(10, 8), "HCN 点占测超出观测时段"},
        {started + PointStart(3) + PointEnd(4, 1), "HCN 点记录缺少结束标记"},
        {started, "HCN 点记录缺少结束标记"},
    };
    for (const auto& [bytes, message] : cases)
        EXPECT_EQ(ObservationError("a.hcn", bytes), message);
}

TEST(RawFile, FramesMayLieAcrossBuffersAndReadingCanBeCanceled)
{
    QByteArray frames;
    for (int second = 1; second <= 300; ++second)
        frames += Epoch(Native, second * 1000, std::vector(60, Signal(0, 0)));
    const JqTest::TempFolder folder;
    for (const QByteArray& header : {GnsHeader(), HcnHeader()}) {
        const std::string path = folder.write("a", header + frames).toStdString();
        ObservationFile record;
        int percent = 0;
        const auto readUpTo = [&](int limit) {
            (void)JqIO::Gnss::ReadObservationFile(
                path, record, [&] { return percent > limit; }, "known",
                [&](int now) { percent = now; });
        };
        EXPECT_EQ(ErrorOf([&] { readUpTo(49); }), "导入已取消");
        EXPECT_EQ(percent, 50);
        readUpTo(100);
        EXPECT_EQ(percent, 100);
        EXPECT_EQ(record.endGps, WeekStart + 300);
    }
}
