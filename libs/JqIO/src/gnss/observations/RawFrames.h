#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/FileCursor.h"
#include "gnss/observations/ReceiverSignals.h"

#include <cstdint>
#include <optional>
#include <set>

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

/// Finds the next sound frame, whatever stands before it. False at the end of the file.
bool FindFrame(FileCursor& file, RawFrame& frame);

/// Where the records of an observation message keep their status word.
struct ObservationLayout {
    std::size_t recordSize;
    std::size_t statusOffset;

    /// Nothing when the payload's length doesn't fit the count that it begins with.
    std::optional<std::size_t> RecordCount(std::string_view payload) const;
    std::string_view Record(std::string_view payload, std::size_t index) const;
};

inline constexpr int NativeObservationId = 12;
inline constexpr ObservationLayout NativeObservations{40, 36};
inline constexpr int OemObservationId = 43;
inline constexpr ObservationLayout OemObservations{44, 40};
inline constexpr int OemCompressedObservationId = 140;
inline constexpr ObservationLayout OemCompressedObservations{24, 0};

/// Null for a frame without observations.
const ObservationLayout* ObservationLayoutOf(const RawFrame& frame);

/// Gathers period, interval and signals from the observation messages of one file.
class RawEpochSummary {
public:
    struct Format {
        const char* badLength;
        const char* notAscending;
        std::string_view (*nameOf)(const TrackedSignal&); // empty for one that is left out
        const char* unnamed; // lists such a signal by system and type; null: not at all
    };

    RawEpochSummary(JqDomain::Gnss::ObservationFile& record, const Format& format)
        : m_record(record), m_format(format)
    {
    }

    /// Brings the record up to date, or throws one of the format's messages. A message without
    /// records is no epoch.
    void Add(const RawFrame& frame, const ObservationLayout& layout);

    /// Tells the user which signals are left out. To be called once, at the end.
    void NoteUnnamedSignals();

private:
    void AddEpoch(double timeGps);
    void AddSignal(const TrackedSignal& signal);

    JqDomain::Gnss::ObservationFile& m_record;
    Format m_format;
    std::array<bool, TrackedSignal::KeyCount> m_seen{};
    std::set<std::string> m_names;
    std::set<std::string> m_unnamed; // for the user
};

} // namespace JqIO::Gnss
