#include "flightlayers/SortieFiles.h"

#include "LasReader.h"
#include "OrderStatistics.h"
#include "app/RandomAccessFile.h"
#include "pointcloud/LasSources.h"
#include "trajectory/GpsWeekTime.h"

#include <QString>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;
using JqDomain::PointCloudBounds;

/// Standard deviations: metres, and minutes of arc.
struct SmrmsgRecord {
    double time, north, east, down, velocity[3], roll, pitch, heading;
};
static_assert(sizeof(SmrmsgRecord) == 80);

/// Fewer than 400,000, evenly spread.
std::vector<SmrmsgRecord> SampleSmrmsg(const std::string& path,
                                       const JqShared::CancelCallback& canceled)
{
    JqShared::RandomAccessFile file;
    if (!file.OpenRead(path) || file.Size() % sizeof(SmrmsgRecord) != 0)
        return {};
    const std::uint64_t count = file.Size() / sizeof(SmrmsgRecord),
                        step = std::max<std::uint64_t>(1, count / 200000);
    std::vector<SmrmsgRecord> samples, chunk;
    for (std::uint64_t first = 0; first < count; first += chunk.size()) {
        JqShared::ThrowIfCanceled(canceled);
        chunk.resize(std::min(1000 * step, count - first));
        if (!file.Read(first * sizeof(SmrmsgRecord), chunk))
            return {};
        for (std::size_t i = 0; i < chunk.size(); i += step)
            if (const SmrmsgRecord& r = chunk[i];
                std::isfinite(r.north + r.east + r.down + r.roll + r.pitch + r.heading))
                samples.push_back(r);
    }
    return samples;
}

} // namespace

LasTileInfo ReadLasTileInfo(const std::string& path)
{
    const auto [record, header] = ScanPackageSource(path);
    LasTileInfo tile{record, Las::DeclaredSpatialReference(header)};
    if (const auto written = Las::WktRecordSpatialReference(header); written.IsProjected()) {
        tile.projectionConflict =
            !tile.spatialReference.IsEmpty() && !tile.spatialReference.IsSame(written);
        tile.spatialReference = written;
    }
    return tile;
}

CloudExtent ReadCloudExtent(const std::string& path, const JqShared::CancelCallback& canceled)
{
    PointCloudBounds points = PointCloudBounds::Empty();
    const auto include = [&](const Las::PointBlock& block) {
        JqShared::ThrowIfCanceled(canceled);
        for (std::size_t i = 0; i < block.Size(); ++i)
            points.Include(block.X(i), block.Y(i), 0);
    };
    Las::Reader reader(path);
    constexpr std::uint64_t Probe = 1000;
    const std::uint64_t count = reader.GetHeader().pointCount;
    Las::PointBlock block;
    for (const std::uint64_t place :
         {std::uint64_t(0), count / 2, count - std::min(count, Probe)}) {
        reader.Seek(place);
        if (reader.Read(block, Probe))
            include(block);
    }
    const JqDomain::MapExtent stated = ExtentOf(reader.GetHeader()).Range();
    if (count == 0 || stated.Contains(points.Range()))
        return {stated};
    StreamLasBlocks(path, include);
    return {points.Range(), true};
}

std::string DescribeCoordinateReference(const Las::SpatialReference& system, bool wktPreferred)
{
    if (!system.IsValid() || (!wktPreferred && system.HorizontalEpsgCode()))
        return system.Description();
    const auto meridian = system.CentralMeridian();
    const std::string detail =
        meridian ? "中央子午线 " + QString::number(*meridian).toStdString() + "°" : "自定义参数";
    if (wktPreferred)
        return "WKT 投影（" + detail + "，参数优先）";
    return (system.ProjectedName().empty() ? "投影坐标系" : system.ProjectedName()) + "（" +
           detail + "）";
}

Track ReadAlignedTrack(const std::string& path, double referenceGpsTime,
                       const SbetToCloudTransform& transform,
                       const JqShared::CancelCallback& canceled)
{
    Track track = ReadSbetTrack(path, transform, canceled);
    std::erase_if(track, [](const TrackPoint& point) {
        return !std::isfinite(point.roll + point.pitch + point.heading);
    });
    for (TrackPoint& point : track)
        point.time = AlignToWeek(point.time, referenceGpsTime);
    return track;
}

JqDomain::SmrmsgAccuracySummary SummarizeSmrmsg(const std::vector<std::string>& paths,
                                                const JqShared::CancelCallback& canceled)
{
    std::vector<SmrmsgRecord> records;
    for (const std::string& path : paths)
        std::ranges::copy(SampleSmrmsg(AbsoluteCloudPath(path), canceled),
                          std::back_inserter(records));
    const auto p95 = [&](auto measure) {
        std::vector<double> values;
        std::ranges::transform(records, std::back_inserter(values), measure);
        return Percentile95(DistancesFrom(0, std::move(values)));
    };
    JqDomain::SmrmsgAccuracySummary summary{.available = !records.empty(),
                                            .samples = std::ssize(records),
                                            .horizontalP95 = p95([](const SmrmsgRecord& record) {
                                                return std::hypot(record.north, record.east);
                                            }),
                                            .verticalP95 = p95(&SmrmsgRecord::down),
                                            .rollP95 = p95(&SmrmsgRecord::roll),
                                            .pitchP95 = p95(&SmrmsgRecord::pitch),
                                            .headingP95 = p95(&SmrmsgRecord::heading)};
    summary.exceeded = summary.horizontalP95 > 0.10 || summary.verticalP95 > 0.15 ||
                       summary.rollP95 > 3 || summary.pitchP95 > 3 || summary.headingP95 > 10;
    return summary;
}

} // namespace DeVozIO
