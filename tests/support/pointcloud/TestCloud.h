#pragma once

#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "pointcloud/PointCloudRecords.h"

#include <cmath>
#include <concepts>
#include <fstream>

// Made-up point clouds for tests and benchmarks. The program must link Las and JqDomain.
namespace JqTest {

using CloudPoints = std::vector<JqDomain::PointCloudPackagePoint>;

/// Rolling ground under a scanner, with every field in use. A point depends only on its number,
/// and no two have the same GPS time.
struct TestCloud {
    std::uint64_t count = 1000;
    double east = 500'000; // the south-west corner
    double north = 3'380'000;
    double width = 100;
    double height = 100;
    bool shuffled = false; // else in the order of a flight, from south to north
    std::uint64_t seed = 1;

    JqDomain::PointCloudPackagePoint Point(std::uint64_t i) const
    {
        std::uint64_t state = i * 0x9E3779B97F4A7C15 + seed * 0xD1B54A32D192ED03;
        const auto random = [&state] {
            state = (state ^ (state >> 31)) * 6364136223846793005 + 1442695040888963407;
            return double(state >> 11) * 0x1p-53;
        };
        random();
        const double x = width * random();
        const double y = height * (shuffled ? random() : (double(i) + random()) / double(count));
        const double z = 50 + 8 * std::sin(x / 37) + 5 * std::cos(y / 23) + 0.05 * random();
        return {.x = east + x,
                .y = north + y,
                .z = z,
                .gpsTime = 1000.0 * double(seed) + double(i) * 1e-5,
                .red = std::uint16_t(int(255 * x / width) * 257),
                .green = std::uint16_t(int(255 * y / height) * 257),
                .blue = std::uint16_t(int(z * 3) * 257),
                .intensity = std::uint16_t(4000 * random()),
                .pointSourceId = std::uint16_t(1 + 4 * x / width),
                .scanAngle = std::int16_t(300 * (int(20 * x / width) - 10)),
                .classification = std::uint8_t(2 + i % 5),
                .returnNumber = std::uint8_t(1 + i % 3),
                .numberOfReturns = 3,
                .hasGpsTime = true,
                .hasRgb = true};
    }
};

/// Coordinates are stored in millimetres. A path that ends in .laz is compressed.
struct CloudFileOptions {
    int format = 3;
    int epsg = 0; // none
};

/// Writes `pointAt(0)` to `pointAt(count - 1)` without holding them all. `stored`, when given,
/// receives them as the file has them: rounded, and without the fields that the format lacks.
void WriteCloudPoints(const std::string& path, std::uint64_t count, const auto& pointAt,
                      const CloudFileOptions& options = {}, CloudPoints* stored = nullptr)
{
    Las::Header header;
    header.layout.format.id = options.format;
    header.compressed = path.ends_with(".laz") || path.ends_with(".LAZ");
    if (count > 0)
        header.layout.offset = {std::floor(pointAt(0).x), std::floor(pointAt(0).y), 0};
    if (options.epsg)
        Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(options.epsg));

    Las::Writer writer(path, header);
    for (std::uint64_t first = 0; first < count; first += 65536) {
        Las::PointBlock block(header.layout, std::min<std::uint64_t>(65536, count - first));
        for (std::size_t i = 0; i < block.Size(); ++i) {
            JqDomain::PointCloudPackagePoint p = pointAt(first + i);
            block.SetPosition(i, {p.x, p.y, p.z});
            block.SetGpsTime(i, p.gpsTime);
            block.SetColor(i, {p.red, p.green, p.blue});
            block.SetIntensity(i, p.intensity);
            block.SetPointSourceId(i, p.pointSourceId);
            block.SetScanAngleDegrees(i, p.scanAngle / 100.0);
            block.SetClassification(i, p.classification);
            block.SetReturn(i, p.returnNumber, p.numberOfReturns);
            if (!stored)
                continue;
            p.x = block.X(i);
            p.y = block.Y(i);
            p.z = block.Z(i);
            p.hasGpsTime = header.layout.format.HasGpsTime();
            p.hasRgb = header.layout.format.HasColor();
            if (!p.hasGpsTime)
                p.gpsTime = 0;
            if (!p.hasRgb)
                p.red = p.green = p.blue = 0;
            stored->push_back(p);
        }
        writer.Write(block);
    }
    writer.Close();
}

/// Returns the points as the file has them.
inline CloudPoints WriteCloud(const std::string& path, const TestCloud& cloud,
                              const CloudFileOptions& options = {})
{
    CloudPoints stored;
    WriteCloudPoints(
        path, cloud.count, [&](std::uint64_t i) { return cloud.Point(i); }, options, &stored);
    return stored;
}

/// A template only so that `{.count = 5}` means the function above.
template <std::same_as<CloudPoints> Points>
CloudPoints WriteCloud(const std::string& path, const Points& points,
                       const CloudFileOptions& options = {})
{
    CloudPoints stored;
    WriteCloudPoints(
        path, points.size(), [&](std::uint64_t i) { return points[i]; }, options, &stored);
    return stored;
}

/// Makes the header of a LAS or LAZ file claim another extent than its points have.
inline void SetHeaderExtent(const std::string& path, const JqDomain::MapExtent& range)
{
    const double values[] = {range.maxX, range.minX, range.maxY, range.minY};
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(179).write(reinterpret_cast<const char*>(values), sizeof values);
}

} // namespace JqTest
