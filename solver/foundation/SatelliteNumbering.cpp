#include "foundation/SatelliteNumbering.h"

namespace mostrane {

int GlonassChannel(int slot)
{
    constexpr int Channels[] = {1,  -4, 5, 6,  1,  -4, 5, 6, -2, -7, 0, -1,
                                -2, -7, 0, -1, -6, -3, 3, 2, 4,  -3, 3, 2};
    return slot >= 1 && slot <= int(std::size(Channels)) ? Channels[slot - 1] : 0;
}

int SignalBand(int system, int code)
{
    static constexpr struct {
        SatelliteSystem system;
        int firstCode, lastCode, band;
    } Bands[] = {
        {SystemGps, 1, 9, 1},       {SystemGps, 10, 19, 2},     {SystemGps, 20, 22, 5},
        {SystemGlonass, 30, 31, 1}, {SystemGlonass, 32, 34, 4}, {SystemGlonass, 35, 36, 2},
        {SystemGlonass, 37, 39, 6}, {SystemGlonass, 40, 42, 3}, {SystemGalileo, 60, 64, 1},
        {SystemGalileo, 65, 67, 5}, {SystemGalileo, 68, 70, 7}, {SystemGalileo, 71, 73, 8},
        {SystemGalileo, 74, 78, 6}, {SystemQzss, 120, 120, 1},  {SystemQzss, 122, 125, 1},
        {SystemQzss, 127, 129, 2},  {SystemQzss, 130, 135, 5},  {SystemQzss, 136, 140, 6},
        {SystemBds, 150, 152, 21},  {SystemBds, 153, 155, 1},   {SystemBds, 159, 160, 1},
        {SystemBds, 161, 163, 5},   {SystemBds, 164, 166, 27},  {SystemBds, 167, 169, 7},
        {SystemBds, 170, 172, 8},   {SystemBds, 173, 175, 6},   {SystemBds, 179, 179, 6},
    };
    for (const auto& range : Bands) {
        if (range.system == system && code >= range.firstCode && code <= range.lastCode)
            return range.band;
    }
    return 0;
}

} // namespace mostrane
