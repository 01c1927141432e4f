#include "gnss/observations/HcnFileReader.h"

#include "Errors.h"
#include "gnss/HcnHeader.h"
#include "gnss/observations/HcnPointRecords.h"
#include "gnss/observations/HeaderText.h"
#include "gnss/observations/RawFrames.h"
#include "gnss/observations/SiteFields.h"
#include "text/TextColumns.h"

namespace JqIO::Gnss {
namespace {

using JqAlgorithm::Gnss::HcnHeader;
using JqDomain::Gnss::ObservationFile;
using JqShared::FieldAs;

constexpr std::size_t HcnHeaderSize = 512;
constexpr char NativeTimeUnknown = '\xC9'; // in byte 9 of the frame header

double HcnHeaderNumber(const HcnHeader& header, const std::string& key)
{
    const auto number = FieldAs<double>(header.LastValue(key));
    Require(number.has_value(), "HCN 文件头数值无效：" + key);
    return *number;
}

void ReadPosition(const HcnHeader& header, ObservationFile& record)
{
    std::vector<double> xyz;
    for (const char* key : {"X", "Y", "Z"}) {
        if (!header.LastValue(key).empty())
            xyz.push_back(HcnHeaderNumber(header, key));
    }
    if (xyz.size() == 3)
        SetApproximatePosition(record, {xyz[0], xyz[1], xyz[2]});
}

void ReadAntennaHeight(const HcnHeader& header, ObservationFile& record)
{
    if (header.Has("AntHigh")) {
        record.measuredHeight = HcnHeaderNumber(header, "AntHigh");
        Require(record.measuredHeight >= 0, "HCN 量高不能为负数");
        record.hasMeasuredHeight = true;
    }
    // The meaning of the code differs between firmwares, and is known for these two.
    const std::string_view type = header.LastValue("REC TYPE");
    const std::string_view firmware = header.LastValue("REC VERS");
    const bool confirmed =
        (type == "CHC X13Air" && firmware == "1.4.3") ||
        (JqAlgorithm::Gnss::CompactModelName(type) == "CHCM9" && firmware == "1.2.4");
    const std::string_view code =
        header.LastValue(header.Has("MeasuredTo") ? "MeasuredTo" : "MeasureTo");
    std::string method = "未确认量高方式";
    if (confirmed && code == "1")
        method = "底部高";
    else if (confirmed && code == "3")
        method = "斜高";
    record.measurementMethod = method + "（HCN MeasureTo=" + Latin1ToUtf8(code) + "）";
}

void ReadHcnHeader(FileCursor& file, ObservationFile& record)
{
    const std::string_view bytes = file.Peek(HcnHeaderSize);
    Require(bytes.size() == HcnHeaderSize &&
                (bytes.starts_with("HUACENAV COLLECTED DATA FILE\r\nver 1.0\r\n") ||
                 bytes.starts_with("HUACENAV COLLECTED DATA FILE\r\nver 1.00\r\n")),
            "不支持的 HCN 文件头或版本");
    const std::string_view text = bytes.substr(0, bytes.find('\0'));
    const HcnHeader header(text);
    record.version = "HCN 1.0";
    record.timeSystem = "GPS";
    record.originalHeader = Latin1ToUtf8(text);
    record.station = DecodeStationName(header.LastValue("MARKER NAME"));
    record.receiver = Latin1ToUtf8(header.LastValue("REC TYPE"));
    record.receiverSerial = Latin1ToUtf8(header.LastValue("REC #"));
    if (const std::string_view antenna = header.LastValue("ANT TYPE"); antenna != "Unknown")
        record.antenna = Latin1ToUtf8(antenna);
    ReadPosition(header, record);
    ReadAntennaHeight(header, record);
    file.Skip(HcnHeaderSize);
}

/// Yields the checked frames that follow the header, and collects the point records between them.
class HcnFileReader {
public:
    HcnFileReader(FileCursor& file, const ImportControl& control)
        : m_file(file), m_control(control), m_oem(file.Peek(3) == OemSync)
    {
    }

    /// The first frame decides the framing of the whole file.
    bool IsOem() const { return m_oem; }

    const std::vector<std::string>& PointRecords() const { return m_pointRecords; }

    bool ReadNextFrame(RawFrame& frame)
    {
        if (!SeekFrame())
            return false;
        const FrameFault fault = ReadFrame(m_file, m_oem, frame);
        Require(fault != FrameFault::CutHeader && fault != FrameFault::BadHeader,
                m_oem ? "HCN OEM 帧头无效" : "HCN 帧头损坏或不是已支持的接收机数据格式");
        Require(fault != FrameFault::CutBody, m_oem ? "HCN OEM 帧被截断" : "HCN 数据帧被截断");
        Require(fault != FrameFault::BadCrc,
                m_oem ? "HCN OEM 帧 CRC 校验失败" : "HCN 数据帧 CRC 校验失败");
        Require(fault != FrameFault::BadTime && (m_oem || frame.header[9] != NativeTimeUnknown),
                m_oem ? "HCN OEM 时间无效" : "HCN 历元时间无效");
        return true;
    }

private:
    /// OEM boards also write replies to commands between their frames; native files hold nothing
    /// but frames and point records.
    bool SeekFrame()
    {
        for (auto start = m_file.Peek(3); !start.empty(); start = m_file.Peek(3)) {
            m_control.ThrowIfCanceled();
            if (start == HcnPointRecordMarker)
                m_pointRecords.push_back(ReadHcnPointRecord(m_file));
            else if (!m_oem || start == OemSync)
                return true;
            else
                m_file.Skip(1);
        }
        return false;
    }

    FileCursor& m_file;
    const ImportControl& m_control;
    bool m_oem;
    std::vector<std::string> m_pointRecords;
};

void CheckNativeNavigationFrame(const RawFrame& frame)
{
    constexpr int FirstId = 106;
    constexpr std::size_t PayloadSizes[] = {224, 144, 232, 220, 224};
    const int index = frame.messageId - FirstId;
    if (index < 0 || index >= std::ssize(PayloadSizes))
        ThrowRuntimeError(QString("HCN 含尚未支持的消息：%1").arg(frame.messageId));
    Require(frame.payload.size() == PayloadSizes[index], "HCN 星历帧长度无效");
}

} // namespace

void ReadHcnFile(ObservationFile& record, ImportControl& control)
{
    FileCursor file(record.path, "无法读取 HCN：");
    ReadHcnHeader(file, record);

    HcnFileReader reader(file, control);
    const bool oem = reader.IsOem();
    RawEpochSummary epochs(record, {oem ? "HCN OEM 观测帧长度无效" : "HCN 观测帧长度无效",
                                    "HCN 观测历元未严格递增", HcnSignalName,
                                    oem ? "未解码扩展信号(%1/%2)" : nullptr});
    for (RawFrame frame; reader.ReadNextFrame(frame);) {
        control.ReportProgress(file);
        if (frame.messageId == (oem ? OemObservationId : NativeObservationId)) {
            epochs.Add(frame, oem ? OemObservations : NativeObservations);
        } else if (!oem) {
            CheckNativeNavigationFrame(frame);
            record.navigation.assign(1, record.path);
        }
    }
    epochs.NoteUnnamedSignals();
    AddHcnOccupations(reader.PointRecords(), record);
    Require(record.startGps != 0, "HCN 内没有可用观测历元");

    record.status = oem ? "已读取 OEM 观测；星历使用配套 RINEX；部分扩展信号未解码；待确认 ARP 高"
                        : "已读取；待确认 ARP 高";
    if (!record.importWarnings.empty())
        record.status += "；有导入提示";
}

} // namespace JqIO::Gnss
