#include "LasReader.h"

#include "LasFileStructure.h"
#include "LazDecoder.h"

#include <optional>

namespace Las {
namespace {

/// The table of chunks ends the packed points, so a cut file has lost it. It also caps the count.
void RequireAllChunks(InputFile& file, const Header& header)
{
    const VariableRecord* packing = header.FindRecord(LaszipUserId, LaszipRecordId);
    if (!packing || packing->data.size() < 16)
        throw Error("LAZ 文件缺少压缩说明记录：" + file.Path());
    const bool isChunked = Load<std::uint16_t>(&packing->data[0]) >= 2;
    if (!isChunked)
        return;

    const auto readPosition = [&](std::uint64_t at) {
        return Load<std::uint64_t>(file.Read(at, 8).data());
    };
    std::uint64_t table = readPosition(header.pointDataOffset);
    if (table == UINT64_MAX) // written to a pipe: the position follows the table
        table = readPosition(file.Size() - 8);
    if (table <= header.pointDataOffset) // the writer never got to the end
        file.ThrowCutShort();
    const std::uint64_t chunks = Load<std::uint32_t>(&file.Read(table, 8)[4]);
    const std::uint64_t pointsPerChunk = Load<std::uint32_t>(&packing->data[12]);
    if (chunks > file.Size() || header.pointCount > chunks * pointsPerChunk)
        file.ThrowCutShort();
}

/// A program that crashed while it wrote leaves a header that counts too few, and so do some
/// careless ones. Other data may only follow the points when the header says so, or as a padding of
/// zeros.
void RequireAllCounted(InputFile& file, const Header& header)
{
    const std::uint64_t length = header.layout.RecordLength(),
                        stored = (header.pointDataEnd - header.pointDataOffset) / length;
    if (stored <= header.pointCount || header.layout.format.HasWaveform())
        return;
    const Bytes next = file.Read(header.pointDataOffset + header.pointCount * length, length);
    if (std::ranges::any_of(next, [](std::uint8_t byte) { return byte != 0; }))
        throw Error("文件头只记了 " + std::to_string(header.pointCount) + " 个点，文件里却有 " +
                    std::to_string(stored) + " 个，请用原软件重新导出：" + file.Path());
}

} // namespace

struct Reader::Impl {
    explicit Impl(const std::string& path) : file(path), header(ParseHeader(file)) {}

    InputFile file;
    Header header;
    std::optional<LazDecoder> decoder;
    std::uint64_t next = 0;
};

Reader::Reader(const std::string& utf8Path) : m(std::make_unique<Impl>(utf8Path))
{
    const Header& header = m->header;
    if (!header.compressed)
        RequireAllCounted(m->file, header);
    if (header.pointCount == 0)
        return;
    if (header.compressed) {
        RequireAllChunks(m->file, header);
        m->decoder.emplace(utf8Path, header);
    } else {
        m->file.RequireRange(header.pointDataOffset, header.pointCount,
                             header.layout.RecordLength());
    }
}

Reader::~Reader() = default;

const Header& Reader::GetHeader() const
{
    return m->header;
}

bool Reader::Read(PointBlock& block, std::size_t maximumPoints)
{
    const Header& header = m->header;
    // A record can be 64 KiB long; a block stays small all the same.
    constexpr std::size_t maximumBytes = 256 << 20;
    const std::uint64_t length = header.layout.RecordLength();
    const std::uint64_t count = std::min<std::uint64_t>(
        {maximumPoints, maximumBytes / length, header.pointCount - m->next});
    block.Reset(header.layout, count);
    if (count == 0)
        return false;
    if (m->decoder)
        m->decoder->Decode(m->next, block);
    else
        m->file.ReadInto(header.pointDataOffset + m->next * length, block.Record(0),
                         count * length);
    m->next += count;
    return true;
}

void Reader::Seek(std::uint64_t pointIndex)
{
    m->next = std::min(pointIndex, m->header.pointCount);
}

std::uint64_t Reader::FreeSeekStep() const
{
    if (!m->decoder)
        return 1;
    const Bytes& packing = m->header.FindRecord(LaszipUserId, LaszipRecordId)->data;
    const bool isChunked = Load<std::uint16_t>(&packing[0]) >= 2;
    const auto pointsPerChunk = Load<std::uint32_t>(&packing[12]);
    return isChunked && pointsPerChunk != UINT32_MAX ? pointsPerChunk : 0;
}

} // namespace Las
