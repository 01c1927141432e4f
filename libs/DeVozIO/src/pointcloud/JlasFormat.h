#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <bit>
#include <span>

// The bytes of a .jlas file, as docs/formats/jlas.md lists them.
namespace DeVozIO {

static_assert(std::endian::native == std::endian::little, "Records are copied as they are stored");

/// In the header's flags and in those of a point.
inline constexpr unsigned JlasGpsTimeFlag = 1;
inline constexpr unsigned JlasRgbFlag = 2;

inline constexpr std::uint64_t JlasMostPointsPerBlock = 4'000'000;
inline constexpr std::uint64_t JlasMostMetadataBytes = 64 << 20;

/// A new one has the values that every package starts with.
struct JlasHeader {
    std::array<char, 8> magic = {"JQCLOUD"};
    std::uint32_t version = 2;
    std::uint32_t byteOrderMark = 0x01020304;
    std::uint32_t headerSize = 160;
    std::uint32_t pointRecordSize = 52;
    std::uint32_t flags = 0;
    std::uint32_t levelCount = 0;
    std::uint64_t pointCount = 0;
    std::uint64_t metadataOffset = 0;
    std::uint64_t metadataLength = 0;
    std::uint64_t dataOffset = 0;
    std::uint64_t indexOffset = 0;
    std::uint64_t indexEntryCount = 0;
    JqDomain::PointCloudBounds extent;
    std::array<std::uint8_t, 32> reserved = {};
};
static_assert(sizeof(JlasHeader) == 160);

struct JlasIndexEntry {
    std::uint32_t level = 0;
    std::uint32_t tileX = 0;
    std::uint32_t tileY = 0;
    std::uint32_t chunk = 0;
    std::uint64_t pointCount = 0;
    std::uint64_t blockOffset = 0;
    std::uint64_t compressedSize = 0;
    std::uint64_t rawSize = 0;
    JqDomain::PointCloudBounds bounds;
};
static_assert(sizeof(JlasIndexEntry) == 96);

#pragma pack(push, 4)
/// Its doubles are not aligned: copy them, and take no reference to one.
struct JlasPointRecord {
    double x, y, z, gpsTime;
    std::uint16_t red, green, blue, intensity, pointSourceId;
    std::int16_t scanAngle;
    std::uint16_t sourceIndex, flags;
    std::uint8_t classification, returnNumber, numberOfReturns, reserved;

    JqDomain::PointCloudPackagePoint Decoded() const
    {
        return {x,
                y,
                z,
                gpsTime,
                red,
                green,
                blue,
                intensity,
                pointSourceId,
                scanAngle,
                sourceIndex,
                classification,
                returnNumber,
                numberOfReturns,
                (flags & JlasGpsTimeFlag) != 0,
                (flags & JlasRgbFlag) != 0};
    }
};
#pragma pack(pop)
static_assert(sizeof(JlasPointRecord) == 52);

inline std::span<std::uint8_t> BytesOf(std::span<JlasPointRecord> records)
{
    return {reinterpret_cast<std::uint8_t*>(records.data()), records.size_bytes()};
}

} // namespace DeVozIO
