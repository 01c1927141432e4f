#include "trajectory/ObservationWriter.h"

#include "OrderStatistics.h"
#include "rinex/SignalChoice.h"
#include "trajectory/RinexText.h"

namespace Gorvath {
namespace {

/// RTKLIB would take B1C for B1I, and knows only the two old bands of GLONASS.
bool IsWritten(int system, int band)
{
    constexpr int BdsB1C = 4, GlonassG3 = 3;
    return !(Systems[system].letter == 'C' && band == BdsB1C) &&
           !(Systems[system].letter == 'R' && band == GlonassG3);
}

/// The codes of a system's satellite, in the order of their columns.
using Columns = std::array<std::vector<std::uint8_t>, Systems.size()>;

Columns ChooseColumns(const SignalChoice& choice)
{
    Columns columns;
    for (int system = 0; system < int(Systems.size()); ++system)
        for (int band = 1; band <= BandCount; ++band)
            if (const auto code = choice.CodeOf(system, band); code && IsWritten(system, band))
                columns[system].push_back(code);
    return columns;
}

void WriteHeader(TextOutput& file, const Columns& columns)
{
    file.AddHeader("     3.04           OBSERVATION DATA    M", "RINEX VERSION / TYPE");
    for (std::size_t system = 0; system < Systems.size(); ++system) {
        const auto& codes = columns[system];
        std::string types{Systems[system].letter};
        types += "    " + std::to_string(2 * codes.size());
        for (const std::uint8_t code : codes)
            for (const char kind : {'C', 'L'})
                types.append(" ").append(1, kind).append(SignalOf(code).name);
        if (!codes.empty())
            file.AddHeader(types, "SYS / # / OBS TYPES");
    }
    file.AddHeader("", "END OF HEADER");
}

/// Blank when there is no value, or none that fits the field.
void WriteValue(TextOutput& file, double value, char flag = ' ')
{
    if (value == 0 || std::abs(value) >= 1e9)
        file.Add("%16s", "");
    else
        file.Add("%14.3f%c ", value, flag);
}

void WriteSatellite(TextOutput& file, std::span<const Measurement> satellite,
                    std::span<const std::uint8_t> columns, const SlipMarker::Marks& slips)
{
    file.Add("%c%02d", Systems[satellite.front().satellite.system].letter,
             satellite.front().satellite.prn);
    for (const std::uint8_t code : columns) {
        const auto found = std::ranges::find(satellite, code, &Measurement::code);
        const Measurement value = found == satellite.end() ? Measurement{} : *found;
        WriteValue(file, value.range);
        const int band = SignalOf(code).band;
        WriteValue(file, slips.leftOut[band] ? 0 : value.phase, slips.flagged[band] ? '1' : ' ');
    }
    file.Add("\n");
}

std::vector<std::span<const Measurement>> BySatellite(const std::vector<Measurement>& all)
{
    std::vector<std::span<const Measurement>> satellites;
    for (auto first = all.begin(); first != all.end();) {
        const auto end = std::find_if(first, all.end(), [&](const Measurement& m) {
            return m.satellite != first->satellite;
        });
        satellites.emplace_back(first, end);
        first = end;
    }
    return satellites;
}

/// A step that is longer than this is a pause, in which any phase may slip.
double LongestStep(const std::vector<ObservationEpoch>& epochs)
{
    std::vector<double> steps;
    for (std::size_t i = 1; i < epochs.size(); ++i)
        steps.push_back(SecondsOf(epochs[i].time) - SecondsOf(epochs[i - 1].time));
    return std::max(2.0, 1.5 * JqAlgorithm::MedianOf(std::move(steps)));
}

} // namespace

void WriteRinexObservations(const QString& path, std::vector<ObservationEpoch> epochs, Role role)
{
    const SignalChoice choice(epochs);
    choice.ApplyTo(epochs);
    const Columns columns = ChooseColumns(choice);
    const double longestStep = LongestStep(epochs);

    TextOutput file(path);
    WriteHeader(file, columns);
    SlipMarker slips(role);
    double before = 0;
    for (const ObservationEpoch& epoch : epochs) {
        const double time = SecondsOf(epoch.time);
        slips.BeginEpoch(time - before > longestStep);
        before = time;
        const auto satellites = BySatellite(epoch.measurements);
        const CalendarTime t = ToCalendar(epoch.time.seconds);
        file.Add("> %04d %02d %02d %02d %02d%11.7f  0%3zu\n", t.year, t.month, t.day, t.hour,
                 t.minute, t.second + epoch.time.fraction, satellites.size());
        for (const auto& satellite : satellites)
            WriteSatellite(file, satellite, columns[satellite.front().satellite.system],
                           slips.Check(satellite));
    }
    file.Close();
}

} // namespace Gorvath
