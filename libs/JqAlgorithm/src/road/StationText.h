#pragma once

#include "road/RoadDesignRecords.h"

#include <optional>
#include <string_view>

// Stations as road designers write them. Chain equations cut a road into sections, lettered from
// A, each with numbers of its own: "B1090.000".
namespace JqAlgorithm {

using JqDomain::DisplayedStation;

/// The place of an equation belongs to the section before it.
DisplayedStation ToDisplayedStation(double station, const JqDomain::ChainEquations& equations);
double ToContinuousStation(const DisplayedStation& station,
                           const JqDomain::ChainEquations& equations);
/// A number as drawings show it, without its section's letter. One that occurs twice counts as
/// lying after the equation.
double NumberToContinuousStation(double number, const JqDomain::ChainEquations& equations);

/// Three decimals; a letter only on a road with equations.
std::string FormatStationText(const DisplayedStation& station,
                              const JqDomain::ChainEquations& equations);
std::string FormatStationText(double station, const JqDomain::ChainEquations& equations);

/// Without a section's letter, as `NumberToContinuousStation`.
double ToContinuousStation(std::string_view text, const JqDomain::ChainEquations& equations);

/// After Z the sections run on through the next characters.
bool StartsWithLetter(std::string_view text);

/// The number after the letter, if there is one.
double ParseStationText(std::string_view text);

/// Nothing unless all that follows the letter is a number, as it isn't in "K1+100".
std::optional<double> WholeStationNumber(std::string_view text);

/// The number that the text begins with; 0 when there is none or it isn't finite.
double ParseLeadingNumber(std::string_view text);

} // namespace JqAlgorithm
