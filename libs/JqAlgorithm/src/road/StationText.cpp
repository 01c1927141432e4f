#include "road/StationText.h"

#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/TextFields.h"

namespace JqAlgorithm {
namespace {

using JqDomain::ChainEquation;
using JqDomain::ChainEquations;

int firstSectionHolding(double number, const ChainEquations& equations)
{
    int section = 0;
    for (const ChainEquation& equation : equations) {
        if (equation.difference() != 0 && number <= equation.backStation)
            return number > equation.aheadStation ? section + 1 : section;
        ++section;
    }
    return section;
}

} // namespace

DisplayedStation toDisplayedStation(double station, const ChainEquations& equations)
{
    DisplayedStation displayed{0, station};
    for (const ChainEquation& equation : equations) {
        if (displayed.number <= equation.backStation + 1e-9)
            break;
        displayed = {displayed.section + 1, displayed.number - equation.difference()};
    }
    return displayed;
}

double toContinuousStation(const DisplayedStation& station, const ChainEquations& equations)
{
    double offset = 0;
    for (int i = 0; i < station.section; ++i)
        offset += equations[i].difference();
    return station.number + offset;
}

std::string formatStationText(const DisplayedStation& station, const ChainEquations& equations)
{
    std::string text(equations.empty() ? 0 : 1, char('A' + station.section));
    JqShared::AppendFixedNumber(text, station.number, 3);
    return text;
}

std::string formatStationText(double station, const ChainEquations& equations)
{
    return formatStationText(toDisplayedStation(station, equations), equations);
}

double toContinuousStation(std::string_view text, const ChainEquations& equations)
{
    if (text.empty())
        return 0;
    const double number = parseStationText(text);
    const int lettered = startsWithLetter(text) ? (text[0] | 0x20) - 'a' : -1;
    const bool namesSection = lettered >= 0 && lettered <= std::ssize(equations);
    return toContinuousStation(
        {namesSection ? lettered : firstSectionHolding(number, equations), number}, equations);
}

bool startsWithLetter(std::string_view text)
{
    return !text.empty() && (text[0] | 0x20) >= 'a' && (text[0] | 0x20) <= 'z';
}

double parseStationText(std::string_view text)
{
    return parseLeadingNumber(text.substr(startsWithLetter(text)));
}

std::optional<double> wholeStationNumber(std::string_view text)
{
    double number = 0;
    return JqShared::TryParseWholeNumber(text.substr(startsWithLetter(text)), number)
               ? std::optional(number)
               : std::nullopt;
}

double parseLeadingNumber(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return JqShared::LeadingNumber(text).value_or(0);
}

} // namespace JqAlgorithm
