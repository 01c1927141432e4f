#pragma once

#include <QByteArray>

#include <bitset>
#include <cstdint>
#include <string>

/// Made-up RTCM 3 frames.
namespace RtcmFileMaker {

/// Bits of a message, written one field after the other.
class Message {
public:
    Message(int id, int size) : m_size(size) { Put(id, 12); }

    Message& Put(std::uint64_t value, int count)
    {
        m_bits += std::bitset<64>(value).to_string().substr(64 - std::size_t(count));
        return *this;
    }

    Message& SkipTo(int bit)
    {
        m_bits.resize(std::size_t(bit), '0');
        return *this;
    }

    /// The CRC is computed bit by bit, as the standard prints it.
    QByteArray Frame()
    {
        SkipTo(m_size * 8);
        QByteArray frame("\xD3");
        frame += char(m_size >> 8);
        frame += char(m_size);
        for (std::size_t at = 0; at < m_bits.size(); at += 8)
            frame += char(std::bitset<8>(m_bits, at, 8).to_ulong());
        std::uint32_t crc = 0;
        for (const char byte : std::as_const(frame)) {
            crc ^= std::uint32_t(std::uint8_t(byte)) << 16;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc & 0x800000 ? crc << 1 ^ 0x1864CFB : crc << 1;
        }
        return frame + char(crc >> 16) + char(crc >> 8) + char(crc);
    }

private:
    int m_size;
    std::string m_bits;
};

enum System { Gps = 1074, Bds = 1124 };

/// One satellite, 70 light milliseconds away, on L1 C/A or B1I.
inline QByteArray Epoch(System system, std::uint32_t timeMs, int prn, bool othersFollow = false)
{
    constexpr int FirstSignal = 2;
    return Message(system, 30)
        .SkipTo(24)
        .Put(timeMs, 30)
        .Put(othersFollow, 1)
        .SkipTo(73)
        .Put(1ULL << (64 - prn), 64)
        .Put(1ULL << (32 - FirstSignal), 32)
        .Put(1, 1)
        .Put(70, 8)
        .SkipTo(73 + 64 + 32 + 1 + 18 + 15 + 22)
        .Put(15, 4) // locked for long
        .Put(0, 1)
        .Put(45, 6)
        .Frame();
}

/// Sent by G05 in this week, which is counted modulo 1024.
inline QByteArray Orbit(int week, int referenceSeconds)
{
    constexpr std::uint64_t RootOfAxis = 5153ULL << 19;
    return Message(1019, 61)
        .Put(5, 6)
        .Put(std::uint64_t(week % 1024), 10)
        .SkipTo(48)
        .Put(7, 8)
        .Put(std::uint64_t(referenceSeconds / 16), 16)
        .SkipTo(256)
        .Put(RootOfAxis, 32)
        .Put(std::uint64_t(referenceSeconds / 16), 16)
        .Frame();
}

} // namespace RtcmFileMaker
