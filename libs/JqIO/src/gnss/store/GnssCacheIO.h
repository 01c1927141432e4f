#pragma once

#include <QByteArray>
#include <QJsonObject>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace JqIO::Gnss {

struct CacheBlock {
    int sequence = 0; // from 0, within its asset and kind
    double start = 0;
    double end = 0;
    QByteArray data;
};

using BlockCallback = std::function<void(const CacheBlock&)>;
using VerifyTick = std::function<void()>;

/// ReadBlocks from -WholeSpan to WholeSpan delivers every block.
inline constexpr double WholeSpan = 1e100;

/// A project container (.vezevo) or a cache (.jqcache): an SQLite file of assets, each made of
/// metadata and numbered blocks. Payloads are opaque; their SHA-256 is checked on every read.
/// Failures are thrown. A transaction that is still open when the object goes is discarded.
/// Use an object only on the thread that made it; any number may have one file open.
class CacheDatabase {
public:
    /// Writable, but never waits for the disk: for a file that is worthless after a crash.
    struct Scratch {
        int pageBytes = 4096; // large pages suit a file that is one large blob
    };

    /// A writable open creates what is missing, the file included.
    CacheDatabase(const std::string& path, bool writable);
    CacheDatabase(const std::string& path, Scratch);
    ~CacheDatabase();

    bool HasAsset(const std::string& asset) const;
    QJsonObject ReadAssetMetadata(const std::string& asset) const;
    void WriteAssetMetadata(const std::string& asset, const QJsonObject& metadata);

    void WriteBlock(const std::string& asset, const std::string& kind, const CacheBlock& block);
    /// Streams, in sequence, the blocks whose span touches [from, to].
    void ReadBlocks(const std::string& asset, const std::string& kind, double from, double to,
                    const BlockCallback& callback) const;

    /// Copies the blocks of one kind as they are, with their digests, and returns how many.
    int CopyBlocks(const CacheDatabase& source, const std::string& asset, const std::string& kind);
    /// Does nothing when this database has the asset already.
    void CopyAsset(const CacheDatabase& source, const std::string& asset);
    /// Checks numbering, digests and declared counts. `tick` runs before each block; it may throw.
    void VerifyAsset(const std::string& asset, const std::vector<std::string>& requiredKinds,
                     const VerifyTick& tick = {}) const;
    void VerifyAsset(const std::string& asset, const std::string& requiredKind,
                     const VerifyTick& tick = {}) const;
    /// Without this, a list of two literals would be taken for the two ends of a string.
    void VerifyAsset(const std::string& asset, std::initializer_list<std::string> requiredKinds,
                     const VerifyTick& tick = {}) const;

    /// Its digest is checked too, unless an earlier build has written the file without one.
    QByteArray ReadProjectManifest() const;
    void WriteProjectManifest(const QByteArray& manifest);
    /// Names one save of the project. Containers of earlier builds have none: an empty text.
    std::string ReadSaveId() const;
    void WriteSaveId(const std::string& id);

    void BeginTransaction();
    void CommitTransaction();

private:
    void InsertBlock(const std::string& asset, const std::string& kind, const CacheBlock& block,
                     const QByteArray& digest);

    struct Impl;
    std::unique_ptr<Impl> m;
};

bool IsSqliteDatabaseFile(const std::string& path);

} // namespace JqIO::Gnss
