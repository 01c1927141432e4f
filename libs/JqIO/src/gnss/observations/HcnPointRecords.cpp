#include "gnss/observations/HcnPointRecords.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/HcnHeader.h"
#include "gnss/ImportNotes.h"
#include "gnss/observations/HeaderText.h"

#include <cstdint>

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

enum RecordCode { OccupationStart = 6, OccupationEnd = 7, AntennaHeight = 12 };

constexpr std::size_t PrefixSize = 4; // the marker and the body's length
constexpr std::size_t ChecksumSize = 2;
constexpr std::size_t DetailOffset = 41; // where the three kinds of record begin to differ

/// Read from the record without its checksum, which must never pass for part of a value.
template <class Number>
Number Field(std::string_view point, std::size_t offset)
{
    Require(offset + sizeof(Number) + ChecksumSize <= point.size(), "HCN 字段被截断");
    return LittleEndianAt<Number>(point, offset);
}

double TimeOf(std::string_view point)
{
    const int week = Field<std::uint16_t>(point, 5);
    const auto seconds = Field<double>(point, 9);
    Require(week != 0 && seconds >= 0 && seconds < SecondsPerWeek, "HCN 点记录时间无效");
    return GpsWeekToGpsSeconds(week, seconds);
}

ObservationOccupation StartOccupation(std::string_view point, double time)
{
    const std::size_t length = Field<std::uint8_t>(point, DetailOffset);
    Require(length != 0 && DetailOffset + 1 + length + ChecksumSize <= point.size(),
            "HCN 点名长度无效");
    ObservationOccupation occupation;
    occupation.startGps = time;
    const std::string_view name = point.substr(DetailOffset + 1, length);
    occupation.station = DecodeStationName(name.substr(0, name.find('\0')));
    Require(!occupation.station.empty(), "HCN 点名为空");
    return occupation;
}

void ReadAntennaHeight(std::string_view point, bool code3IsBottom,
                       ObservationOccupation& occupation)
{
    const auto height = Field<float>(point, DetailOffset + 1);
    Require(std::isfinite(height) && height >= 0, "HCN 点天线高无效");
    occupation.measuredHeight = height;
    occupation.hasMeasuredHeight = true;

    const int code = Field<std::uint8_t>(point, DetailOffset);
    std::string method = "未确认量高方式";
    if (code == 1 || (code == 3 && code3IsBottom))
        method = "底部高";
    else if (code == 4)
        method = "斜高";
    occupation.measurementMethod = method + "（HCN 点记录代码=" + std::to_string(code) + "）";
}

void EndOccupation(std::string_view point, ObservationOccupation occupation,
                   ObservationFile& record)
{
    const auto recorded = Field<std::uint32_t>(point, DetailOffset);
    const double elapsed = occupation.endGps - occupation.startGps;
    if (std::abs(elapsed - recorded) > 0.001) {
        record.importWarnings.push_back(
            (PointDurationNote +
             QString("%1（开始 UTC %2）：记录时长 %3 秒，起止时间相差 %4 秒；采用起止时间。"))
                .arg(QString::fromStdString(occupation.station),
                     QString::fromStdString(GpsSecondsToUtcText(occupation.startGps)),
                     QString::number(recorded), QString::number(elapsed, 'f', 3))
                .toStdString());
    }
    Require(occupation.startGps >= record.startGps && occupation.endGps <= record.endGps,
            "HCN 点占测超出观测时段");
    record.occupations.push_back(std::move(occupation));
}

} // namespace

std::string ReadHcnPointRecord(FileCursor& file)
{
    const std::string_view prefix = file.Peek(PrefixSize);
    Require(prefix.size() == PrefixSize, "HCN 点记录被截断");
    const std::size_t checksumOffset = PrefixSize + std::uint8_t(prefix.back());
    const std::string_view point = file.Peek(checksumOffset + ChecksumSize);
    Require(checksumOffset > PrefixSize && point.size() == checksumOffset + ChecksumSize,
            "HCN 点记录长度无效");

    std::uint16_t sum = 0;
    for (const char byte : point.substr(0, checksumOffset))
        sum += std::uint8_t(byte);
    Require(sum == LittleEndianAt<std::uint16_t>(point, checksumOffset), "HCN 点记录校验失败");
    file.Skip(point.size());
    return std::string(point);
}

void AddHcnOccupations(const std::vector<std::string>& pointRecords, ObservationFile& record)
{
    const bool code3IsBottom = JqAlgorithm::Gnss::IsCode3BottomReceiver(record.originalHeader);
    std::optional<ObservationOccupation> open;
    for (const std::string& point : pointRecords) {
        const int code = Field<std::uint8_t>(point, PrefixSize);
        if (code != OccupationStart && code != AntennaHeight && code != OccupationEnd)
            continue;
        const double time = TimeOf(point);
        if (code == OccupationStart) {
            Require(!open, "HCN 点记录缺少结束标记");
            open = StartOccupation(point, time);
        } else if (code == AntennaHeight) {
            Require(open && std::abs(time - open->startGps) <= 1e-6,
                    "HCN 点天线高没有匹配的占测记录");
            ReadAntennaHeight(point, code3IsBottom, *open);
        } else {
            Require(open && time >= open->startGps, "HCN 点占测时段不完整");
            open->endGps = time;
            EndOccupation(point, std::move(*open), record);
            open.reset();
        }
    }
    Require(!open, "HCN 点记录缺少结束标记");
}

} // namespace JqIO::Gnss
