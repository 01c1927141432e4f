#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/FileCursor.h"

#include <cstdint>
#include <optional>
#include <set>
#include <span>

/// What GNS and HCN files share: binary frames in the OEM board's framing or the receiver's own.
namespace JqIO::Gnss {

inline constexpr std::string_view OemSync = "\xAA\x44\x12";
inline constexpr std::string_view NativeSync = "\xAA\x44\xB5";

/// CRC-32 with the reflected polynomial 0xEDB88320, starting at 0 and not inverted at the end.
std::uint32_t FrameCrc32(std::string_view bytes);

/// A frame that passed its checks. The views last until the file is read on.
struct RawFrame {
    bool oem = false;
    int messageId = 0;
    double timeGps = 0;
    std::string_view header;
    std::string_view payload;
};

enum class FrameFault { None, CutHeader, BadHeader, CutBody, BadCrc, BadTime };

/// Reads the frame at the cursor. The file moves on only when there is no fault.
FrameFault ReadFrame(FileCursor& file, bool oem, RawFrame& frame);

/// The signal that one observation record tracks, out of its channel status word.
struct TrackedSignal {
    static constexpr int KeyCount = 1024;

    int system = 0; // 0 GPS, 1 GLONASS, 3 Galileo, 4 BeiDou, 5 QZSS
    int type = 0;
    bool extraBit = false;
    bool oem = false;

    int Key() const { return system | type << 3 | extraBit << 8 | oem << 9; }
};

struct SignalName {
    int system;
    int type;
    std::string_view name;
};

/// Empty when the table lacks the signal.
std::string_view FindSignalName(std::span<const SignalName> table, const TrackedSignal& signal);

/// Where the records of an observation message keep their status word.
struct ObservationLayout {
    std::size_t recordSize;
    std::size_t statusOffset;

    /// Nothing when the payload's length doesn't fit the count that it begins with.
    std::optional<std::size_t> RecordCount(std::string_view payload) const;
};

inline constexpr int NativeObservationId = 12;
inline constexpr ObservationLayout NativeObservations{40, 36};
inline constexpr int OemObservationId = 43;
inline constexpr ObservationLayout OemObservations{44, 40};

/// Gathers period, interval and signals from the observation messages of one file.
class RawEpochSummary {
public:
    struct Format {
        const char* badLength;
        const char* notAscending;
        std::string (*nameOf)(const TrackedSignal&); // asked once for each signal; may throw
    };

    RawEpochSummary(JqDomain::Gnss::ObservationFile& record, const Format& format)
        : m_record(record), m_format(format)
    {
    }

    /// Brings the record up to date, or throws one of the format's messages. A message without
    /// records is no epoch.
    void Add(const RawFrame& frame, const ObservationLayout& layout);

private:
    void AddEpoch(double timeGps);
    void AddSignal(const TrackedSignal& signal);

    JqDomain::Gnss::ObservationFile& m_record;
    Format m_format;
    std::array<bool, TrackedSignal::KeyCount> m_seen{};
    std::set<std::string> m_names;
};

} // namespace JqIO::Gnss
