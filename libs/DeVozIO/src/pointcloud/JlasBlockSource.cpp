#include "pointcloud/JlasBlockSource.h"

#include "BlockCompression.h"
#include "Errors.h"
#include "SharedCache.h"
#include "jobs/ParallelInOrder.h"
#include "pointcloud/LasSources.h"

namespace DeVozIO {
namespace {

std::shared_ptr<const JlasOpenedPackage> OpenCached(const std::string& path, const std::string& key)
{
    static SharedCache<std::string, JlasOpenedPackage> cache(64 << 20);
    if (auto known = cache.Find(key))
        return known;
    const auto package = std::make_shared<JlasOpenedPackage>(ReadJlasPackage(path));
    return cache.Insert(key, package,
                        package->header.metadataLength + std::span(package->index).size_bytes());
}

} // namespace

struct JlasBlockSource::Block {
    /// Left untouched, so that a size which the file merely claims takes no memory.
    explicit Block(std::size_t count)
        : memory(std::make_unique_for_overwrite<JlasPointRecord[]>(count)),
          points(memory.get(), count)
    {
    }

    std::unique_ptr<JlasPointRecord[]> memory;
    std::span<JlasPointRecord> points;
};

JlasBlockSource::JlasBlockSource(const std::string& path)
    : m_fileKey(FileKey(path)), m_package(OpenCached(path, m_fileKey))
{
    Require(m_file.OpenRead(path), "无法打开 JLAS 数据区。");
}

JlasBlockSource::Entries
JlasBlockSource::Select(std::uint32_t level, const JqDomain::PointCloudBoxFilter& isWanted) const
{
    Entries entries;
    for (const JlasIndexEntry& entry : m_package->index)
        if (entry.level == level && isWanted(entry.bounds))
            entries.push_back(&entry);
    return entries;
}

void JlasBlockSource::Read(const Entries& entries, Caching caching, const Take& take) const
{
    std::uint64_t largest = 0;
    for (const JlasIndexEntry* entry : entries)
        largest = std::max(largest, entry->rawSize + entry->compressedSize);
    std::vector<std::shared_ptr<const Block>> blocks(SlotsFor(largest));
    JqShared::ParallelInOrder(
        entries.size(), blocks.size(),
        [&](std::size_t i, unsigned slot) {
            blocks[slot] = caching == Caching::On ? ReadPackageBlockCached(*entries[i])
                                                  : Unpack(*entries[i], "JLAS 块读取不完整。");
        },
        [&](std::size_t i, unsigned slot) {
            const auto block = std::move(blocks[slot]);
            // Two entries may claim the same bytes with different counts.
            Require(block->points.size() == entries[i]->pointCount, "JLAS 点记录不完整。");
            take(i, block->points);
        });
}

std::shared_ptr<const JlasBlockSource::Block> JlasBlockSource::Unpack(const JlasIndexEntry& entry,
                                                                      const char* cutShort) const
{
    const auto memory = std::make_unique_for_overwrite<std::uint8_t[]>(entry.compressedSize);
    const std::span packed(memory.get(), entry.compressedSize);
    Require(m_file.Read(entry.blockOffset, packed), cutShort);
    const auto block = std::make_shared<Block>(entry.pointCount);
    DecompressZstd(packed, BytesOf(block->points));
    return block;
}

std::shared_ptr<const JlasBlockSource::Block>
JlasBlockSource::ReadPackageBlockCached(const JlasIndexEntry& entry) const
{
    static SharedCache<std::string, Block> cache(256 << 20);
    const std::string key = m_fileKey + '|' + std::to_string(entry.blockOffset) + '|' +
                            std::to_string(entry.compressedSize);
    if (auto known = cache.Find(key))
        return known;
    return cache.Insert(key, Unpack(entry, "JLAS 空间块读取不完整。"), entry.rawSize);
}

} // namespace DeVozIO
