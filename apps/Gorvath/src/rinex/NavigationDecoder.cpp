#include "rinex/NavigationDecoder.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/RinexLines.h"
#include "text/TextColumns.h"

namespace Gorvath {
namespace {

using namespace JqIO::Gnss;
using JqShared::Columns;
using JqShared::FieldAs;

constexpr std::size_t NumberWidth = 19;

/// With "D" or "E" before its exponent, and 0 when blank. Nothing when it is damaged or cut off.
std::optional<double> NumberAt(std::string_view line, std::size_t start, std::size_t width)
{
    const std::string_view text = Columns(line, start + 1, start + width);
    if (text.empty())
        return 0.0;
    if (line.size() < start + width)
        return std::nullopt;
    std::array<char, NumberWidth> buffer;
    std::ranges::replace_copy_if(
        text, buffer.begin(), [](char c) { return c == 'D' || c == 'd'; }, 'E');
    return FieldAs<double>({buffer.data(), text.size()});
}

/// The system of the records that name none, as those of version 2 do.
int SystemOfFile(std::string_view firstLine)
{
    switch (firstLine[20]) {
    case 'G':
        return SystemOfLetter('R');
    case 'L':
        return SystemOfLetter('E');
    case 'J':
        return SystemOfLetter('J');
    case 'N':
        return std::max(SystemOfLetter(firstLine[40]), 0);
    default:
        return -1;
    }
}

std::optional<Klobuchar> ReadHeader(FileCursor& file)
{
    Klobuchar coefficients{};
    std::array<bool, 2> found{};
    for (auto line = file.ReadLine(); !line.empty(); line = file.ReadLine()) {
        const std::string_view label = RinexHeaderLabel(line);
        if (label == "END OF HEADER")
            break;
        const std::string_view kind = label == "IONOSPHERIC CORR" ? Columns(line, 1, 4) : label;
        const bool beta = kind == "GPSB" || kind == "ION BETA";
        if (!beta && kind != "GPSA" && kind != "ION ALPHA")
            continue;
        found[beta] = true;
        for (std::size_t i = 0; i < 4; ++i) {
            const auto number = NumberAt(line, (kind == label ? 2 : 5) + 12 * i, 12);
            found[beta] = found[beta] && number;
            coefficients[4 * beta + i] = number.value_or(0);
        }
    }
    return found[0] && found[1] ? std::optional(coefficients) : std::nullopt;
}

/// Gathers the lines of one record. They are told by their indent and not counted, since their
/// number differs between systems and versions.
class RecordReader {
public:
    static bool BeginsRecord(std::string_view line) { return !Columns(line, 1, 3).empty(); }

    void Begin(std::string_view line, int systemOfFile)
    {
        const bool namesSystem = line[0] >= 'A';
        const int system = namesSystem ? SystemOfLetter(line[0]) : systemOfFile;
        m_indent = namesSystem ? 4 : 3;
        const int prn = FieldAs<int>(Columns(line, m_indent - 2, m_indent - 1)).value_or(0);
        m_record = {.satellite = {std::uint8_t(system), std::uint8_t(prn)}};
        m_count = 0;
        m_sound = system >= 0 && prn > 0 && JqShared::Attempt(nullptr, [&] {
                      const auto text = Columns(line, m_indent, m_indent + NumberWidth);
                      m_record.time = ParseRinexEpochTime(text, true);
                  });
        TakeNumbers(line, 1);
    }

    void Continue(std::string_view line) { TakeNumbers(line, 0); }

    void Finish(std::vector<NavigationRecord>& records) const
    {
        constexpr std::size_t GlonassCount = 15;
        if (m_sound &&
            m_count >= (Systems[m_record.satellite.system].letter == 'R' ? GlonassCount
                                                                         : m_record.values.size()))
            records.push_back(m_record);
    }

private:
    void TakeNumbers(std::string_view line, std::size_t firstField)
    {
        for (auto field = firstField; field < 4 && m_count < m_record.values.size(); ++field) {
            const auto number = NumberAt(line, m_indent + field * NumberWidth, NumberWidth);
            m_sound = m_sound && number;
            m_record.values[m_count++] = number.value_or(0);
        }
    }

    NavigationRecord m_record;
    std::size_t m_indent = 0;
    std::size_t m_count = 0;
    bool m_sound = false;
};

} // namespace

double NavigationRecord::GpsTime() const
{
    const char letter = Systems[satellite.system].letter;
    return JqDomain::Gnss::ObservationTimeToGps(time, letter == 'R'   ? "UTC"
                                                      : letter == 'C' ? "BDT"
                                                                      : "GPS");
}

NavigationFile DecodeRinexNavigation(FileCursor& file, const std::function<void()>& tick)
{
    const std::string_view firstLine = file.ReadLine();
    RinexFileKind kind;
    if (!JqShared::Attempt(nullptr, [&] { kind = ParseRinexFirstLine(firstLine); }) ||
        !kind.navigation || firstLine.size() <= 40)
        return {};
    const int systemOfFile = SystemOfFile(firstLine);

    NavigationFile navigation{.klobuchar = ReadHeader(file)};
    RecordReader reader;
    std::size_t lines = 0;
    for (auto line = file.ReadLine(); !line.empty(); line = file.ReadLine()) {
        if (++lines % 16384 == 0 && tick)
            tick();
        if (RecordReader::BeginsRecord(line)) {
            reader.Finish(navigation.records);
            reader.Begin(line, systemOfFile);
        } else if (!JqShared::Trimmed(line).empty()) {
            reader.Continue(line);
        }
    }
    reader.Finish(navigation.records);
    return navigation;
}

} // namespace Gorvath
