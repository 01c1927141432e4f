#include "rinex/ObservationDecoder.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/RinexLines.h"
#include "rinex/ObservationTypes.h"
#include "text/TextColumns.h"

namespace Gorvath {
namespace {

using namespace JqIO::Gnss;
using JqShared::Columns;
using JqShared::FieldAs;

constexpr std::size_t ValueWidth = 14;
constexpr std::size_t FieldWidth = 16; // the value, loss of lock, signal strength
constexpr std::size_t SatelliteWidth = 3;
constexpr int SlipRecordsFlag = 6;

std::string_view WithoutLineEnd(std::string_view line)
{
    while (!line.empty() && (line.back() == '\n' || line.back() == '\r'))
        line.remove_suffix(1);
    return line;
}

/// Nearly all the time of an import is spent here, so the usual form with three decimals has a
/// short way. It gives the same double as the long one.
double ParseValue(std::string_view text)
{
    constexpr std::size_t Point = ValueWidth - 4;
    const auto inAnyForm = [text] { return FieldAs<double>(JqShared::Trimmed(text)).value_or(0); };
    if (text[Point] != '.')
        return inAnyForm();
    std::size_t at = 0;
    while (text[at] == ' ')
        ++at;
    const bool negative = text[at] == '-';
    std::uint64_t thousandths = 0;
    bool allDigits = true;
    const auto append = [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i) {
            const auto digit = std::uint8_t(text[i] - '0');
            allDigits &= digit <= 9;
            thousandths = thousandths * 10 + digit;
        }
    };
    append(at + negative, Point);
    append(Point + 1, ValueWidth);
    return allDigits ? double(std::int64_t(thousandths)) / (negative ? -1000 : 1000) : inAnyForm();
}

double ValueAt(std::string_view record, int field)
{
    const std::size_t start = std::size_t(field) * FieldWidth;
    if (field < 0 || start + ValueWidth > record.size())
        return 0;
    return ParseValue({record.data() + start, ValueWidth});
}

/// The bits of the loss-of-lock digit behind a phase.
enum LockBit { MayHaveSlipped = 1, MayBeOffByHalfCycle = 2 };

int LockBits(std::string_view record, int field)
{
    const std::size_t at = std::size_t(field) * FieldWidth + ValueWidth;
    return at < record.size() && record[at] >= '0' && record[at] <= '7' ? record[at] - '0' : 0;
}

std::optional<Satellite> ParseSatellite(std::string_view text)
{
    if (text.size() < SatelliteWidth)
        return std::nullopt;
    const int system = SystemOfLetter(text[0]);
    const int prn = FieldAs<int>(Columns(text, 2, 3)).value_or(0);
    if (system < 0 || prn <= 0)
        return std::nullopt;
    return Satellite{std::uint8_t(system), std::uint8_t(prn)};
}

class Decoder {
public:
    Decoder(FileCursor& file, const RinexFileKind& kind)
        : m_file(file), m_version2(kind.IsVersion2()), m_timeSystem(kind.timeSystem),
          m_types(kind.version)
    {
    }

    void ReadHeader()
    {
        for (;;) {
            const std::string_view line = m_file.ReadLine();
            Require(!line.empty(), "缺少 RINEX 文件头结束标记");
            const std::string_view label = RinexHeaderLabel(line);
            if (label == "END OF HEADER")
                return;
            if (label == "TIME OF FIRST OBS" && !Columns(line, 49, 51).empty())
                m_timeSystem = Columns(line, 49, 51);
            m_types.Apply(line);
        }
    }

    void ReadEpochs(const EpochCallback& onEpoch)
    {
        for (auto line = m_file.ReadLine(); !line.empty(); line = m_file.ReadLine()) {
            const auto epoch = ParseRinexEpochLine(line, m_version2);
            if (epoch && epoch->IsEvent()) {
                // Files that were joined announce other observation types in this way.
                for (int i = 0; i < epoch->recordCount; ++i)
                    m_types.Apply(m_file.ReadLine());
            } else if (epoch && epoch->HasObservations()) {
                m_epoch.time = GpsTimeOf(epoch->timeText);
                ReadRecords(line, epoch->recordCount);
                if (!m_epoch.measurements.empty())
                    onEpoch(m_epoch);
            } else if (epoch && epoch->flag == SlipRecordsFlag) {
                ReadRecords(line, epoch->recordCount);
            }
        }
    }

private:
    TimeStamp GpsTimeOf(std::string_view text) const
    {
        const RinexEpochTime time = SplitRinexEpochTime(text, m_version2);
        const double whole = std::floor(time.seconds);
        const double gps =
            JqDomain::Gnss::ObservationTimeToGps(time.startOfMinute + whole, m_timeSystem);
        return {std::int64_t(gps), time.seconds - whole};
    }

