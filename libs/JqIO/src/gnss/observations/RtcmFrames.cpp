#include "gnss/observations/RtcmFrames.h"

#include <array>
#include <utility>

namespace JqIO::Gnss {
namespace {

constexpr std::size_t FrameHeadSize = 3;
constexpr std::size_t FrameCrcSize = 3;

constexpr auto CrcTable = [] {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t byte = 0; byte < table.size(); ++byte) {
        std::uint32_t crc = byte << 16;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc << 1 ^ (crc & 0x800000 ? 0x1864CFB : 0);
        table[byte] = crc;
    }
    return table;
}();

/// CRC-24Q; 0 over a whole frame with its own.
std::uint32_t Crc24(std::string_view bytes)
{
    std::uint32_t crc = 0;
    for (const char byte : bytes)
        crc = (crc << 8 & 0xFFFFFF) ^ CrcTable[crc >> 16 ^ std::uint8_t(byte)];
    return crc;
}

bool BeginsLikeFrame(std::string_view bytes)
{
    return bytes.size() >= FrameHeadSize && bytes[0] == '\xD3' && std::uint8_t(bytes[1]) < 4;
}

std::size_t FrameSize(std::string_view start)
{
    return FrameHeadSize + (std::uint8_t(start[1]) << 8 | std::uint8_t(start[2])) + FrameCrcSize;
}

} // namespace

std::uint32_t RtcmFrame::Bits(std::size_t start, std::size_t count) const
{
    if (FrameHeadSize * 8 + start + count + FrameCrcSize * 8 > m_bytes.size() * 8)
        return 0;
    std::uint32_t value = 0;
    for (std::size_t bit = FrameHeadSize * 8 + start; count > 0; ++bit, --count)
        value = value << 1 | (std::uint8_t(m_bytes[bit / 8]) >> (7 - bit % 8) & 1);
    return value;
}

std::string WithRtcmBits(const RtcmFrame& frame, std::size_t start, std::size_t count,
                         std::uint32_t value)
{
    std::string bytes(frame.Bytes().substr(0, frame.Bytes().size() - FrameCrcSize));
    for (std::size_t bit = FrameHeadSize * 8 + start + count; count > 0; --count, value >>= 1) {
        --bit;
        const auto mask = char(0x80 >> bit % 8);
        bytes[bit / 8] = char(value & 1 ? bytes[bit / 8] | mask : bytes[bit / 8] & ~mask);
    }
    const std::uint32_t crc = Crc24(bytes);
    return bytes + char(crc >> 16) + char(crc >> 8) + char(crc);
}

bool RtcmFrameReader::ReadNext(RtcmFrame& frame)
{
    for (auto start = m_file.Peek(FrameHeadSize); !start.empty();
         start = m_file.Peek(FrameHeadSize)) {
        if (BeginsLikeFrame(start)) {
            const std::size_t size = FrameSize(start);
            const std::string_view bytes = m_file.Peek(size);
            if (bytes.size() == size && Crc24(bytes) == 0) {
                m_file.Skip(size);
                m_behindFrame = true;
                frame = RtcmFrame(bytes);
                return true;
            }
            m_damagedCount += m_behindFrame;
        }
        m_behindFrame = false;
        m_file.Skip(1);
    }
    return false;
}

} // namespace JqIO::Gnss
