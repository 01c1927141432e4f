#include "gnss/observations/RinexFileReader.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/HeaderText.h"
#include "gnss/observations/RinexLines.h"
#include "gnss/observations/SiteFields.h"
#include "text/TextColumns.h"

#include <map>

namespace JqIO::Gnss {
namespace {

using JqShared::Columns;
using JqShared::FieldAs;
using JqShared::FirstWords;
using namespace JqDomain::Gnss;

constexpr int MaximumHeaderLines = 100000;

struct SiteMessages {
    const char* incomplete;
    const char* invalid;
    const char* tooHigh;
};

constexpr SiteMessages HeaderMessages{"RINEX 坐标或天线偏心字段不完整", "RINEX 坐标或天线偏心无效",
                                      "RINEX 天线高超出有效范围"};
constexpr SiteMessages OccupationMessages{"记录点坐标或天线高不完整", "记录点坐标或天线高无效",
                                          "记录点坐标或天线高无效"};

Triple ReadThreeNumbers(std::string_view content, const SiteMessages& messages)
{
    const auto words = FirstWords<3>(content);
    Require(words.has_value(), messages.incomplete);
    Triple numbers{};
    for (int i = 0; i < 3; ++i) {
        const auto number = FieldAs<double>((*words)[i]);
        Require(number.has_value(), messages.invalid);
        numbers[i] = *number;
    }
    return numbers;
}

/// The header lines that describe a site: the file's own, or an occupation.
void ApplySiteLine(std::string_view line, auto& site, const SiteMessages& messages)
{
    const std::string_view label = RinexHeaderLabel(line);
    const std::string_view content = RinexHeaderContent(line);
    if (label == "MARKER NAME") {
        site.station = DecodeStationName(content);
    } else if (label == "APPROX POSITION XYZ") {
        SetApproximatePosition(site, ReadThreeNumbers(content, messages));
    } else if (label == "ANTENNA: DELTA H/E/N") {
        const auto [up, east, north] = ReadThreeNumbers(content, messages);
        site.antennaDelta = {east, north, up};
        site.measuredHeight = std::sqrt(up * up + east * east + north * north);
        Require(std::isfinite(site.measuredHeight), messages.tooHigh);
        site.hasAntennaDelta = true;
        site.hasMeasuredHeight = true;
    }
}

void ApplyHeaderLine(std::string_view line, ObservationFile& record)
{
    const std::string_view label = RinexHeaderLabel(line);
    if (label == "REC # / TYPE / VERS") {
        record.receiverSerial = Latin1ToUtf8(Columns(line, 1, 20));
        record.receiver = Latin1ToUtf8(Columns(line, 21, 40));
    } else if (label == "ANT # / TYPE") {
        record.antenna = Latin1ToUtf8(Columns(line, 21, 40));
    } else if (label == "TIME OF FIRST OBS") {
        if (const std::string_view system = Columns(line, 49, 51); !system.empty())
            record.timeSystem = Latin1ToUtf8(system);
    } else if (label == "INTERVAL") {
        record.interval = FieldAs<double>(Columns(line, 1, 10)).value_or(0);
    } else if (label == "SYS / # / OBS TYPES" || label == "# / TYPES OF OBSERV") {
        record.signalTypes += Latin1ToUtf8(RinexHeaderContent(line)) + '\n';
    } else {
        ApplySiteLine(line, record, HeaderMessages);
    }
}

void ReadRinexHeader(FileCursor& file, ObservationFile& record)
{
    for (int count = 1;; ++count) {
        const std::string_view line = file.ReadLine();
        Require(!line.empty(), "缺少 RINEX 文件头结束标记");
        Require(count <= MaximumHeaderLines, "RINEX 文件头过长");
        record.originalHeader += Latin1ToUtf8(line);
        if (RinexHeaderLabel(line) == "END OF HEADER")
            return;
        ApplyHeaderLine(line, record);
    }
}

/// As a line of observations does that isn't cut: with three decimals and up to two flags.
bool EndsWithValue(std::string_view line)
{
    line = line.substr(0, line.find_last_not_of(" \r") + 1);
    const std::size_t dot = line.rfind('.');
    return dot != line.npos && line.size() > dot + 3 && line.size() <= dot + 6;
}

/// Goes through the lines after the header and notes the periods of the file and its occupations.
class EpochScanner {
public:
    EpochScanner(FileCursor& file, ObservationFile& record, bool version2)
        : m_file(file), m_record(record), m_version2(version2)
    {
    }

