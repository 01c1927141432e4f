#pragma once

#include "app/RandomAccessFile.h"
#include "pointcloud/JlasReader.h"

#include <memory>

namespace DeVozIO {

/// A package, open for one query. Indexes and unpacked blocks are shared by the whole process and
/// known by the file's path, size and time, so a rebuilt package never meets those of the old one.
class JlasBlockSource {
public:
    using Entries = std::vector<const JlasIndexEntry*>;
    using Take = std::function<void(std::size_t position, std::span<const JlasPointRecord>)>;
    enum class Caching { On, Off };

    /// Throws as ReadJlasPackage does.
    explicit JlasBlockSource(const std::string& path);

    const JlasOpenedPackage& Package() const { return *m_package; }

    /// The entries of a level whose bounds are wanted, in file order.
    Entries Select(std::uint32_t level, const JqDomain::PointCloudBoxFilter& isWanted) const;

    /// Hands over each entry's points in order and on the calling thread, while other threads
    /// unpack the next. Throws for a damaged block; `take` may throw to stop.
    void Read(const Entries& entries, Caching caching, const Take& take) const;

private:
    struct Block;
    std::shared_ptr<const Block> Unpack(const JlasIndexEntry& entry, const char* cutShort) const;
    std::shared_ptr<const Block> ReadPackageBlockCached(const JlasIndexEntry& entry) const;

    std::string m_fileKey;
    std::shared_ptr<const JlasOpenedPackage> m_package;
    JqShared::RandomAccessFile m_file;
};

} // namespace DeVozIO
