#include "raster/JdomPackageFile.h"

#include "Errors.h"

#include <algorithm>

namespace JqRaster {
namespace {

constexpr const char* DirectoryUnreadable = "读取 JDOM 元数据目录失败";

/// Whether `count` items from `offset` on end at or before `end`, without overflow.
bool Fits(std::uint64_t offset, std::uint64_t count, std::uint64_t itemSize, std::uint64_t end)
{
    return offset <= end && count <= (end - offset) / itemSize;
}

bool IsInRange(std::uint64_t value, std::uint64_t most)
{
    return value >= 1 && value <= most;
}

JdomHeader ReadHeader(const JqShared::RandomAccessFile& file)
{
    const std::uint64_t length = file.Size();
    JdomHeader h;
    Require(length >= sizeof h, "JDOM 文件过小");
    Require(file.Read(0, &h, sizeof h) && h.magic == JdomMagic, "JDOM 魔数不匹配");
    Require(h.version == 1 && h.headerSize == sizeof h && h.pixelFormat == 1 && h.compression == 1,
            "JDOM 版本、像素格式或压缩方式不受支持");
    Require(h.headerCrc32 == HeaderChecksum(h), "JDOM 文件头 CRC32 校验失败");
    Require(h.fileSize == length && IsInRange(h.width, MaxImageSize) &&
                IsInRange(h.height, MaxImageSize) && h.levelCount > 0 && h.tileCount > 0 &&
                IsInRange(h.tileSize, MaxTileSize) && h.metadataLength <= MaxDirectoryEnd &&
                h.dataOffset <= length,
            "JDOM 文件头尺寸或目录计数无效");
    Require(Fits(h.metadataOffset, h.metadataLength, 1, length) &&
                Fits(h.levelDirectoryOffset, h.levelCount, sizeof(JdomLevel), length) &&
                Fits(h.tileDirectoryOffset, h.tileCount, sizeof(JdomTileRecord),
                     std::min(h.dataOffset, MaxDirectoryEnd)),
            "JDOM 元数据目录越界");
    return h;
}

bool IsSoundTile(const JdomTileRecord& tile, std::uint64_t index, const JdomDescription& info,
                 std::uint64_t dataOffset)
{
    if (tile.level >= info.levels.size())
        return false;
    const JdomLevel& level = info.levels[tile.level];
    return tile.column < level.tilesX && tile.row < level.tilesY &&
           index == level.firstTile + tile.row * level.tilesX + tile.column &&
           tile.width == info.TileSpan(level.width, tile.column) &&
           tile.height == info.TileSpan(level.height, tile.row) &&
           IsInRange(tile.size, MaxTileBytes) && tile.offset >= dataOffset &&
           Fits(tile.offset, tile.size, 1, info.fileSize);
}

/// Ends at the first zero byte, so that a sparse file can't claim half a gigabyte of text.
std::string ReadText(const JqShared::RandomAccessFile& file, std::uint64_t offset,
                     std::uint64_t length)
{
    std::string text;
    while (text.size() < length) {
        std::string piece(std::min<std::uint64_t>(length - text.size(), 65536), '\0');
        Require(file.Read(offset + text.size(), piece), DirectoryUnreadable);
        text += piece.c_str();
        if (piece.find('\0') != piece.npos)
            break;
    }
    return text;
}

} // namespace

void JdomPackageFile::OpenRead(const std::string& path)
{
    Close();
    try {
        Require(HasJdomSuffix(path), "影像包必须使用 .jdom 后缀");
        Require(m_file.OpenRead(path), "无法打开 JDOM 文件");
        const JdomHeader header = ReadHeader(m_file);
        ReadDescription(header);
        ReadTileDirectory(header);
    } catch (...) {
        Close();
        throw;
    }
}

void JdomPackageFile::Close()
{
    m_file.Close();
    m_info = {};
    m_tiles = std::vector<JdomTileRecord>();
}

void JdomPackageFile::ReadDescription(const JdomHeader& header)
{
    const char* const badLevels = "JDOM 层目录记录无效或不连续";
    const auto plan = BuildLevelPlan(header.width, header.height, header.tileSize);
    Require(header.levelCount == plan.size(), badLevels);
    std::vector<JdomLevel> levels(plan.size());
    Require(m_file.Read(header.levelDirectoryOffset, levels), DirectoryUnreadable);
    for (JdomLevel& level : levels)
        level.reserved = 0;
    Require(levels == plan, badLevels);
    Require(CountTiles(levels) == header.tileCount, "JDOM 层目录与图块总数不一致");

    m_info = {.version = header.version,
              .tileSize = header.tileSize,
              .width = header.width,
              .height = header.height,
              .geoTransform = header.geoTransform,
              .extent = header.extent,
              .projectionWkt = ReadText(m_file, header.metadataOffset, header.metadataLength),
              .levels = levels,
              .tileCount = header.tileCount,
              .fileSize = header.fileSize};
}

void JdomPackageFile::ReadTileDirectory(const JdomHeader& header)
{
    // Piece by piece: memory is taken only for records that have proved sound.
    while (m_tiles.size() < header.tileCount) {
        const std::size_t first = m_tiles.size();
        m_tiles.resize(std::min<std::uint64_t>(header.tileCount, first + 32768));
        Require(m_file.Read(header.tileDirectoryOffset + first * sizeof(JdomTileRecord),
                            std::span(m_tiles).subspan(first)),
                DirectoryUnreadable);
        for (std::size_t index = first; index < m_tiles.size(); ++index)
            Require(IsSoundTile(m_tiles[index], index, m_info, header.dataOffset),
                    "JDOM 图块目录存在错位、越界或无效记录");
    }
}

void JdomPackageFile::ReadTileRgb(int level, int column, int row, RgbImage& image) const
{
    Require(IsOpen(), "JDOM 读取器未打开或结果参数为空");
    const JdomTileRecord& tile = m_tiles[m_info.FindTileIndex(level, column, row)];
    std::vector<std::uint8_t> jpeg(tile.size);
    Require(m_file.Read(tile.offset, jpeg), "读取 JDOM JPEG 图块失败");
    // Half a JPEG decodes without any error.
    Require(Crc32(jpeg) == tile.crc32, "JDOM JPEG 图块 CRC32 校验失败");
    DecodeJpegRgb(jpeg, tile.width, tile.height, image);
}

} // namespace JqRaster
