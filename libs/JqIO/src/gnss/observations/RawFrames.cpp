#include "gnss/observations/RawFrames.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/ImportNotes.h"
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

bool FindFrame(FileCursor& file, RawFrame& frame)
{
    for (auto sync = file.Peek(3); !sync.empty(); sync = file.Peek(3)) {
        const bool oem = sync == OemSync;
        if ((oem || sync == NativeSync) && ReadFrame(file, oem, frame) == FrameFault::None)
            return true;
        file.Skip(1);
    }
    return false;
}

const ObservationLayout* ObservationLayoutOf(const RawFrame& frame)
{
    if (!frame.oem)
        return frame.messageId == NativeObservationId ? &NativeObservations : nullptr;
    if (frame.messageId == OemObservationId)
        return &OemObservations;
    return frame.messageId == OemCompressedObservationId ? &OemCompressedObservations : nullptr;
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

std::string_view ObservationLayout::Record(std::string_view payload, std::size_t index) const
{
    return payload.substr(RecordCountSize + index * recordSize, recordSize);
}

void RawEpochSummary::Add(const RawFrame& frame, const ObservationLayout& layout)
{
    const auto count = layout.RecordCount(frame.payload);
    Require(count.has_value(), m_format.badLength);
    if (*count == 0)
        return;
    AddEpoch(frame.timeGps);
    for (std::size_t i = 0; i < *count; ++i) {
        const auto status =
            LittleEndianAt<std::uint32_t>(layout.Record(frame.payload, i), layout.statusOffset);
        const TrackedSignal signal = TrackedSignal::Of(status, frame.oem);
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
    const std::string_view name = m_format.nameOf(signal);
    if (name.empty())
        m_unnamed.insert(DescribeSignal(signal));
    if (!name.empty())
        m_names.emplace(name);
    else if (m_format.unnamed)
        m_names.insert(QString(m_format.unnamed).arg(signal.system).arg(signal.type).toStdString());
    m_record.signalTypes.clear();
    for (const std::string& each : m_names)
        m_record.signalTypes += each + ' ';
}

void RawEpochSummary::NoteUnnamedSignals()
{
    std::string list;
    for (const std::string& signal : m_unnamed)
        list += (list.empty() ? "" : "、") + signal;
    if (!list.empty())
        m_record.importWarnings.push_back(JqDomain::Gnss::UnsupportedSignalsNote + list);
}

} // namespace JqIO::Gnss
