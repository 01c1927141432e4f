#include "rinex/Signals.h"

namespace Gorvath {
namespace {

/// The codes of a row count up from its first.
constexpr struct {
    char system;
    int band;
    int firstCode;
    std::string_view names;
} Rows[] = {
    {'G', 1, 1, "1C 1S 1L 1X 1P 1W 1Y 1M 1N"},
    {'G', 2, 10, "2C 2D 2S 2L 2X 2P 2W 2Y 2M 2N"},
    {'G', 3, 20, "5I 5Q 5X"},
    {'R', 1, 30, "1C 1P"},
    {'R', 2, 35, "2C 2P"},
    {'R', 3, 40, "3I 3Q 3X"},
    {'C', 1, 150, "2I 2Q 2X"},
    {'C', 2, 164, "7I 7Q 7X"},
    {'C', 3, 173, "6I 6Q 6X"},
    {'C', 3, 179, "6A"},
    {'C', 4, 153, "1D 1P 1X"},
    {'C', 4, 159, "1A 1N"},
    {'C', 5, 161, "5D 5P 5X"},
    {'E', 1, 60, "1A 1B 1C 1X 1Z"},
    {'E', 2, 65, "5I 5Q 5X"},
    {'E', 3, 68, "7I 7Q 7X"},
    {'J', 1, 120, "1C"},
    {'J', 1, 122, "1S 1L 1X 1Z"},
    {'J', 2, 127, "2S 2L 2X"},
    {'J', 3, 130, "5I 5Q 5X 5D 5P 5Z"},
};

constexpr std::size_t NameStride = 3;

constexpr auto SignalsByCode = [] {
    std::array<Signal, 256> table{};
    for (const auto& row : Rows)
        for (std::size_t at = 0; at < row.names.size(); at += NameStride)
            table[row.firstCode + at / NameStride] = {row.band, row.names.substr(at, 2)};
    return table;
}();

} // namespace

QString Satellite::Name() const
{
    return QString::asprintf("%c%02d", Systems[system].letter, prn);
}

std::uint8_t SignalCode(char systemLetter, std::string_view name)
{
    for (const auto& row : Rows) {
        if (row.system != systemLetter)
            continue;
        for (std::size_t at = 0; at < row.names.size(); at += NameStride)
            if (row.names.substr(at, 2) == name)
                return std::uint8_t(row.firstCode + at / NameStride);
    }
    return 0;
}

const Signal& SignalOf(std::uint8_t code)
{
    return SignalsByCode[code];
}

double Megahertz(int system, int band, int glonassChannel)
{
    constexpr double Carriers[Systems.size()][BandCount + 1] = {
        {0, 1575.42, 1227.60, 1176.45},
        {0, 1602, 1246},
        {0, 1561.098, 1207.14, 1268.52, 1575.42, 1176.45},
        {0, 1575.42, 1176.45, 1207.14},
        {0, 1575.42, 1227.60, 1176.45},
    };
    constexpr double GlonassSteps[BandCount + 1] = {0, 0.5625, 0.4375};
    const bool glonass = Systems[system].letter == 'R';
    return Carriers[system][band] + (glonass ? glonassChannel * GlonassSteps[band] : 0);
}

} // namespace Gorvath
