#pragma once

#include "gnss/observations/FileCursor.h"

#include <cstdint>

/// RTCM 3 streams, as receivers and drones record them.
namespace JqIO::Gnss {

/// A frame that passed its check: three bytes, the message, three bytes of CRC.
class RtcmFrame {
public:
    RtcmFrame() = default;
    explicit RtcmFrame(std::string_view bytes) : m_bytes(bytes) {}

    std::string_view Bytes() const { return m_bytes; }
    int MessageId() const { return int(Bits(0, 12)); }
    bool IsMessage(int first, int last) const
    {
        return MessageId() >= first && MessageId() <= last;
    }
    /// At most 32 bits of the message; 0 beyond its end.
    std::uint32_t Bits(std::size_t start, std::size_t count) const;

private:
    std::string_view m_bytes;
};

/// The same frame with other bits in its message, and the CRC that goes with them.
std::string WithRtcmBits(const RtcmFrame& frame, std::size_t start, std::size_t count,
                         std::uint32_t value);

/// Finds the sound frames of a stream, whatever lies between them.
class RtcmFrameReader {
public:
    explicit RtcmFrameReader(FileCursor& file) : m_file(file) {}

    /// False at the end of the file. The frame lasts until the next call.
    bool ReadNext(RtcmFrame& frame);

    /// How many places begin like a frame behind a sound one, but aren't sound themselves.
    int DamagedCount() const { return m_damagedCount; }

private:
    FileCursor& m_file;
    int m_damagedCount = 0;
    bool m_behindFrame = false;
};

} // namespace JqIO::Gnss
