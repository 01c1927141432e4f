#include "terrain/SourceHeightCache.h"

#include "Errors.h"
#include "terrain/TerrainPackageRecords.h"

#include <gdal_priv.h>

#include <algorithm>

namespace DeVozIO {

using namespace JqDomain;

SourceHeightCache::SourceHeightCache(GDALRasterBand& band) : m_coding(ReadElevationCoding(band))
{
    band.GetBlockSize(&m_pieceWidth, &m_blockHeight);
    Require(m_pieceWidth > 0 && m_blockHeight > 0, "源 tif 波段读取失败");
    const int leastRows = std::max(16, 65536 / m_pieceWidth);
    m_pieceHeight = m_blockHeight * std::max(1, leastRows / m_blockHeight);
    // A window may lie on four pieces, however large they are.
    m_capacity = std::max<std::size_t>(4, MaxBytes / sizeof(float) / m_pieceWidth / m_pieceHeight);
}

std::vector<float> SourceHeightCache::Load(GDALRasterBand& band, int column, int row)
{
    const GDALDataType type = band.GetRasterDataType();
    const int pixelBytes = GDALGetDataTypeSizeBytes(type);
    const std::size_t blockPixels = std::size_t(m_pieceWidth) * m_blockHeight;
    const int top = row * m_pieceHeight;
    const int blocks = (std::min(m_pieceHeight, band.GetYSize() - top) - 1) / m_blockHeight + 1;
    std::vector<std::byte> block(blockPixels * pixelBytes);
    std::vector<float> heights(blocks * blockPixels);
    for (int i = 0; i < blocks; ++i) {
        Require(band.ReadBlock(column, top / m_blockHeight + i, block.data()) == CE_None,
                "源 tif 波段读取失败");
        GDALCopyWords64(block.data(), type, pixelBytes, &heights[i * blockPixels], GDT_Float32,
                        sizeof(float), blockPixels);
    }
    const ElevationCoding coding = m_coding;
    bool untagged = false;
    for (float& height : heights) {
        untagged |= coding.isUntaggedHole(height);
        height = IsValidHeight(height) && !coding.isNoData(height) ? coding.height(height) : NAN;
    }
    if (untagged)
        m_hasUntaggedHoles = true;
    return heights;
}

std::shared_ptr<const SourceHeightCache::Piece> SourceHeightCache::Get(GDALRasterBand& band,
                                                                       int column, int row)
{
    std::shared_ptr<Piece> piece;
    {
        const std::lock_guard lock(m_mutex);
        auto& entry = m_pieces[{column, row}];
        if (!entry)
            entry = std::make_shared<Piece>();
        piece = entry;
        piece->lastUse = ++m_uses;
        if (m_pieces.size() > m_capacity)
            m_pieces.erase(std::ranges::min_element(
                m_pieces, {}, [](const auto& kept) { return kept.second->lastUse; }));
    }
    const std::lock_guard lock(piece->loading);
    if (piece->heights.empty())
        piece->heights = Load(band, column, row);
    return piece;
}

void SourceHeightCache::Read(GDALRasterBand& band, const PixelWindow& window,
                             std::vector<float>& heights)
{
    heights.resize(std::size_t(window.width) * window.height);
    const int right = window.x + window.width, bottom = window.y + window.height;
    for (int row = window.y / m_pieceHeight; row <= (bottom - 1) / m_pieceHeight; ++row) {
        for (int column = window.x / m_pieceWidth; column <= (right - 1) / m_pieceWidth; ++column) {
            const auto piece = Get(band, column, row);
            const int left = column * m_pieceWidth, top = row * m_pieceHeight;
            const int x = std::max(left, window.x);
            const int count = std::min(left + m_pieceWidth, right) - x;
            for (int y = std::max(top, window.y); y < std::min(top + m_pieceHeight, bottom); ++y)
                std::copy_n(&piece->heights[std::size_t(y - top) * m_pieceWidth + (x - left)],
                            count,
                            &heights[std::size_t(y - window.y) * window.width + (x - window.x)]);
        }
    }
}

} // namespace DeVozIO
