#pragma once

#include "SharedCache.h"

#include <gdal.h>

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Terrolan {

/// One band of a window that was read, rows from the top. Never changed once it is filled.
struct RasterBlock {
    int width = 0;
    int height = 0;
    GDALDataType dataType = GDT_Byte;
    std::vector<std::uint8_t> data;

    /// `Sample` must be the block's data type.
    template <class Sample>
    std::span<const Sample> samples() const
    {
        return {reinterpret_cast<const Sample*>(data.data()), data.size() / sizeof(Sample)};
    }
};

using RasterBlockPtr = std::shared_ptr<const RasterBlock>;

struct BlockKey {
    std::string storeKey;
    /// Band, level, window, buffer size, data type, resampling, and 1 for a mask.
    std::array<int, 11> request;

    auto operator<=>(const BlockKey&) const = default;
};

/// Keeps the blocks that were used last, up to a number of bytes. Any thread may use it.
class RasterBlockCache {
public:
    explicit RasterBlockCache(std::int64_t budgetBytes) : m_blocks(budgetBytes) {}

    RasterBlockPtr find(const BlockKey& key) { return m_blocks.Find(key); }

    /// A block beyond the budget isn't kept.
    void insert(const BlockKey& key, const RasterBlockPtr& block)
    {
        m_blocks.Insert(key, block, block->data.size());
    }

    void purge(const std::string& storeKey)
    {
        m_blocks.DropIf([&](const BlockKey& key) { return key.storeKey == storeKey; });
    }

private:
    DeVozIO::SharedCache<BlockKey, RasterBlock> m_blocks;
};

} // namespace Terrolan
