#include "pointcloud/LasSources.h"

#include "Errors.h"
#include "LasReader.h"
#include "jobs/ParallelFor.h"
#include "jobs/ParallelInOrder.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <cmath>
#include <filesystem>
#include <map>

namespace DeVozIO {

using namespace JqDomain;

std::string CleanCloudPath(const std::string& path)
{
    const QString trimmed = ToQString(path).trimmed();
    return QDir::cleanPath(QDir::fromNativeSeparators(trimmed)).toStdString();
}

std::string AbsoluteCloudPath(const std::string& path)
{
    const QString clean = ToQString(CleanCloudPath(path));
    return clean.isEmpty() ? ""
                           : QDir::cleanPath(QFileInfo(clean).absoluteFilePath()).toStdString();
}

bool HasSuffix(const std::string& path, const char* suffix)
{
    return QFileInfo(ToQString(path)).suffix().toLower() == suffix;
}

bool IsLasPath(const std::string& path)
{
    return HasSuffix(path, "las") || HasSuffix(path, "laz");
}

bool IsJlasPath(const std::string& path)
{
    return HasSuffix(path, "jlas");
}

std::string FileKey(const std::string& path)
{
    std::error_code missing; // opening will say so
    const auto size = std::filesystem::file_size(path, missing);
    const auto time = std::filesystem::last_write_time(path, missing).time_since_epoch().count();
    return AbsoluteCloudPath(path) + '|' + std::to_string(size) + '|' + std::to_string(time);
}

QString FolderPackagePath(const QString& folder)
{
    const QString name = QDir(folder).dirName();
    return QDir(folder).filePath((name.trimmed().isEmpty() ? "点云集合" : name) + ".jlas");
}

// Many writers state the extent before they round the points to the file's steps. So that the
// outermost points stay inside, an edge moves outwards to the step that it rounds to.
PointCloudBounds ExtentOf(const Las::Header& header)
{
    Las::Xyz low = header.minimum, high = header.maximum;
    for (int axis = 0; axis < 3; ++axis) {
        const double scale = header.layout.scale[axis], offset = header.layout.offset[axis];
        const auto stored = [&](double value) {
            const double steps = std::round((value - offset) / scale);
            return std::isfinite(steps) ? steps * scale + offset : value;
        };
        low[axis] = std::min(low[axis], stored(low[axis]));
        high[axis] = std::max(high[axis], stored(high[axis]));
    }
    return {low[0], high[0], low[1], high[1], low[2], high[2]};
}

std::string OutsideHeadersText(std::uint64_t pointCount)
{
    return pointCount ? std::to_string(pointCount) + " 个点位于文件头范围之外。" : "";
}

PackageSourceScan ScanPackageSource(const std::string& path)
{
    const std::string clean = CleanCloudPath(path);
    const QFileInfo file(ToQString(clean));
    Require(file.isFile() && file.size() > 0, "点云源文件不存在或为空：" + clean);
    const Las::Header header = Las::ReadHeader(clean);
    const JlasSourceRecord record{
        .path = AbsoluteCloudPath(clean),
        .fileBytes = std::uint64_t(file.size()),
        .lastModifiedMs = file.lastModified().toMSecsSinceEpoch(),
        .pointCount = header.pointCount,
        .pointLength = std::uint32_t(header.layout.RecordLength()),
        .adjustedStandardGpsTime = header.HasAdjustedStandardGpsTime(),
        .hasGpsTime = header.layout.format.HasGpsTime(),
        .minEast = header.minimum[0],
        .maxEast = header.maximum[0],
        .minNorth = header.minimum[1],
        .maxNorth = header.maximum[1],
    };
    return {record, header};
}

SourceMatch MatchSources(const std::vector<JlasSourceRecord>& sources,
                         const std::vector<std::string>& files)
{
    constexpr qint64 CoarsestClockMs = 2000; // of a USB stick's file system
    const auto nameOf = [](const std::string& path) {
        return QFileInfo(ToQString(path)).fileName();
    };
    std::multimap<QString, std::size_t> byName;
    for (std::size_t i = 0; i < sources.size(); ++i)
        byName.emplace(nameOf(sources[i].path), i);
    SourceMatch match{.places = std::vector<std::string>(sources.size())};
    for (const std::string& path : files) {
        const QFileInfo file(ToQString(path));
        const qint64 time = file.lastModified().toMSecsSinceEpoch();
        const auto [first, last] = byName.equal_range(file.fileName());
        const auto found = std::find_if(first, last, [&](const auto& entry) {
            const JlasSourceRecord& source = sources[entry.second];
            return match.places[entry.second].empty() && file.size() == qint64(source.fileBytes) &&
                   std::abs(time - source.lastModifiedMs) <= CoarsestClockMs;
        });
        (found == last ? match.others.emplace_back() : match.places[found->second]) = path;
    }
    return match;
}

void StreamLasBlocks(const std::string& path,
                     const std::function<void(const Las::PointBlock&)>& take)
{
    constexpr std::uint64_t mostBytes = 8 << 20;
    auto first = std::make_unique<Las::Reader>(path);
    const std::uint64_t count = first->GetHeader().pointCount;
    const std::uint64_t length = first->GetHeader().layout.RecordLength();
    const std::uint64_t step = first->FreeSeekStep();
    const std::uint64_t wanted = std::min<std::uint64_t>(100'000, mostBytes / length);
    if (step == 0 || step > wanted || count <= wanted) {
        for (Las::PointBlock block; first->Read(block, wanted);)
            take(block);
        return;
    }

    struct Slot {
        std::unique_ptr<Las::Reader> reader;
        Las::PointBlock block;
    };
    const std::uint64_t slice = wanted / step * step;
    std::vector<Slot> work(SlotsFor(mostBytes));
    work.front().reader = std::move(first);
    JqShared::ParallelInOrder((count - 1) / slice + 1, work.size(),
                              [&](std::size_t index, unsigned slot) {
                                  auto& [reader, block] = work[slot];
                                  if (!reader)
                                      reader = std::make_unique<Las::Reader>(path);
                                  reader->Seek(index * slice);
                                  reader->Read(block, slice);
                                  Require(block.Size() == std::min(slice, count - index * slice),
                                          "点云源文件在读取期间被修改：" + path);
                              },
                              [&](std::size_t, unsigned slot) { take(work[slot].block); });
}

unsigned SlotsFor(std::uint64_t bytesPerBlock)
{
    const std::uint64_t fitting = (256 << 20) / std::max<std::uint64_t>(bytesPerBlock, 1);
    return std::clamp<std::uint64_t>(fitting, 1, JqShared::HardwareThreads());
}

} // namespace DeVozIO
