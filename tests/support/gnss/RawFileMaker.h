#pragma once

#include <QByteArray>

#include <cstdint>
#include <cstring>
#include <vector>

/// Made-up GNS and HCN files, in GPS week 2312 unless another is given.
namespace RawFileMaker {

inline constexpr double WeekStart = 1714262400; // 2024-04-28

enum Framing { Native, Oem };

template <class Number>
QByteArray With(QByteArray bytes, int offset, Number number)
{
    std::memcpy(bytes.data() + offset, &number, sizeof number);
    return bytes;
}

inline QByteArray WithText(QByteArray bytes, int offset, const QByteArray& text)
{
    return bytes.replace(offset, text.size(), text);
}

/// Bit by bit, as receiver manuals print it.
inline QByteArray WithCrc(const QByteArray& bytes)
{
    std::uint32_t crc = 0;
    for (const char byte : bytes) {
        crc ^= std::uint8_t(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
    }
    return bytes + With(QByteArray(4, 0), 0, crc);
}

inline QByteArray Frame(Framing framing, int id, std::uint32_t timeMs, const QByteArray& payload,
                        int week = 2312)
{
    const bool oem = framing == Oem;
    QByteArray header =
        QByteArray(oem ? "\xAA\x44\x12\x1C" : "\xAA\x44\xB5").leftJustified(oem ? 28 : 24, 0);
    header = With<std::uint16_t>(header, 4, id);
    header = With<std::uint16_t>(header, oem ? 8 : 6, payload.size());
    header = With<std::uint16_t>(header, oem ? 14 : 10, week);
    return WithCrc(With(header, oem ? 16 : 12, timeMs) + payload);
}

constexpr std::uint32_t Signal(int system, int type, bool extraBit = false)
{
    return system << 16 | type << 21 | extraBit << 26 | 0x1C04; // the low bits say "locked"
}

inline QByteArray Records(const std::vector<std::uint32_t>& statuses, int size, int statusOffset)
{
    QByteArray payload = With<std::uint32_t>(QByteArray(4, 0), 0, statuses.size());
    for (const std::uint32_t status : statuses)
        payload += With(QByteArray(size, '\x7F'), statusOffset, status);
    return payload;
}

inline QByteArray Epoch(Framing framing, std::uint32_t timeMs,
                        const std::vector<std::uint32_t>& statuses = {Signal(0, 0)})
{
    return framing == Oem ? Frame(Oem, 43, timeMs, Records(statuses, 44, 40))
                          : Frame(Native, 12, timeMs, Records(statuses, 40, 36));
}

/// At 30° N, 114° E, 50 m.
inline QByteArray GnsHeader(char format = '4', const QByteArray& station = "GP-01")
{
    QByteArray header = (QByteArray("ZHD COLLECTED DATA FILE") + format).leftJustified(672, 0);
    header = WithText(header, 25, "ver 100.0");
    header = With(With(With(header, 90, 0.5235987755982988), 98, 1.9896753472735358), 106, 50.0F);
    header = With<std::uint32_t>(header, 130, 1523);
    header = WithText(WithText(header, 140, "ANT-1 "), 160, "[ V90 ] 5.1");
    return WithText(WithText(header, 179, "ID:12345678"), 190, station);
}

inline QByteArray HcnHeader(QByteArray lines = {}, const QByteArray& version = "1.0")
{
    return ("HUACENAV COLLECTED DATA FILE\r\nver " + version + "\r\n" + lines.replace('\n', "\r\n"))
        .leftJustified(512, 0);
}

inline QByteArray PointRecord(int code, double seconds, const QByteArray& detail)
{
    QByteArray point = QByteArray("\x01\x0B\xF4").leftJustified(41, 0) + detail;
    point[3] = char(point.size() - 4);
    point[4] = char(code);
    point = With(With<std::uint16_t>(point, 5, 2312), 9, seconds);
    std::uint16_t sum = 0;
    for (const char byte : std::as_const(point))
        sum += std::uint8_t(byte);
    return point + With(QByteArray(2, 0), 0, sum);
}

inline QByteArray PointStart(double seconds, const QByteArray& name = "P1")
{
    return PointRecord(6, seconds, char(name.size()) + name);
}

inline QByteArray PointHeight(double seconds, int method, float height)
{
    return PointRecord(12, seconds, With(QByteArray(5, char(method)), 1, height));
}

inline QByteArray PointEnd(double seconds, std::uint32_t duration)
{
    return PointRecord(7, seconds, With(QByteArray(4, 0), 0, duration));
}

} // namespace RawFileMaker
