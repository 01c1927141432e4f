#include "gnss/observations/GnsFileReader.h"

#include "Errors.h"
#include "coordinates/GeodeticConversions.h"
#include "gnss/observations/HeaderText.h"
#include "gnss/observations/RawFrames.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <numbers>

namespace JqIO::Gnss {
namespace {

using JqDomain::Gnss::ObservationFile;

constexpr std::size_t GnsHeaderSize = 672;

QString TextField(std::string_view header, std::size_t offset, std::size_t size)
{
    const std::string_view field = header.substr(offset, size);
    return QString::fromStdString(Latin1ToUtf8(field.substr(0, field.find('\0')))).trimmed();
}

/// Null when the pattern doesn't match.
QString FirstGroup(const char* pattern, const QString& text)
{
    return QRegularExpression(pattern).match(text).captured(1);
}

/// Receivers name their files by four characters of the station, the day of the year and the
/// session.
QString StationFromFileName(const std::string& fileName)
{
    const QString base = QFileInfo(QString::fromStdString(fileName)).completeBaseName();
    const QString station = FirstGroup("^(.{4})[0-9]{4}$", base);
    return station.isNull() ? base : station;
}

void ReadPosition(std::string_view header, ObservationFile& record)
{
    using std::numbers::pi;
    const auto latitudeRad = LittleEndianAt<double>(header, 90);
    const auto longitudeRad = LittleEndianAt<double>(header, 98);
    const double height = LittleEndianAt<float>(header, 106);
    record.hasPosition = std::abs(latitudeRad) <= pi / 2 && std::abs(longitudeRad) <= pi &&
                         std::abs(height) < 100000;
    if (!record.hasPosition)
        return;
    const auto [x, y, z] =
        JqAlgorithm::GeodeticToCartesian({latitudeRad * 180 / pi, longitudeRad * 180 / pi, height},
                                         {"WGS84", 6378137, 298.257223563});
    record.position = {x, y, z};
}

void ReadGnsHeader(FileCursor& file, ObservationFile& record)
{
    const std::string_view header = file.Peek(GnsHeaderSize);
    const bool hasStationField = header.starts_with("ZHD COLLECTED DATA FILE4");
    Require(header.size() == GnsHeaderSize &&
                (hasStationField || header.starts_with("ZHD COLLECTED DATA FILE2")) &&
                TextField(header, 25, 9) == "ver 100.0",
            "不支持的 GNS 文件头或版本");
    record.version = std::string("GNS FILE") + header[23];
    record.timeSystem = "GPS";
    record.antenna = TextField(header, 140, 20).toStdString();

    const QString model = FirstGroup(R"(^\[([^\]]+)\])", TextField(header, 160, 19));
    Require(!model.isNull(), "GNS 接收机型号标识无效");
    record.receiver = model.trimmed().toStdString();
    record.receiverSerial = FirstGroup("^ID:([0-9]{8})", TextField(header, 179, 24)).toStdString();

    const QString station =
        hasStationField ? FirstGroup("^([A-Za-z0-9_-]+)$", TextField(header, 190, 16)) : QString();
    record.station = (station.isEmpty() ? StationFromFileName(record.name) : station).toStdString();

    const auto heightMm = LittleEndianAt<std::uint32_t>(header, 130);
    Require(heightMm <= 65535, "GNS 原始量高超出已支持范围");
    record.measuredHeight = heightMm / 1000.0;
    record.hasMeasuredHeight = true;
    record.measurementMethod = "斜高（GNS 默认量取方式）";

    ReadPosition(header, record);
    record.originalHeader = "GNS 原始文件头（Base64）：" +
                            QByteArray(header.data(), GnsHeaderSize).toBase64().toStdString();
    file.Skip(GnsHeaderSize);
}

/// Yields the checked frames that follow the header.
class GnsFileReader {
public:
    GnsFileReader(FileCursor& file, const ImportControl& control) : m_file(file)
    {
        for (auto sync = file.Peek(3); !sync.empty() && sync != OemSync && sync != NativeSync;
             sync = file.Peek(3)) {
            control.ThrowIfCanceled();
            file.Skip(1);
        }
    }

    bool ReadNextFrame(RawFrame& frame)
    {
        const std::string_view sync = m_file.Peek(3);
        if (sync.empty())
            return false;
        // By prefix, since the battery can also run out inside the three sync bytes.
        const bool oem = OemSync.starts_with(sync);
        Require(oem || sync == NativeSync, "GNS 报文区出现未识别记录");

        const FrameFault fault = ReadFrame(m_file, oem, frame);
        m_tailIncomplete =
            m_hasFrame && (fault == FrameFault::CutHeader || fault == FrameFault::CutBody);
        if (m_tailIncomplete)
            return false;
        Require(fault != FrameFault::CutHeader && fault != FrameFault::BadHeader,
                "GNS 帧头无效或截断");
        Require(fault != FrameFault::CutBody, "GNS 数据帧被截断");
        Require(fault != FrameFault::BadCrc, "GNS 数据帧 CRC 校验失败");
        Require(fault != FrameFault::BadTime, "GNS 报文时间无效");
        m_hasFrame = true;
        return true;
    }

    bool IsTailIncomplete() const { return m_tailIncomplete; }

private:
    FileCursor& m_file;
    bool m_hasFrame = false;
    bool m_tailIncomplete = false;
};

bool IsNavigation(const RawFrame& frame)
{
    const int id = frame.messageId;
    return frame.oem ? id == 7 || id == 723 || id == 1047 || id == 1122 : id >= 106 && id <= 110;
}

} // namespace

void ReadGnsFile(ObservationFile& record, ImportControl& control)
{
    FileCursor file(record.path, "无法读取 GNS：");
    ReadGnsHeader(file, record);

    GnsFileReader reader(file, control);
    RawEpochSummary epochs(record, {"GNS 观测帧长度无效", "GNS 观测历元未严格递增", GnsSignalName,
                                    "未识别信号(%1/%2)"});
    for (RawFrame frame; reader.ReadNextFrame(frame);) {
        control.ReportProgress(file);
        control.ThrowIfCanceled();
        if (const ObservationLayout* layout = ObservationLayoutOf(frame))
            epochs.Add(frame, *layout);
        else if (IsNavigation(frame) && record.navigation.empty())
            record.navigation.push_back(record.path);
    }
    Require(record.startGps != 0, "GNS 内没有可用原始观测");
    epochs.NoteUnnamedSignals();
    if (reader.IsTailIncomplete())
        record.originalHeader += "\nGNS 末尾不完整帧已忽略，仅采用此前完整且通过 CRC 校验的帧。";
    record.status = "已读取 GNS；默认斜高，待换算天线高";
}

} // namespace JqIO::Gnss
