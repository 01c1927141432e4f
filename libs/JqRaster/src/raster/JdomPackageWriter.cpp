#include "raster/JdomPackageWriter.h"

#include "Errors.h"
#include "app/ScratchFiles.h"

#include <algorithm>
#include <filesystem>

namespace JqRaster {
namespace {

namespace fs = std::filesystem;

JdomHeader LayOut(const JdomDescription& info)
{
    Require(info.width > 0 && info.height > 0 && info.tileSize > 0 &&
                info.tileSize <= MaxTileSize && !info.levels.empty(),
            "JDOM 写入参数不完整");
    Require(info.projectionWkt.size() <= MaxDirectoryEnd, "JDOM 投影 WKT 超过安全上限");
    Require(std::max(info.width, info.height) <= MaxImageSize,
            "JDOM 图块数量无效或超过当前进程上限");
    Require(info.levels == BuildLevelPlan(info.width, info.height, info.tileSize),
            "JDOM 层目录不连续或图块数量不一致");

    JdomHeader h{.tileSize = info.tileSize,
                 .levelCount = std::uint32_t(info.levels.size()),
                 .width = info.width,
                 .height = info.height,
                 .geoTransform = info.geoTransform,
                 .extent = info.extent,
                 .metadataLength = info.projectionWkt.size(),
                 .tileCount = CountTiles(info.levels)};
    h.levelDirectoryOffset = (h.metadataOffset + h.metadataLength + 7) / 8 * 8;
    h.tileDirectoryOffset = h.levelDirectoryOffset + h.levelCount * sizeof(JdomLevel);
    h.dataOffset = h.tileDirectoryOffset + h.tileCount * sizeof(JdomTileRecord);
    Require(h.tileCount <= MaxDirectoryEnd && h.dataOffset <= MaxDirectoryEnd,
            "JDOM 元数据目录过大或发生整数溢出");
    h.fileSize = h.dataOffset;
    return h;
}

} // namespace

void JdomPackageWriter::Begin(const std::string& target, const JdomDescription& description,
                              bool overwrite)
{
    Reset();
    Require(!target.empty(), "JDOM 写入参数不完整");
    m_header = LayOut(description);
    m_info = description;
    m_info.tileCount = m_header.tileCount;
    m_target = target;
    m_overwrite = overwrite;
    RequireFreeTarget();

    std::error_code failure;
    if (const fs::path folder = fs::path(target).parent_path(); !folder.empty())
        fs::create_directories(folder, failure);
    Require(!failure, "无法创建 JDOM 目标目录：" + failure.message());

    m_tiles.assign(m_info.tileCount, {});
    const std::string temporary = JqShared::MakeScratchPath(target);
    Require(m_file.CreateNew(temporary), "无法创建 JDOM 临时文件");
    m_temporary = temporary;
    // The header comes last, so that no reader accepts the file before it is whole.
    if (!m_file.Write(m_header.metadataOffset, m_info.projectionWkt) ||
        !m_file.Write(m_header.levelDirectoryOffset, m_info.levels)) {
        m_file.Close();
        ThrowRuntimeError("初始化 JDOM 元数据区失败");
    }
}

void JdomPackageWriter::RequireFreeTarget() const
{
    std::error_code unknown;
    const bool taken = m_overwrite ? fs::is_directory(m_target, unknown)
                                   : fs::exists(fs::symlink_status(m_target, unknown));
    Require(!taken, "目标 JDOM 已存在，且未允许覆盖");
}

EncodedTile JdomPackageWriter::EncodeTile(const RgbImage& image, int quality) const
{
    Require(image.IsValid() && std::max(image.width, image.height) <= m_info.tileSize,
            "JDOM 图块 RGB 数据或尺寸无效");
    EncodedTile tile{.width = std::uint16_t(image.width),
                     .height = std::uint16_t(image.height),
                     .jpeg = EncodeJpegRgb(image, quality)};
    Require(tile.jpeg.size() <= MaxTileBytes, "JDOM JPEG 图块尺寸超过安全上限");
    tile.crc32 = Crc32(tile.jpeg);
    return tile;
}

void JdomPackageWriter::AppendTile(int level, int column, int row, const EncodedTile& tile)
{
    Require(m_file.IsOpen(), "JDOM 写入器未打开");
    JdomTileRecord& record = m_tiles[m_info.FindTileIndex(level, column, row)];
    Require(record.size == 0, "JDOM 图块被重复写入");
    if (!m_file.Write(m_header.fileSize, tile.jpeg)) {
        m_file.Close(); // the first failure is final
        ThrowRuntimeError("写入 JDOM JPEG 图块失败");
    }
    record = {.offset = m_header.fileSize,
              .size = std::uint32_t(tile.jpeg.size()),
              .crc32 = tile.crc32,
              .width = tile.width,
              .height = tile.height,
              .level = std::uint32_t(level),
              .column = std::uint32_t(column),
              .row = std::uint32_t(row)};
    m_header.fileSize += record.size;
}

void JdomPackageWriter::WriteTile(int level, int column, int row, const RgbImage& image,
                                  int quality)
{
    AppendTile(level, column, row, EncodeTile(image, quality));
}

void JdomPackageWriter::ReadBackTileRgb(int level, int column, int row, RgbImage& image) const
{
    Require(m_file.IsOpen(), "JDOM 写入器未打开或读取结果为空");
    const JdomTileRecord& record = m_tiles[m_info.FindTileIndex(level, column, row)];
    Require(record.size > 0, "请求的 JDOM 子图块尚未写入");
    std::vector<std::uint8_t> jpeg(record.size);
    Require(m_file.Read(record.offset, jpeg), "读取刚写入的 JDOM 子图块失败");
    Require(Crc32(jpeg) == record.crc32, "刚写入的 JDOM 子图块 CRC32 校验失败");
    DecodeJpegRgb(jpeg, record.width, record.height, image);
}

void JdomPackageWriter::Finish()
{
    Require(m_file.IsOpen(), "JDOM 写入器未打开或已经完成");
    Require(std::ranges::count(m_tiles, 0u, &JdomTileRecord::size) == 0,
            "JDOM 仍有未写入的图块，拒绝生成不完整文件");
    m_header.headerCrc32 = HeaderChecksum(m_header);
    Require(m_file.Write(m_header.tileDirectoryOffset, m_tiles) &&
                m_file.Write(0, &m_header, sizeof m_header) && m_file.FlushAndClose(),
            "回写 JDOM 文件头或图块目录失败");

    RequireFreeTarget(); // a build can take long
    std::error_code failure;
    fs::rename(m_temporary, m_target, failure);
    Require(!failure, "无法提交 JDOM 临时文件：" + failure.message());
    m_temporary.clear();
}

void JdomPackageWriter::Reset()
{
    m_file.Close();
    std::error_code ignored;
    if (!m_temporary.empty())
        fs::remove(m_temporary, ignored);
    m_temporary.clear();
    m_tiles.clear();
}

} // namespace JqRaster
