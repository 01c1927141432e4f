#include "terrain/TerrainPackageFile.h"

#include "Errors.h"
#include "terrain/ConversionReport.h"
#include "terrain/LocalTerrainPackageConverter.h"
#include "terrain/TerrainPackageFormat.h"
#include "terrain/TerrainTileCodec.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>
#include <sstream>

namespace DeVozIO {

using namespace JqDomain;
using JqShared::RandomAccessFile;

namespace {

constexpr char Incomplete[] = "jqt 文件不完整";
constexpr char IndexUnreadable[] = "jqt 索引读取失败";

void ReadHeader(const RandomAccessFile& file, TerrainPackageInfo& info)
{
    const TerrainPackageHeader expected;
    TerrainPackageHeader header;
    Require(file.Read(0, &header, sizeof header), Incomplete);
    info.magicValid = header.magic == expected.magic;
    info.versionSupported = header.version == expected.version;
    info.version = header.version;
    info.sampleCount = header.sampleCount;
    info.dataType = header.dataType;
    info.compression = header.compression;
    info.minLod = header.minLod;
    info.maxLod = header.maxLod;
    info.minX = header.extent.minX;
    info.maxX = header.extent.maxX;
    info.minY = header.extent.minY;
    info.maxY = header.extent.maxY;
    info.tileCount = header.tileCount;
    info.indexOffset = header.indexOffset;
    info.dataOffset = header.dataOffset;

    Require(info.magicValid, "jqt 魔数无效");
    Require(info.versionSupported, "jqt 版本不受支持");
    Require(info.sampleCount != 0, "jqt 采样尺寸无效");
    Require(IsSupportedSampleCount(info.sampleCount), UnsupportedSampleCountText);
    Require(info.indexOffset == expected.indexOffset, "jqt 索引偏移无效");
    Require(
        info.dataOffset >= info.indexOffset && info.dataOffset <= std::uint64_t(info.fileSize) &&
            info.tileCount <= (info.dataOffset - info.indexOffset) / sizeof(TerrainTileIndexEntry),
        Incomplete);
}

/// In pieces: a sparse file can claim an index of any length, but its entries aren't valid.
std::vector<TerrainTileRecord> ReadIndex(const RandomAccessFile& file,
                                         const TerrainPackageInfo& info)
try {
    const std::uint64_t fileSize = info.fileSize;
    std::vector<TerrainTileRecord> tiles, piece;
    while (tiles.size() < info.tileCount) {
        piece.resize(std::min<std::uint64_t>(4096, info.tileCount - tiles.size()));
        Require(file.Read(info.indexOffset + tiles.size() * sizeof(TerrainTileIndexEntry), piece),
                IndexUnreadable);
        for (const TerrainTileRecord& tile : piece) {
            Require(tile.dataOffset >= info.dataOffset && tile.dataOffset <= fileSize,
                    "jqt 瓦片数据偏移无效");
            Require(tile.dataSize <= std::min(MaxTilePayloadBytes, fileSize - tile.dataOffset),
                    "jqt 瓦片数据范围越界");
        }
        tiles.insert(tiles.end(), piece.begin(), piece.end());
    }
    return tiles;
} catch (const std::bad_alloc&) {
    ThrowRuntimeError(IndexUnreadable);
}

std::string Summary(const TerrainPackageInfo& info)
{
    std::ostringstream text;
    text << "jqt 检查完成: file=" << info.filePath << ", version=" << info.version
         << ", tileCount=" << info.tileCount << ", sampleCount=" << info.sampleCount
         << ", dataType=" << DataTypeName(info.dataType)
         << ", compression=" << CompressionName(info.compression) << ", lodRange=" << info.minLod
         << '-' << info.maxLod
         << ", extent=" << ExtentText({info.minX, info.maxX, info.minY, info.maxY});
    return text.str();
}

TerrainPackageInfo OpenAndInspect(const std::string& path, RandomAccessFile& file)
{
    TerrainPackageInfo info{.filePath = path};
    info.valid = JqShared::Attempt(&info.message, [&] {
        Require(!path.empty(), "jqt 文件路径为空");
        Require(HasJdemSuffix(path), "高程包必须使用 .jdem 后缀。");
        const QFileInfo entry(ToQString(path));
        info.exists = entry.isFile();
        Require(info.exists, "jqt 文件不存在");
        info.fileSize = entry.size();
        Require(file.OpenRead(path), "jqt 文件无法打开");
        ReadHeader(file, info);
        info.tiles = ReadIndex(file, info);
        info.message = Summary(info);
    });
    return info;
}

} // namespace

bool HasJdemSuffix(std::string_view path)
{
    return ToQString(path).endsWith(".jdem", Qt::CaseInsensitive);
}

TerrainPackageInfo LocalTerrainPackageConverter::InspectJqt(const std::string& path)
{
    RandomAccessFile file;
    return OpenAndInspect(path, file);
}

TerrainPackageFile::TerrainPackageFile(const std::string& path)
    : m_info(OpenAndInspect(path, m_file))
{
    m_byKey.reserve(m_info.tiles.size());
    for (const TerrainTileRecord& tile : m_info.tiles)
        m_byKey.push_back(&tile);
    std::ranges::stable_sort(m_byKey, {}, &TerrainTileRecord::key);
}

const TerrainTileRecord* TerrainPackageFile::Find(const TileKey& key) const
{
    const auto found = std::ranges::equal_range(m_byKey, key, {}, &TerrainTileRecord::key);
    return found.empty() ? nullptr : found.back();
}

std::optional<std::vector<float>>
TerrainPackageFile::ReadHeights(const TerrainTileRecord& record) const
{
    thread_local ByteBlock stored;
    stored.resize(record.dataSize);
    if (!m_file.Read(record.dataOffset, stored))
        return {};
    return DecodeTerrainTile(m_info, record, stored);
}

} // namespace DeVozIO
