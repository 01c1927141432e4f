#include "rinex/ObservationTypes.h"

#include "gnss/observations/RinexLines.h"
#include "text/TextColumns.h"

namespace Gorvath {
namespace {

using JqShared::Columns;

/// The words from a column to the label.
std::vector<std::string> WordsFrom(std::string_view line, std::size_t column)
{
    std::vector<std::string> words;
    for (auto rest = Columns(line, column, 60); !rest.empty();) {
        words.emplace_back(rest.substr(0, rest.find(' ')));
        rest = JqShared::Trimmed(rest.substr(words.back().size()));
    }
    return words;
}

/// B1I was band 1 in version 3.02. "1X" has meant B1C since 3.04.
std::string_view CurrentBdsName(std::string_view name, double version)
{
    if (name == "1I")
        return "2I";
    if (name == "1Q")
        return "2Q";
    return name == "1X" && version < 3.035 ? "2X" : name;
}

} // namespace

void ObservationTypes::Apply(std::string_view line)
{
    const std::string_view label = JqIO::Gnss::RinexHeaderLabel(line);
    const bool version2 = m_version < 3;
    if (version2 && label == "# / TYPES OF OBSERV")
        AddVersion2Types(line);
    else if (!version2 && label == "SYS / # / OBS TYPES")
        AddVersion3Types(line);
    else if (!version2 && label == "SYS / SCALE FACTOR")
        AddScaleFactor(line);
    else
        return;
    for (int system = 0; system < int(Systems.size()); ++system)
        m_fields[system] = version2 ? Version2Fields(system) : Version3Fields(system);
}

void ObservationTypes::AddVersion2Types(std::string_view line)
{
    for (auto& types : m_types) {
        if (!Columns(line, 1, 6).empty())
            types.clear();
        std::ranges::move(WordsFrom(line, 7), std::back_inserter(types));
    }
}

void ObservationTypes::AddVersion3Types(std::string_view line)
{
    const bool begins = !Columns(line, 1, 6).empty();
    if (begins)
        m_listSystem = SystemOfLetter(line[0]);
    if (m_listSystem < 0)
        return;
    if (begins)
        m_types[m_listSystem].clear();
    std::ranges::move(WordsFrom(line, 7), std::back_inserter(m_types[m_listSystem]));
}

void ObservationTypes::AddScaleFactor(std::string_view line)
{
    auto types = WordsFrom(line, 11);
    if (line[0] != ' ') {
        m_listSystem = SystemOfLetter(line[0]);
        m_listDivisor = std::max(JqShared::FieldAs<int>(Columns(line, 2, 6)).value_or(1), 1);
        if (types.empty())
            types.emplace_back();
    }
    if (m_listSystem < 0)
        return;
    for (const std::string& type : types)
        m_divisors[m_listSystem][type] = m_listDivisor;
}

int ObservationTypes::FieldOf(int system, const std::string& type) const
{
    const auto found = std::ranges::find(m_types[system], type);
    return found == m_types[system].end() ? -1 : int(found - m_types[system].begin());
}

double ObservationTypes::DivisorOf(int system, const std::string& type) const
{
    const auto& divisors = m_divisors[system];
    const auto found = divisors.find(divisors.contains(type) ? type : "");
    return found == divisors.end() ? 1 : found->second;
}

std::vector<SignalFields> ObservationTypes::Version2Fields(int system) const
{
    const char letter = Systems[system].letter;
    const struct {
        const char *phase, *range, *name, *spareRange, *spareName;
    } Pairings[] = {
        {"L1", "C1", "1C", "P1", "1C"},
        {"L2", "P2", letter == 'R' ? "2P" : "2W", "C2", "2C"},
        {"L5", "C5", "5X", "", ""},
    };
    std::vector<SignalFields> fields;
    for (const auto& pairing : Pairings) {
        const SignalFields signal{.code = SignalCode(letter, pairing.name),
                                  .range = FieldOf(system, pairing.range),
                                  .phase = FieldOf(system, pairing.phase),
                                  .spareRange = FieldOf(system, pairing.spareRange),
                                  .spareCode = SignalCode(letter, pairing.spareName)};
        // Version 2 never defined BDS, and converters disagree on its bands.
        if (signal.code != 0 && letter != 'C')
            fields.push_back(signal);
    }
    return fields;
}

std::vector<SignalFields> ObservationTypes::Version3Fields(int system) const
{
    const char letter = Systems[system].letter;
    std::vector<SignalFields> fields;
    for (const std::string& type : m_types[system]) {
        if (type[0] != 'C' && type[0] != 'L')
            continue;
        const std::string name = type.substr(1);
        const std::uint8_t code =
            SignalCode(letter, letter == 'C' ? CurrentBdsName(name, m_version) : name);
        if (code == 0 || std::ranges::count(fields, code, &SignalFields::code) > 0)
            continue;
        fields.push_back({.code = code,
                          .range = FieldOf(system, 'C' + name),
                          .phase = FieldOf(system, 'L' + name),
                          .rangeDivisor = DivisorOf(system, 'C' + name),
                          .phaseDivisor = DivisorOf(system, 'L' + name)});
    }
    return fields;
}

} // namespace Gorvath
