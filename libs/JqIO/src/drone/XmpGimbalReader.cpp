#include "drone/XmpGimbalReader.h"

#include "gnss/GpsTime.h"
#include "text/TextColumns.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace JqIO {
namespace {

using namespace std::string_view_literals;

constexpr uchar MarkerPrefix = 0xFF;
constexpr uchar EndOfImage = 0xD9;
constexpr uchar StartOfScan = 0xDA;
constexpr uchar Application1 = 0xE1; // Exif or XMP

bool HasLength(uchar marker)
{
    return marker > 0x01 && (marker < 0xD0 || marker > 0xD8);
}

/// The marker of the next segment with content; nothing where the image data begin.
std::optional<uchar> NextSegment(QFile& file)
{
    bool afterPrefix = false;
    for (char byte; file.getChar(&byte);) {
        const auto marker = uchar(byte);
        if (afterPrefix && (marker == EndOfImage || marker == StartOfScan))
            break;
        if (afterPrefix && marker != MarkerPrefix && HasLength(marker))
            return marker;
        afterPrefix = marker == MarkerPrefix;
    }
    return std::nullopt;
}

std::string_view PacketIn(std::string_view segment)
{
    constexpr std::string_view closing = "</x:xmpmeta>";
    const auto start = segment.find("<x:xmpmeta");
    const auto end = segment.find(closing, start);
    return end == segment.npos ? "" : segment.substr(start, end + closing.size() - start);
}

/// When the photo was taken, from the beginning of its Exif segment: the earliest time there, for
/// an editor adds its own. Each is text such as 2024:05:01 10:00:01 with a zero behind it.
double TimeIn(std::string_view exif)
{
    constexpr std::string_view Zeros = "0000:00:00 00:00:00\0"sv;
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    double earliest = NAN;
    for (std::size_t start = 0; start + Zeros.size() <= exif.size(); ++start) {
        const auto text = exif.substr(start, Zeros.size());
        if (!std::ranges::equal(text, Zeros, {}, [&](char c) { return isDigit(c) ? '0' : c; }))
            continue;
        const auto part = [&](std::size_t from, std::size_t count) {
            return *JqShared::FieldAs<int>(text.substr(from, count));
        };
        if (const auto minute = JqDomain::Gnss::CalendarToSeconds(
                part(0, 4), part(5, 2), part(8, 2), part(11, 2), part(14, 2)))
            earliest = std::fmin(earliest, *minute + part(17, 2));
    }
    return earliest;
}

std::string ReadXmpPacket(const QString& path, double& takenAt)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.read(2) != "\xFF\xD8")
        return {};
    while (const auto marker = NextSegment(file)) {
        char length[2]; // counts itself
        if (file.read(length, 2) != 2)
            break;
        const qint64 size = qFromBigEndian<quint16>(length) - 2;
        if (size < 0)
            break;
        const bool isExif = marker == Application1 && file.peek(4) == "Exif";
        if (isExif)
            takenAt = TimeIn(file.peek(std::min<qint64>(size, 4096)).toStdString());
        if (marker != Application1 || isExif) { // long, for it holds a thumbnail
            if (!file.seek(file.pos() + size))
                break;
            continue;
        }
        const QByteArray segment = file.read(size);
        if (segment.size() != size)
            break;
        if (const auto packet = PacketIn({segment.data(), std::size_t(size)}); !packet.empty())
            return std::string(packet);
    }
    return {};
}

void ReadPlace(std::string_view packet, JqDomain::DjiGimbalAngles& angles)
{
    const auto read = [&](std::string_view name) {
        return JqShared::FieldAs<double>(JqShared::Trimmed(XmpAttributeValue(packet, name)));
    };
    const auto latitude = read("drone-dji:GpsLatitude");
    auto longitude = read("drone-dji:GpsLongitude");
    if (!longitude)
        longitude = read("drone-dji:GpsLongtitude");                    // so written by some drones
    if (!latitude || !longitude || (*latitude == 0 && *longitude == 0)) // 0 without satellites
        return;
    angles.latitude = *latitude;
    angles.longitude = *longitude;
}

} // namespace

std::string_view XmpAttributeValue(std::string_view packet, std::string_view name)
{
    for (const char quote : {'"', '\''}) {
        const std::string opening = std::string(name) + '=' + quote;
        const auto start = packet.find(opening);
        if (start == packet.npos)
            continue;
        packet.remove_prefix(start + opening.size());
        const auto end = packet.find(quote);
        return end == packet.npos ? "" : packet.substr(0, end);
    }
    return {};
}

JqDomain::DjiGimbalAngles ReadXmpGimbalAngles(const QString& photoPath)
{
    JqDomain::DjiGimbalAngles angles;
    const std::string packet = ReadXmpPacket(photoPath, angles.takenAt);
    angles.cameraModel = XmpAttributeValue(packet, "tiff:Model");
    const auto yawText = XmpAttributeValue(packet, "drone-dji:GimbalYawDegree");
    if (yawText.empty())
        return angles;

    ReadPlace(packet, angles);
    angles.valid = true;
    const auto read = [&](std::string_view text) {
        const auto degrees = JqShared::FieldAs<double>(JqShared::Trimmed(text));
        angles.valid &= degrees.has_value();
        return degrees.value_or(0);
    };
    angles.yaw = read(yawText);
    angles.pitch = read(XmpAttributeValue(packet, "drone-dji:GimbalPitchDegree"));
    angles.roll = read(XmpAttributeValue(packet, "drone-dji:GimbalRollDegree"));
    return angles;
}

} // namespace JqIO
