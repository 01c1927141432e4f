#include "pointcloud/JlasReader.h"

#include "BlockCompression.h"
#include "Errors.h"
#include "app/RandomAccessFile.h"
#include "pointcloud/JlasMetadata.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageProcessor.h"

#include <QString>

#include <cmath>
#include <map>

namespace DeVozIO {

using namespace JqDomain;
using JqShared::RandomAccessFile;

namespace {

/// Whether `count` items of `size` bytes from `offset` on end at or before `end`. Nothing can wrap.
bool EndsBy(std::uint64_t end, std::uint64_t offset, std::uint64_t count, std::uint64_t size = 1)
{
    return offset <= end && count <= (end - offset) / size;
}

JlasHeader ReadHeader(const RandomAccessFile& file)
{
    const std::uint64_t size = file.Size();
    const JlasHeader known;
    JlasHeader header;
    Require(size >= sizeof header, "JLAS 文件头不完整。");
    Require(file.Read(0, &header, sizeof header), "JLAS 文件头读取失败。");
    Require(header.magic == known.magic && header.version == known.version &&
                header.byteOrderMark == known.byteOrderMark &&
                header.headerSize == known.headerSize &&
                header.pointRecordSize == known.pointRecordSize,
            "JLAS 文件标识、版本或点记录尺寸无效。");
    Require(header.metadataLength <= JlasMostMetadataBytes &&
                EndsBy(size, header.metadataOffset, header.metadataLength) &&
                EndsBy(size, header.indexOffset, header.indexEntryCount, sizeof(JlasIndexEntry)) &&
                header.dataOffset <= size,
            "JLAS 元数据、数据区或索引区越界。");
    return header;
}

bool IsComplete(const PointCloudPackageInfo& info, const JlasHeader& header)
{
    const auto isUsable = [](const JlasLevelRecord& level) {
        return level.sampleStep >= 1 && level.tileCountX >= 1 && level.tileCountY >= 1;
    };
    const std::array extent = {info.minX, info.maxX, info.minY, info.maxY, info.minZ, info.maxZ};
    return !info.sources.empty() && !info.levels.empty() &&
           info.levels.size() == header.levelCount && std::ranges::all_of(info.levels, isUsable) &&
           std::ranges::all_of(extent, [](double value) { return std::isfinite(value); });
}

PointCloudPackageInfo ReadInfo(const RandomAccessFile& file, const JlasHeader& header)
{
    const auto& [minX, maxX, minY, maxY, minZ, maxZ] = header.extent;
    PointCloudPackageInfo info{
        .valid = true,
        .version = int(header.version),
        .pointCount = header.pointCount,
        .minX = minX,
        .maxX = maxX,
        .minY = minY,
        .maxY = maxY,
        .minZ = minZ,
        .maxZ = maxZ,
        .hasGpsTime = (header.flags & JlasGpsTimeFlag) != 0,
        .hasRgb = (header.flags & JlasRgbFlag) != 0,
    };
    QByteArray json(header.metadataLength, Qt::Uninitialized);
    Require(file.Read(header.metadataOffset, json.data(), json.size()), "无法定位 JLAS 元数据。");
    ReadPackageMetadata(json, info);
    Require(IsComplete(info, header), "JLAS 来源或金字塔层级元数据不完整。");
    info.message = QString("JLAS V%1：%2 个源文件，%3 个点，%4 层金字塔。")
                       .arg(info.version)
                       .arg(info.sources.size())
                       .arg(info.pointCount)
                       .arg(info.levels.size())
                       .toStdString();
    return info;
}

bool IsSound(const JlasIndexEntry& entry, const JlasHeader& header)
{
    return entry.level < header.levelCount && entry.pointCount >= 1 &&
           entry.pointCount <= JlasMostPointsPerBlock &&
           entry.rawSize == entry.pointCount * sizeof(JlasPointRecord) &&
           entry.compressedSize <= ZstdCompressedBound(entry.rawSize) &&
           EndsBy(header.indexOffset, entry.blockOffset, entry.compressedSize);
}

/// In pieces, so that a count that the file merely claims takes no memory.
std::vector<JlasIndexEntry> ReadIndex(const RandomAccessFile& file, const JlasHeader& header)
{
    std::vector<JlasIndexEntry> index;
    while (index.size() < header.indexEntryCount) {
        const std::size_t first = index.size();
        index.resize(std::min<std::uint64_t>(first + 4096, header.indexEntryCount));
        const auto piece = std::span(index).subspan(first);
        Require(file.Read(header.indexOffset + first * sizeof(JlasIndexEntry), piece),
                "JLAS 索引区读取不完整。");
        for (const JlasIndexEntry& entry : piece)
            Require(IsSound(entry, header), "JLAS 空间块索引无效。");
    }
    return index;
}

std::vector<JlasTileSummary> SummarizeFinestTiles(const std::vector<JlasIndexEntry>& index)
{
    std::vector<JlasTileSummary> tiles;
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t> places;
    for (const JlasIndexEntry& entry : index) {
        if (entry.level != 0)
            continue;
        const auto [place, isNew] = places.try_emplace({entry.tileX, entry.tileY}, tiles.size());
        if (isNew)
            tiles.push_back({entry.tileX, entry.tileY, 0, entry.bounds.minZ, entry.bounds.maxZ});
        JlasTileSummary& tile = tiles[place->second];
        tile.pointCount += entry.pointCount;
        tile.minZ = std::min(tile.minZ, entry.bounds.minZ);
        tile.maxZ = std::max(tile.maxZ, entry.bounds.maxZ);
    }
    return tiles;
}

} // namespace

JlasOpenedPackage ReadJlasPackage(const std::string& path)
{
    Require(IsJlasPath(path), "点云集合必须使用 .jlas 后缀。");
    RandomAccessFile file;
    Require(file.OpenRead(path), "无法打开 JLAS 文件：" + path);

    JlasOpenedPackage package;
    package.header = ReadHeader(file);
    package.info = ReadInfo(file, package.header);
    package.info.path = AbsoluteCloudPath(path);
    package.index = ReadIndex(file, package.header);
    package.info.finestTiles = SummarizeFinestTiles(package.index);
    return package;
}

PointCloudPackageInfo PointCloudPackageProcessor::InspectPackage(const std::string& path)
{
    try {
        return ReadJlasPackage(CleanCloudPath(path)).info;
    } catch (...) {
        return {.path = path, .message = JqShared::CurrentErrorText()};
    }
}

} // namespace DeVozIO
