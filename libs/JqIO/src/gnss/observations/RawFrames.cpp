#include "gnss/observations/RawFrames.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/SiteFields.h"

#include <zlib.h>

namespace JqIO::Gnss {
namespace {

struct FrameLayout {
    std::string_view sync;
    std::size_t headerSize;
    std::size_t payloadSizeOffset;
    std::size_t weekOffset; // the milliseconds of the week follow
};

constexpr FrameLayout OemFrame{OemSync, 28, 8, 14};
constexpr FrameLayout NativeFrame{NativeSync, 24, 6, 10};
constexpr std::size_t CrcSize = 4;
constexpr std::size_t RecordCountSize = 4;
constexpr std::size_t MaximumRecordCount = 2048;

} // namespace

std::uint32_t FrameCrc32(std::string_view bytes)
{
    // zlib inverts before and after; inverting twice more takes that back.
    const auto* data = reinterpret_cast<const Bytef*>(bytes.data());
    return ~std::uint32_t(crc32_z(0xFFFFFFFF, data, bytes.size()));
}

FrameFault ReadFrame(FileCursor& file, bool oem, RawFrame& frame)
{
    const FrameLayout& layout = oem ? OemFrame : NativeFrame;
    std::string_view bytes = file.Peek(layout.headerSize);
    if (bytes.size() < layout.headerSize)
        return FrameFault::CutHeader;
    if (!bytes.starts_with(layout.sync) || (oem && bytes[3] != char(layout.headerSize)))
        return FrameFault::BadHeader;

    const std::size_t payloadSize = LittleEndianAt<std::uint16_t>(bytes, layout.payloadSizeOffset);
    const std::size_t crcOffset = layout.headerSize + payloadSize;
    bytes = file.Peek(crcOffset + CrcSize);
    if (bytes.size() < crcOffset + CrcSize)
        return FrameFault::CutBody;
    if (FrameCrc32(bytes.substr(0, crcOffset)) != LittleEndianAt<std::uint32_t>(bytes, crcOffset))
        return FrameFault::BadCrc;

    const int week = LittleEndianAt<std::uint16_t>(bytes, layout.weekOffset);
    const double seconds = LittleEndianAt<std::uint32_t>(bytes, layout.weekOffset + 2) / 1000.0;
    if (week == 0 || seconds >= JqDomain::Gnss::SecondsPerWeek)
        return FrameFault::BadTime;

    frame = {.oem = oem,
             .messageId = LittleEndianAt<std::uint16_t>(bytes, 4),
             .timeGps = JqDomain::Gnss::GpsWeekToGpsSeconds(week, seconds),
             .header = bytes.substr(0, layout.headerSize),
             .payload = bytes.substr(layout.headerSize, payloadSize)};
    file.Skip(bytes.size());
    return FrameFault::None;
}

std::string_view FindSignalName(std::span<const SignalName> table, const TrackedSignal& signal)
{
    for (const SignalName& entry : table) {
        if (entry.system == signal.system && entry.type == signal.type)
            return entry.name;
    }
    return {};
}

std::optional<std::size_t> ObservationLayout::RecordCount(std::string_view payload) const
{
    if (payload.size() < RecordCountSize)
        return std::nullopt;
    const std::size_t count = LittleEndianAt<std::uint32_t>(payload, 0);
    if (count > MaximumRecordCount || payload.size() != RecordCountSize + count * recordSize)
        return std::nullopt;
    return count;
}

void RawEpochSummary::Add(const RawFrame& frame, const ObservationLayout& layout)
{
    const auto count = layout.RecordCount(frame.payload);
    Require(count.has_value(), m_format.badLength);
    if (*count == 0)
        return;
    AddEpoch(frame.timeGps);
    for (std::size_t i = 0; i < *count; ++i) {
        const auto status = LittleEndianAt<std::uint32_t>(
            frame.payload, RecordCountSize + i * layout.recordSize + layout.statusOffset);
        const TrackedSignal signal{.system = int(status >> 16 & 7),
                                   .type = int(status >> 21 & 31),
                                   .extraBit = (status >> 26 & 1) != 0,
                                   .oem = frame.oem};
        if (!m_seen[signal.Key()])
            AddSignal(signal);
    }
}

void RawEpochSummary::AddEpoch(double timeGps)
{
    Require(timeGps > m_record.endGps, m_format.notAscending);
    if (m_record.startGps != 0) {
        // Frames count milliseconds; unrounded, 5 Hz would give an interval of 0.1999998 s.
        const double step = std::round((timeGps - m_record.endGps) * 1000) / 1000;
        m_record.interval = m_record.interval == 0 ? step : std::min(m_record.interval, step);
    }
    ExtendPeriod(m_record, timeGps);
}

void RawEpochSummary::AddSignal(const TrackedSignal& signal)
{
    m_seen[signal.Key()] = true;
    m_names.insert(m_format.nameOf(signal));
    m_record.signalTypes.clear();
    for (const std::string& name : m_names)
        m_record.signalTypes += name + ' ';
}

} // namespace JqIO::Gnss
