#include "road/StationText.h"

#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/TextFields.h"

namespace JqAlgorithm {
namespace {

using JqDomain::ChainEquation;
using JqDomain::ChainEquations;

int FirstSectionHolding(double number, const ChainEquations& equations)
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

DisplayedStation ToDisplayedStation(double station, const ChainEquations& equations)
{
    DisplayedStation displayed{0, station};
    for (const ChainEquation& equation : equations) {
        if (displayed.number <= equation.backStation + 1e-9)
            break;
        displayed = {displayed.section + 1, displayed.number - equation.difference()};
    }
    return displayed;
}

double ToContinuousStation(const DisplayedStation& station, const ChainEquations& equations)
{
    double offset = 0;
    for (int i = 0; i < station.section; ++i)
        offset += equations[i].difference();
    return station.number + offset;
}

std::string FormatStationText(const DisplayedStation& station, const ChainEquations& equations)
{
    std::string text(equations.empty() ? 0 : 1, char('A' + station.section));
    JqShared::AppendFixedNumber(text, station.number, 3);
    return text;
}

std::string FormatStationText(double station, const ChainEquations& equations)
{
    return FormatStationText(ToDisplayedStation(station, equations), equations);
}

double ToContinuousStation(std::string_view text, const ChainEquations& equations)
{
    if (text.empty())
        return 0;
    const double number = ParseStationText(text);
    const int lettered = StartsWithLetter(text) ? (text[0] | 0x20) - 'a' : -1;
    const bool namesSection = lettered >= 0 && lettered <= std::ssize(equations);
    return namesSection ? ToContinuousStation(DisplayedStation{lettered, number}, equations)
                        : NumberToContinuousStation(number, equations);
}

double NumberToContinuousStation(double number, const ChainEquations& equations)
{
    return ToContinuousStation(DisplayedStation{FirstSectionHolding(number, equations), number},
                               equations);
}

bool StartsWithLetter(std::string_view text)
{
    return !text.empty() && text[0] >= 'A' && text[0] <= 'z';
}

double ParseStationText(std::string_view text)
{
    return ParseLeadingNumber(text.substr(StartsWithLetter(text)));
}

std::optional<double> WholeStationNumber(std::string_view text)
{
    double number = 0;
    return JqShared::TryParseWholeNumber(text.substr(StartsWithLetter(text)), number)
               ? std::optional(number)
               : std::nullopt;
}

double ParseLeadingNumber(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return JqShared::LeadingNumber(text).value_or(0);
}

} // namespace JqAlgorithm
