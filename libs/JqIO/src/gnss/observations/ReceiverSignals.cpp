#include "gnss/observations/ReceiverSignals.h"

namespace JqIO::Gnss {
namespace {

constexpr struct SignalRow {
    int system;
    int type;
    std::string_view rinex;
    std::string_view hcn; // empty: left out
} Signals[] = {
    {0, 0, "G1C", "G1C"},  {0, 3, "G1L", ""},     {0, 9, "G2W", "G2W"},  {0, 14, "G5Q", "G5X"},
    {0, 17, "G2L", ""},    {1, 0, "R1C", "R1C"},  {1, 1, "R2C", ""},     {1, 5, "R2C", "R2C"},
    {3, 1, "E1B", ""},     {3, 2, "E1C", "E1X"},  {3, 12, "E5Q", "E5X"}, {3, 17, "E7Q", "E7X"},
    {4, 0, "C2I", "C2I"},  {4, 4, "C2I", ""},     {4, 1, "C7I", ""},     {4, 5, "C7I", ""},
    {4, 17, "C7I", "C7I"}, {4, 2, "C6I", ""},     {4, 6, "C6I", ""},     {4, 21, "C6I", "C6I"},
    {4, 7, "C1P", ""},     {4, 8, "C1P", ""},     {4, 9, "C5P", ""},     {4, 12, "C5P", ""},
    {4, 13, "C7D", "C7Z"}, {5, 0, "J1C", "J1C"},  {5, 3, "J1L", ""},     {5, 9, "J2L", "J2X"},
    {5, 17, "J2L", ""},    {5, 14, "J5Q", "J5X"},
};

constexpr SignalRow Unknown{};

const SignalRow& RowOf(const TrackedSignal& signal)
{
    for (const SignalRow& row : Signals)
        if (row.system == signal.system && row.type == signal.type)
            return row;
    return Unknown;
}

} // namespace

TrackedSignal TrackedSignal::Of(std::uint32_t status, bool oem)
{
    return {.system = int(status >> 16 & 7),
            .type = int(status >> 21 & 31),
            .extraBit = (status >> 26 & 1) != 0,
            .oem = oem};
}

std::string_view RinexSignalName(const TrackedSignal& signal)
{
    const std::string_view name = RowOf(signal).rinex;
    return name == "G2W" && signal.extraBit ? "G2S" : name;
}

std::string_view GnsSignalName(const TrackedSignal& signal)
{
    return signal.oem ? RowOf(signal).rinex : RinexSignalName(signal);
}

std::string_view HcnSignalName(const TrackedSignal& signal)
{
    return RowOf(signal).hcn;
}

std::string DescribeSignal(const TrackedSignal& signal)
{
    constexpr const char* Systems[] = {"GPS", "GLONASS", "SBAS",  "Galileo",
                                       "BDS", "QZSS",    "NavIC", "?"};
    const std::string_view name = RinexSignalName(signal);
    return name.empty() ? Systems[signal.system] + (' ' + std::to_string(signal.type))
                        : std::string(name);
}

} // namespace JqIO::Gnss
