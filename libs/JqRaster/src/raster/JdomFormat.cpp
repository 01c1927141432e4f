#include "raster/JdomFormat.h"

#include "Errors.h"

#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace JqRaster {

std::size_t JdomDescription::FindTileIndex(int level, int column, int row) const
{
    Require(level >= 0 && level < std::ssize(levels), "JDOM 中不存在请求的金字塔层级");
    const JdomLevel& found = levels[level];
    Require(column >= 0 && std::uint64_t(column) < found.tilesX && row >= 0 &&
                std::uint64_t(row) < found.tilesY,
            "JDOM 图块坐标超出层级目录范围");
    const std::uint64_t index = found.firstTile + row * found.tilesX + column;
    Require(index < tileCount, "JDOM 图块索引溢出");
    return index;
}

std::uint32_t JdomDescription::TileSpan(std::uint64_t levelSide, std::uint64_t position) const
{
    return std::min<std::uint64_t>(tileSize, levelSide - position * tileSize);
}

std::vector<JdomLevel> BuildLevelPlan(std::uint64_t width, std::uint64_t height,
                                      std::uint32_t tileSize)
{
    std::vector<JdomLevel> levels;
    if (width == 0 || height == 0 || tileSize == 0)
        return levels;
    for (JdomLevel level{.width = width, .height = height};; ++level.index) {
        level.tilesX = (level.width - 1) / tileSize + 1;
        level.tilesY = (level.height - 1) / tileSize + 1;
        level.tileCount = level.tilesX * level.tilesY;
        levels.push_back(level);
        if (level.width == 1 && level.height == 1)
            return levels;
        level.firstTile += level.tileCount;
        level.width -= level.width / 2;
        level.height -= level.height / 2;
        level.scale *= 2;
    }
}

std::uint64_t CountTiles(const std::vector<JdomLevel>& levels)
{
    return levels.empty() ? 0 : levels.back().firstTile + levels.back().tileCount;
}

std::uint32_t Crc32(std::span<const std::uint8_t> bytes)
{
    return crc32_z(0, bytes.data(), bytes.size());
}

std::uint32_t HeaderChecksum(JdomHeader header)
{
    header.headerCrc32 = 0;
    return Crc32(std::bit_cast<std::array<std::uint8_t, sizeof header>>(header));
}

bool HasJdomSuffix(const std::string& path)
{
    return strcasecmp(std::filesystem::path(path).extension().c_str(), ".jdom") == 0;
}

} // namespace JqRaster
