#include "terrain/TemporaryTileFile.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "text/Utf8.h"

#include <cstring>

namespace DeVozIO {

using namespace JqDomain;

namespace {

/// Hands `copy` the place and size of each field, in the order of a record.
void ForEachField(auto& tile, auto copy)
{
    std::uint64_t sampleCount = tile.samples.size();
    copy(&tile.key, sizeof tile.key);
    copy(&sampleCount, sizeof sampleCount);
    copy(tile.samples.data(), tile.samples.size() * sizeof(float));
    for (auto* height : {&tile.minHeight, &tile.maxHeight})
        copy(height, sizeof(float));
    for (auto* flag : {&tile.hasData, &tile.spare, &tile.fromChildren})
        copy(flag, sizeof(bool));
}

} // namespace

TemporaryTileFile::TemporaryTileFile(const std::string& targetPath, int sampleCount)
    : m_target(targetPath), m_samples(sampleCount * sampleCount),
      m_recordBytes(31 + sizeof(float) * m_samples)
{
    const QString path = JqIO::MakeTemporarySiblingPath(ToQString(targetPath + ".tmp"));
    Require(m_file.CreateNew(ToUtf8StdString(path)), "临时文件无法创建");
    QFile::remove(path);
}

void TemporaryTileFile::Append(std::span<const SampledTile> tiles)
{
    const std::uint64_t end = m_keys.size() * m_recordBytes;
    m_records.clear();
    for (const SampledTile& tile : tiles) {
        m_keys.push_back(tile.key);
        ForEachField(tile, [&](const void* field, std::size_t size) {
            const char* bytes = static_cast<const char*>(field);
            m_records.insert(m_records.end(), bytes, bytes + size);
        });
    }
    JqIO::WriteTo(ToQString(m_target),
                  [&] { Require(m_file.Write(end, m_records), "临时文件写入失败"); });
}

std::optional<SampledTile> TemporaryTileFile::Read(std::size_t number) const
{
    std::vector<char> record(m_recordBytes);
    if (!m_file.Read(number * m_recordBytes, record))
        return {};
    SampledTile tile{.samples = std::vector<float>(m_samples)};
    const char* next = record.data();
    ForEachField(tile, [&](void* field, std::size_t size) {
        std::memcpy(field, next, size);
        next += size;
    });
    return tile;
}

} // namespace DeVozIO
