#include "cache/CacheAsset.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "gnss/document/LenientJson.h"
#include "gnss/import/CacheAssets.h"
#include "text/Utf8.h"

namespace Gorvath {
namespace {

using namespace JqIO::Gnss;

/// Changes with the layout of Measurement, NavigationRecord or a block.
constexpr char PayloadVersion[] = "gorvath-2";
constexpr char EarlierPayloadVersion[] = "gorvath-1"; // its measurements end before mayHaveSlipped
constexpr double BlockSeconds = 600;
constexpr qsizetype BlockBytes = 8 << 20; // reached only at high rates
constexpr char DamagedText[] = "缓存数据块损坏，请重新导入观测文件";

template <class Value>
void Append(QByteArray& bytes, const Value* values, std::size_t count = 1)
{
    bytes.append(reinterpret_cast<const char*>(values), qsizetype(count * sizeof(Value)));
}

template <class Value>
void Take(std::string_view& bytes, Value* values, std::size_t count = 1)
{
    Require(count <= bytes.size() / sizeof(Value), DamagedText);
    std::copy_n(bytes.data(), count * sizeof(Value), reinterpret_cast<char*>(values));
    bytes.remove_prefix(count * sizeof(Value));
}

bool IsKnown(Satellite satellite)
{
    return satellite.system < Systems.size();
}

void TakeEpoch(std::string_view& bytes, std::size_t measurementSize, ObservationEpoch& epoch)
{
    std::uint32_t count = 0;
    Take(bytes, &epoch.time);
    Take(bytes, &count);
    Require(count <= bytes.size(), DamagedText);
    epoch.measurements.assign(count, {});
    for (Measurement& measurement : epoch.measurements)
        Take(bytes, reinterpret_cast<char*>(&measurement), measurementSize);
    for (const Measurement& measurement : epoch.measurements)
        Require(IsKnown(measurement.satellite) && SignalOf(measurement.code).band != 0,
                DamagedText);
}

std::string FindDatabase(const QJsonObject& request, const QString& id)
{
    const auto text = [&](QStringView key) { return request[key].toString(); };
    const QString savedName = '/' + text(u"assetPrefix") + id + ".jqcache";
    const QString places[] = {request[u"pendingAssets"][id].toString(), text(u"workingCache"),
                              text(u"observationCacheRoot") + savedName,
                              text(u"navigationCacheRoot") + savedName, text(u"projectCache")};
    for (const QString& place : places) {
        const std::string path = place.toStdString();
        bool holds = false; // a broken temporary file must not hide what was saved
        (void)JqShared::Attempt(nullptr, [&] {
            holds =
                IsSqliteDatabaseFile(path) && CacheDatabase(path, false).HasAsset(id.toStdString());
        });
        if (holds)
            return path;
    }
    ThrowRuntimeError("工程内部缓存缺失，请重新导入：" + id);
}

} // namespace

AssetWriter::AssetWriter(const std::string& path, std::string id,
                         const std::vector<std::string>& kinds, std::function<void()> blockWritten)
    : m_path(path), m_id(std::move(id)), m_blockWritten(std::move(blockWritten)),
      m_database(path, CacheDatabase::Scratch())
{
    for (const std::string& kind : kinds)
        m_blocks.try_emplace(kind);
    m_database.BeginTransaction();
}

void AssetWriter::Add(const ObservationEpoch& epoch)
{
    QByteArray& data = BlockAt(ObservationKind, SecondsOf(epoch.time)).data;
    const auto count = std::uint32_t(epoch.measurements.size());
    Append(data, &epoch.time);
    Append(data, &count);
    Append(data, epoch.measurements.data(), count);
    for (const Measurement& measurement : epoch.measurements)
        m_satellites[measurement.satellite.system][measurement.satellite.prn] = true;
}

void AssetWriter::Add(NavigationFile navigation)
{
    m_klobuchar = navigation.klobuchar;
    std::ranges::stable_sort(navigation.records, {}, &NavigationRecord::time);
    const bool alone = !m_blocks.contains(ObservationKind);
    for (const NavigationRecord& record : navigation.records) {
        Append(BlockAt(NavigationKind, record.GpsTime()).data, &record);
        if (alone)
            m_satellites[record.satellite.system][record.satellite.prn] = true;
    }
}

void AssetWriter::Commit(QJsonObject metadata)
{
    QJsonObject blockCounts;
    for (auto& entry : m_blocks) {
        WriteBlock(entry); // even an empty one
        blockCounts[ToQString(entry.first)] = entry.second.sequence;
    }
    QJsonObject satelliteCounts;
    for (std::size_t system = 0; system < Systems.size(); ++system)
        satelliteCounts[Systems[system].name] = int(m_satellites[system].count());
    metadata["satelliteCounts"] = satelliteCounts;
    metadata["blockCounts"] = blockCounts;
    metadata["codec"] = JqService::Gnss::ObservationCacheCodec;
    metadata["payload"] = PayloadVersion;
    if (m_klobuchar)
        metadata["klobuchar"] = NumbersToJson(*m_klobuchar);
    m_database.WriteAssetMetadata(m_id, metadata);
    m_database.CommitTransaction();
    Require(JqIO::FlushToDisk(ToQString(m_path)), "无法写入观测缓存：" + m_path);
}

CacheBlock& AssetWriter::BlockAt(const std::string& kind, double time)
{
    auto& entry = *m_blocks.find(kind);
    CacheBlock& block = entry.second;
    if (!block.data.isEmpty() &&
        (std::abs(time - block.start) >= BlockSeconds || block.data.size() >= BlockBytes))
        WriteBlock(entry);
    const bool first = block.data.isEmpty();
    block.start = first ? time : std::min(block.start, time);
    block.end = first ? time : std::max(block.end, time);
    return block;
}

void AssetWriter::WriteBlock(Blocks::value_type& kindAndBlock)
{
    auto& [kind, block] = kindAndBlock;
    m_database.WriteBlock(m_id, kind, block);
    const qsizetype size = block.data.size();
    block = {.sequence = block.sequence + 1};
    block.data.reserve(size + size / 8);
    m_blockWritten();
}

AssetReader::AssetReader(const QJsonObject& request, const QString& id,
                         std::function<void()> blockRead)
    : m_id(id.toStdString()), m_blockRead(std::move(blockRead)),
      m_database(FindDatabase(request, id), false), m_metadata(m_database.ReadAssetMetadata(m_id))
{
    const QString payload = m_metadata.value(u"payload").toString();
    Require(payload == PayloadVersion || payload == EarlierPayloadVersion,
            "缓存由其他解算程序生成，无法读取：" + id);
    m_measurementSize =
        payload == PayloadVersion ? sizeof(Measurement) : offsetof(Measurement, mayHaveSlipped);
}

void AssetReader::ReadEpochs(double from, double to, const EpochCallback& onEpoch) const
{
    ObservationEpoch epoch;
    m_database.ReadBlocks(m_id, ObservationKind, from, to, [&](const CacheBlock& block) {
        for (std::string_view bytes(block.data.data(), block.data.size()); !bytes.empty();) {
            TakeEpoch(bytes, m_measurementSize, epoch);
            if (const double time = SecondsOf(epoch.time); time >= from && time <= to)
                onEpoch(epoch);
        }
        m_blockRead();
    });
}

NavigationFile AssetReader::ReadNavigation(double from, double to) const
{
    NavigationFile navigation;
    m_database.ReadBlocks(m_id, NavigationKind, from, to, [&](const CacheBlock& block) {
        for (std::string_view bytes(block.data.data(), block.data.size()); !bytes.empty();) {
            Take(bytes, &navigation.records.emplace_back());
            Require(IsKnown(navigation.records.back().satellite), DamagedText);
        }
        m_blockRead();
    });
    if (const QJsonArray stored = m_metadata[u"klobuchar"].toArray(); stored.size() == 8)
        std::ranges::transform(stored, navigation.klobuchar.emplace().begin(),
                               [](const QJsonValue& value) { return value.toDouble(); });
    return navigation;
}

} // namespace Gorvath