    void Scan(ImportControl& control)
    {
        std::size_t lines = 0;
        int missingSatellites = 0; // of the latest epoch
        bool isWhole = true;
        for (auto line = m_file.ReadLine(); !line.empty(); line = m_file.ReadLine()) {
            isWhole = line.ends_with('\n') || line.ends_with('\r') ||
                      (missingSatellites <= 1 && EndsWithValue(line));
            if (++lines % 1024 == 0)
                control.ReportProgress(m_file);
            if (lines % 8192 == 0)
                control.ThrowIfCanceled();
            const auto epoch = ParseRinexEpochLine(line, m_version2);
            --missingSatellites;
            if (epoch && epoch->HasObservations()) {
                AddEpoch(epoch->timeText);
                missingSatellites = epoch->recordCount;
            } else if (epoch && epoch->IsEvent()) {
                ReadEvent(epoch->flag, epoch->recordCount);
            }
        }
        FinishOccupation();
        if (m_record.interval <= 0 && !m_steps.empty())
            m_record.interval =
                std::ranges::max_element(m_steps, {}, &decltype(m_steps)::value_type::second)
                    ->first;
        if (!isWhole)
            m_record.importWarnings.push_back("文件末尾被截断，可能未完整复制");
    }

private:
    void AddEpoch(std::string_view timeText)
    {
        const double time =
            ObservationTimeToGps(ParseRinexEpochTime(timeText, m_version2), m_record.timeSystem);
        Require(time > 0, "RINEX 历元时间无效"); // a project can't store it
        // The tags of receivers that don't steer their clocks drift.
        const double step = std::round((time - m_lastTime) * 100) / 100;
        if (m_lastTime > 0 && step > 0)
            ++m_steps[step];
        m_lastTime = time;
        ExtendPeriod(m_record, time);
        if (m_occupation)
            ExtendPeriod(*m_occupation, time);
    }

    void ReadEvent(int flag, int lineCount)
    {
        const bool opens = flag == RinexEpochLine::NewOccupation;
        if (opens || flag == RinexEpochLine::StartMoving)
            FinishOccupation();
        if (opens)
            OpenOccupation();
        for (int i = 0; i < lineCount; ++i) {
            const std::string_view line = m_file.ReadLine();
            Require(!line.empty(), "RINEX 特殊事件记录被截断");
            if (opens)
                ApplySiteLine(line, *m_occupation, OccupationMessages);
        }
        Require(!opens || !m_occupation->station.empty(), "记录点点名为空");
    }

    void OpenOccupation()
    {
        ObservationOccupation& occupation = m_occupation.emplace();
        occupation.station = m_record.station;
        occupation.measurementMethod = m_record.measurementMethod;
        occupation.antennaDelta = m_record.antennaDelta;
        occupation.hasAntennaDelta = m_record.hasAntennaDelta;
        occupation.measuredHeight = m_record.measuredHeight;
        occupation.hasMeasuredHeight = m_record.hasMeasuredHeight;
    }

    void FinishOccupation()
    {
        if (!m_occupation)
            return;
        Require(m_occupation->startGps != 0, "记录点内没有观测历元");
        m_record.occupations.push_back(std::move(*m_occupation));
        m_occupation.reset();
    }

    FileCursor& m_file;
    ObservationFile& m_record;
    bool m_version2;
    std::optional<ObservationOccupation> m_occupation;
    double m_lastTime = 0;
    std::map<double, int> m_steps; // between epochs, in seconds: how many there are of each length
};

} // namespace

bool ReadRinexFile(ObservationFile& record, ImportControl& control)
{
    FileCursor file(record.path, "无法读取观测文件：");
    const std::string_view firstLine = file.ReadLine();
    const RinexFileKind kind = ParseRinexFirstLine(firstLine);
    if (kind.navigation)
        return false;
    record.version = QString::number(kind.version, 'f', 2).toStdString();
    record.timeSystem = kind.timeSystem;
    record.measurementMethod = "相位中心高";
    record.originalHeader = Latin1ToUtf8(firstLine);

    ReadRinexHeader(file, record);
    EpochScanner(file, record, kind.IsVersion2()).Scan(control);
    Require(record.startGps != 0, "文件内没有可用观测历元");
    record.status = record.hasPosition ? "已读取" : "缺少近似坐标";
    return true;
}

} // namespace JqIO::Gnss
