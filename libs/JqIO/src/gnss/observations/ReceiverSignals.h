#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace JqIO::Gnss {

/// The signal that one observation record of a GNS or HCN file tracks, out of its status word.
struct TrackedSignal {
    static constexpr int KeyCount = 1024;

    int system = 0; // 0 GPS, 1 GLONASS, 2 SBAS, 3 Galileo, 4 BDS, 5 QZSS, 6 NavIC
    int type = 0;
    bool extraBit = false;
    bool oem = false;

    static TrackedSignal Of(std::uint32_t status, bool oem);

    int Key() const { return system | type << 3 | extraBit << 8 | oem << 9; }
};

/// In RINEX 3, with the system's letter first: "G2S". Empty for an unknown signal.
std::string_view RinexSignalName(const TrackedSignal& signal);

/// In the project's list of a file's signals. Empty for a signal that the import leaves out.
std::string_view GnsSignalName(const TrackedSignal& signal);
std::string_view HcnSignalName(const TrackedSignal& signal);

/// For the user, whatever the signal: "C1P" or "BDS 23".
std::string DescribeSignal(const TrackedSignal& signal);

} // namespace JqIO::Gnss
