#pragma once

#include <QString>

#include <array>
#include <compare>
#include <cstdint>
#include <string_view>

namespace Gorvath {

struct SatelliteSystem {
    char letter;
    const char* name;
    int settingsBit; // in the option "pos1-navsys"
};

/// In the solver's order: it knows the system at index i by the bit 1 << i.
inline constexpr std::array<SatelliteSystem, 5> Systems = {{{'G', "GPS", 1},
                                                            {'R', "GLONASS", 4},
                                                            {'C', "BDS", 32},
                                                            {'E', "Galileo", 8},
                                                            {'J', "QZSS", 16}}};

/// The index into Systems, or -1. A blank is GPS.
constexpr int SystemOfLetter(char letter)
{
    for (int system = 0; system < int(Systems.size()); ++system)
        if (Systems[system].letter == letter)
            return system;
    return letter == ' ' ? 0 : -1;
}

struct Satellite {
    std::uint8_t system = 0; // index into Systems
    std::uint8_t prn = 0;

    /// "G05"
    QString Name() const;
    auto operator<=>(const Satellite&) const = default;
};

inline constexpr int BandCount = 5;

/// What a code of docs/solver-signals.md stands for.
struct Signal {
    int band = 0;          // 1 to BandCount, within its system; 0 for a code that isn't one
    std::string_view name; // "2W"
};

/// The solver's code for a RINEX 3 band and attribute such as "2W"; 0 when it has no use for it.
std::uint8_t SignalCode(char systemLetter, std::string_view name);
const Signal& SignalOf(std::uint8_t code);

/// The carrier's frequency; 0 for a band that isn't one. The channel counts for GLONASS only.
double Megahertz(int system, int band, int glonassChannel = 0);

} // namespace Gorvath