    void ReadRecords(std::string_view epochLine, int count)
    {
        m_epoch.measurements.clear();
        if (m_version2)
            ReadVersion2Records(epochLine, count);
        else
            ReadVersion3Records(count);
    }

    /// An epoch that has fewer lines than it says must not swallow the next one.
    void ReadVersion3Records(int count)
    {
        for (int i = 0; i < count && m_file.Peek(1) != ">"; ++i) {
            const std::string_view line = WithoutLineEnd(m_file.ReadLine());
            if (const auto satellite = ParseSatellite(line))
                AddMeasurements(*satellite, line.substr(SatelliteWidth));
        }
    }

    /// Records bear no satellite number, so after a lost line all would go to the wrong satellites:
    /// an epoch that runs into the next one is dropped.
    void ReadVersion2Records(std::string_view epochLine, int count)
    {
        constexpr int FieldsPerLine = 5;
        constexpr std::size_t LineWidth = FieldsPerLine * FieldWidth;
        ReadVersion2Satellites(epochLine, count);
        for (const auto& satellite : m_satellites) {
            m_record.clear();
            for (int field = 0; field < m_types.Version2FieldCount(); field += FieldsPerLine) {
                if (IsAtVersion2Epoch())
                    return m_epoch.measurements.clear();
                std::string_view line = WithoutLineEnd(m_file.ReadLine()).substr(0, LineWidth);
                if (line.size() % FieldWidth < ValueWidth) // ends inside a value
                    line.remove_suffix(line.size() % FieldWidth);
                m_record.append(line).append(LineWidth - line.size(), ' ');
            }
            if (satellite)
                AddMeasurements(*satellite, m_record);
        }
    }

    void ReadVersion2Satellites(std::string_view line, int count)
    {
        constexpr int PerLine = 12;
        m_satellites.clear();
        for (int i = 0; i < count; ++i) {
            if (i > 0 && i % PerLine == 0)
                line = m_file.ReadLine();
            const std::size_t start = 32 + std::size_t(i % PerLine) * SatelliteWidth;
            m_satellites.push_back(ParseSatellite(line.substr(std::min(start, line.size()))));
        }
    }

    bool IsAtVersion2Epoch()
    {
        const std::string_view ahead = m_file.Peek(32);
        return ahead.find('\n') == ahead.npos && ParseRinexEpochLine(ahead, true);
    }

    void AddMeasurements(Satellite satellite, std::string_view record)
    {
        for (const SignalFields& fields : m_types.Of(satellite.system)) {
            std::uint8_t code = fields.code;
            double range = ValueAt(record, fields.range) / fields.rangeDivisor;
            double phase = ValueAt(record, fields.phase) / fields.phaseDivisor;
            if (range == 0 && (range = ValueAt(record, fields.spareRange)) != 0)
                code = fields.spareCode;
            const int lock = phase != 0 ? LockBits(record, fields.phase) : 0;
            if (lock & MayBeOffByHalfCycle) // no integer ambiguity fits such a phase
                phase = 0;
            if (range != 0 || phase != 0)
                m_epoch.measurements.push_back(
                    {satellite, code, range, phase, (lock & MayHaveSlipped) != 0});
        }
    }

    FileCursor& m_file;
    bool m_version2;
    std::string m_timeSystem;
    ObservationTypes m_types;
    ObservationEpoch m_epoch;
    std::vector<std::optional<Satellite>> m_satellites; // version 2: those of the epoch line
    std::string m_record;                               // version 2: a satellite's lines, joined
};

} // namespace

void DecodeRinexObservations(FileCursor& file, const EpochCallback& onEpoch)
{
    const RinexFileKind kind = ParseRinexFirstLine(file.ReadLine());
    Require(!kind.navigation, "文件不是 RINEX 观测文件");
    Decoder decoder(file, kind);
    decoder.ReadHeader();
    decoder.ReadEpochs(onEpoch);
}

} // namespace Gorvath
