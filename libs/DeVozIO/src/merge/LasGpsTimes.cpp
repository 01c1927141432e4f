#include "merge/LasGpsTimes.h"

#include "Errors.h"
#include "app/RandomAccessFile.h"
#include "pointcloud/LasSources.h"

namespace DeVozIO {
namespace {

std::vector<double> SampleTimes(const std::string& path, const Las::Header& header)
{
    JqShared::RandomAccessFile file;
    Require(file.OpenRead(path), "无法读取点云 GPS 时间：" + path);
    const std::string cutOff = "点云 GPS 时间读取中断：" + path;
    const std::uint64_t length = header.layout.RecordLength(), count = header.pointCount;
    Require(header.pointDataOffset <= file.Size() &&
                count <= (file.Size() - header.pointDataOffset) / length,
            cutOff);
    std::vector<double> times(std::min<std::uint64_t>(count, 4096));
    for (std::size_t i = 0; i < times.size(); ++i) {
        const std::uint64_t point = i == 0 ? 0 : i * (count - 1) / (times.size() - 1);
        Require(
            file.Read(header.pointDataOffset + point * length + header.layout.format.GpsTimeAt(),
                      &times[i], sizeof(double)),
            cutOff);
    }
    return times;
}

} // namespace

JqAlgorithm::GpsTimeRange ReadLasGpsTimeRange(const std::string& path,
                                              const JqShared::CancelCallback& canceled)
{
    const Las::Header header = Las::ReadHeader(path);
    JqAlgorithm::GpsTimeRange range;
    if (!header.layout.format.HasGpsTime())
        return range;
    if (!header.compressed) {
        for (const double time : SampleTimes(path, header))
            range.Add(time, header.HasAdjustedStandardGpsTime());
        return range;
    }
    StreamLasBlocks(path, [&](const Las::PointBlock& block) {
        JqShared::ThrowIfCanceled(canceled);
        // A block lasts seconds, so its first and last moment stand for all of it.
        double first = INFINITY, last = -INFINITY;
        for (std::size_t i = 0; i < block.Size(); ++i) {
            if (const double time = block.GpsTime(i); std::isfinite(time)) {
                first = std::min(first, time);
                last = std::max(last, time);
            }
        }
        for (const double time : {first, last})
            range.Add(time, header.HasAdjustedStandardGpsTime());
    });
    return range;
}

} // namespace DeVozIO
