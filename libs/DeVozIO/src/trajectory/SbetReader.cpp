#include "trajectory/SbetReader.h"

#include "AngleUnits.h"
#include "GdalSetup.h"
#include "OrderStatistics.h"
#include "app/RandomAccessFile.h"
#include "gnss/GpsTime.h"
#include "pointcloud/LasSources.h"
#include "text/Utf8.h"
#include "trajectory/GpsWeekTime.h"

#include <QDateTime>
#include <QFileInfo>
#include <QRegularExpression>
#include <ogr_spatialref.h>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;

struct SbetRecord {
    double time, latitude, longitude, height, velocity[3], roll, pitch, heading, rest[7];
};
static_assert(sizeof(SbetRecord) == 136);

constexpr std::size_t RecordsPerChunk = 4096;

bool OpenWholeRecords(JqShared::RandomAccessFile& file, const std::string& path)
{
    return file.OpenRead(path) && file.Size() % sizeof(SbetRecord) == 0;
}

/// How many records make one sample. The usual step between the file's first ones tells the rate:
/// a mean over the file would take a gap for slowness.
std::size_t ThinningFor(const std::vector<SbetRecord>& firstRecords)
{
    std::vector<double> steps;
    for (std::size_t i = 1; i < firstRecords.size(); ++i)
        if (const double step = firstRecords[i].time - firstRecords[i - 1].time;
            step > 0 && std::isfinite(step))
            steps.push_back(step);
    return std::clamp(std::round(1 / (TrackSamplesPerSecond * MedianOf(std::move(steps)))), 1.0,
                      double(RecordsPerChunk));
}

/// The local time "yyyyMMddhhmmss" in the file's name. Without one, the last moment before the file
/// was written that has the time of the week of its first record: flights are computed and copied
/// in any order, but soon after they were flown.
double FlightTimeOf(const std::string& path)
{
    static const QRegularExpression stamp(R"((?<!\d)(20\d{12})(?!\d))");
    const QFileInfo file(ToQString(path));
    const QDateTime named =
        QDateTime::fromString(stamp.match(file.fileName()).captured(), "yyyyMMddhhmmss");
    if (named.isValid())
        return named.toSecsSinceEpoch();
    const QDateTime made = file.birthTime(), changed = file.lastModified();
    const double written = (made.isValid() ? std::min(made, changed) : changed).toSecsSinceEpoch();
    return written -
           TimeOfWeek(written - JqDomain::Gnss::GpsEpochSeconds - ReadSbetTimeRange(path).first);
}

} // namespace

SbetToCloudTransform::SbetToCloudTransform(const Las::SpatialReference& cloudSystem)
{
    JqGdal::InitializeGdalOnce();
    OGRSpatialReference geographic, cloud;
    geographic.SetWellKnownGeogCS("WGS84");
    Require(cloud.importFromWkt(cloudSystem.Wkt().c_str()) == OGRERR_NONE, "无法解析点云坐标系。");
    Require(cloud.IsProjected(), "点云必须使用以米为单位的投影坐标系。");
    for (OGRSpatialReference* system : {&geographic, &cloud})
        system->SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    m_transformation.reset(OGRCreateCoordinateTransformation(&geographic, &cloud));
    Require(m_transformation, "无法建立 SBET 航迹到点云坐标系的转换。");
}

void SbetToCloudTransform::ProjectTrackPoints(Track& track) const
{
    for (TrackPoint& point : track) {
        point.at = point.at * DegreesPerRadian;
        Require(m_transformation->Transform(1, &point.at.east, &point.at.north, &point.height),
                "SBET 航迹坐标投影失败。");
    }
}

std::pair<double, double> ReadSbetTimeRange(const std::string& path)
{
    JqShared::RandomAccessFile file;
    Require(OpenWholeRecords(file, path) && file.Size() > 0, "SBET 文件大小无效：" + path);
    double first = 0, last = 0;
    Require(file.Read(0, &first, sizeof first), "无法读取 SBET 文件：" + path);
    Require(file.Read(file.Size() - sizeof(SbetRecord), &last, sizeof last),
            "无法读取 SBET 时间范围：" + path);
    return {first, last};
}

std::vector<std::pair<double, std::string>> SbetFilesByStart(const std::vector<std::string>& paths)
{
    std::vector<std::pair<double, std::string>> files;
    for (const std::string& path : paths)
        files.emplace_back(ReadSbetTimeRange(AbsoluteCloudPath(path)).first,
                           AbsoluteCloudPath(path));
    std::ranges::stable_sort(files);
    return files;
}

Track ReadSbetTrack(const std::string& path, const SbetToCloudTransform& transform,
                    const JqShared::CancelCallback& canceled)
{
    JqShared::RandomAccessFile file;
    Require(OpenWholeRecords(file, path), "SBET 文件大小不是 136 字节的整数倍：" + path);
    const std::uint64_t count = file.Size() / sizeof(SbetRecord);
    Require(count > 0, "SBET 文件没有记录：" + path);
    Track track;
    std::vector<SbetRecord> records;
    std::uint64_t next = 0;
    std::size_t thinning = 1;
    for (std::uint64_t first = 0; first < count; first += records.size()) {
        JqShared::ThrowIfCanceled(canceled);
        records.resize(std::min<std::uint64_t>(RecordsPerChunk, count - first));
        Require(file.Read(first * sizeof(SbetRecord), records), "SBET 文件读取中断：" + path);
        if (first == 0)
            thinning = ThinningFor(records);
        for (; next < first + records.size(); next += thinning)
            if (const SbetRecord& r = records[next - first];
                std::isfinite(r.time + r.latitude + r.longitude + r.height))
                track.push_back(
                    {r.time, {r.longitude, r.latitude}, r.height, r.roll, r.pitch, r.heading});
    }
    transform.ProjectTrackPoints(track);
    return track;
}

SourceTrajectory LoadSourceTrajectory(const std::vector<std::string>& paths,
                                      const SbetToCloudTransform& transform,
                                      const JqShared::CancelCallback& canceled)
{
    const auto files = SbetFilesByStart(paths);
    std::vector<double> times;
    std::ranges::transform(paths, std::back_inserter(times), FlightTimeOf);
    SourceTrajectory trajectory{.acquisitionTime = std::ranges::min(times)};
    for (const auto& [start, path] : files)
        trajectory.tracks.push_back(ReadSbetTrack(path, transform, canceled));
    Require(!std::ranges::all_of(trajectory.tracks, &Track::empty), "匹配航迹中没有可用坐标记录。");
    return trajectory;
}

} // namespace DeVozIO
