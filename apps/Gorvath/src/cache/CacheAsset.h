#pragma once

#include "gnss/store/GnssCacheIO.h"
#include "rinex/NavigationDecoder.h"
#include "rinex/ObservationEpoch.h"

#include <bitset>
#include <map>

// The worker's own layout of cache blocks, which docs/gnss-worker-protocol.md describes. Times are
// GPS-scale seconds; failures are thrown.
namespace Gorvath {

inline constexpr char ObservationKind[] = "observations";
inline constexpr char NavigationKind[] = "navigation";

/// Writes a new database that holds one asset. It is complete only after Commit.
class AssetWriter {
public:
    /// The asset gets a block of each kind at least. `blockWritten` may throw.
    AssetWriter(const std::string& path, std::string id, const std::vector<std::string>& kinds,
                std::function<void()> blockWritten);

    void Add(const ObservationEpoch& epoch);
    void Add(NavigationFile navigation);

    /// Adds what the payload has to say to the metadata.
    void Commit(QJsonObject metadata);

private:
    using Blocks = std::map<std::string, JqIO::Gnss::CacheBlock>;

    /// The block of a kind that is being filled, with room for something of this time.
    JqIO::Gnss::CacheBlock& BlockAt(const std::string& kind, double time);
    void WriteBlock(Blocks::value_type& kindAndBlock);

    std::string m_path;
    std::string m_id;
    std::function<void()> m_blockWritten;
    JqIO::Gnss::CacheDatabase m_database;
    Blocks m_blocks;
    std::array<std::bitset<256>, Systems.size()> m_satellites;
    std::optional<Klobuchar> m_klobuchar;
};

/// An asset of the project, which is only read.
class AssetReader {
public:
    /// Looks in the places that the request names. Refuses the payload of another worker.
    /// `blockRead` may throw.
    AssetReader(const QJsonObject& request, const QString& id, std::function<void()> blockRead);

    /// Those from `from` to `to`, in the order of their file.
    void ReadEpochs(double from, double to, const EpochCallback& onEpoch) const;
    NavigationFile ReadNavigation(double from, double to) const;

private:
    std::string m_id;
    std::function<void()> m_blockRead;
    JqIO::Gnss::CacheDatabase m_database;
    QJsonObject m_metadata;
    std::size_t m_measurementSize;
};

} // namespace Gorvath
