#include "LasWriter.h"

#include "LasFileStructure.h"
#include "LazEncoder.h"

#include <cmath>
#include <optional>

namespace Las {
namespace {

/// Records about packing, the order of the points or waveforms: untrue in a new file.
bool DescribesOldFile(const VariableRecord& record)
{
    const int id = record.recordId;
    return record.userId == LaszipUserId || record.userId == "copc" ||
           (record.userId == "LAStools" && id == 30) ||
           (record.userId == "LASF_Spec" && id >= 100 && id <= 354);
}

void RequireWritable(const PointLayout& layout)
{
    bool sound =
        layout.format.IsKnown() && layout.extraBytes >= 0 && layout.RecordLength() <= UINT16_MAX;
    for (int axis = 0; axis < 3; ++axis)
        sound &= std::isnormal(layout.scale[axis]) && std::isfinite(layout.offset[axis]);
    if (!sound)
        throw Error("LAS 点格式、缩放或偏移无效");
}

Header PrepareHeader(Header header)
{
    RequireWritable(header.layout);
    std::erase_if(header.records, DescribesOldFile);
    constexpr std::uint16_t waveformBits = 2 | 4;
    header.globalEncoding &= ~waveformBits;

    const PointFormat format = header.layout.format;
    const bool needsLatest =
        format.IsExtended() || std::ranges::any_of(header.records, StandsBehindPoints);
    header.minorVersion = std::clamp(header.minorVersion,
                                     needsLatest            ? 4
                                     : format.HasWaveform() ? 3
                                                            : 2,
                                     4);
    header.pointCount = 0;
    header.pointsByReturn = {};
    header.minimum = header.maximum = {};
    return header;
}

PointBlock WithoutWaveforms(PointBlock block)
{
    const int packetAt = block.Layout().format.WaveformAt();
    for (std::size_t i = 0, size = block.Size(); i < size; ++i)
        std::fill_n(block.Record(i) + packetAt, PointFormat::WaveformLength, 0);
    return block;
}

/// Adds a block that is not empty to the header's counts and bounds.
void Tally(const PointBlock& block, Header& header)
{
    std::array<std::int32_t, 3> lowest, highest;
    lowest.fill(INT32_MAX);
    highest.fill(INT32_MIN);
    std::array<std::uint64_t, 16> byReturn = {};
    for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
        for (int axis = 0; axis < 3; ++axis) {
            const std::int32_t stored = block.StoredCoordinate(i, axis);
            lowest[axis] = std::min(lowest[axis], stored);
            highest[axis] = std::max(highest[axis], stored);
        }
        ++byReturn[block.ReturnNumber(i)];
    }

    for (int axis = 0; axis < 3; ++axis) {
        const double scale = header.layout.scale[axis];
        const double offset = header.layout.offset[axis];
        const auto [low, high] =
            std::minmax({lowest[axis] * scale + offset, highest[axis] * scale + offset});
        const bool isFirst = header.pointCount == 0;
        header.minimum[axis] = isFirst ? low : std::min(header.minimum[axis], low);
        header.maximum[axis] = isFirst ? high : std::max(header.maximum[axis], high);
    }
    for (std::size_t i = 0; i < header.pointsByReturn.size(); ++i)
        header.pointsByReturn[i] += byReturn[i + 1];
    header.pointCount += block.Size();
}

} // namespace

struct Writer::Impl {
    void RequireWritten() const
    {
        if (!stream)
            throw Error(failure);
    }

    void Put(std::span<const std::uint8_t> bytes)
    {
        stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        RequireWritten();
    }

    void PutPoints(const PointBlock& block)
    {
        if (encoder)
            encoder->Encode(block);
        else
            Put(block.RawBytes());
        RequireWritten();
    }

    Header header;
    std::string failure;
    std::ofstream stream;
    std::optional<LazEncoder> encoder; // writes to the stream, so it goes first
};

Writer::Writer(const std::string& utf8Path, Header header) : m(std::make_unique<Impl>())
{
    m->header = PrepareHeader(std::move(header));
    m->failure = "点云文件写入失败，请检查磁盘空间：" + utf8Path;
    if (m->header.compressed) {
        m->encoder.emplace(m->header.layout, m->failure);
        m->header.records.push_back(m->encoder->DescribingRecord());
    }
    m->stream.open(utf8Path, std::ios::binary);
    if (!m->stream)
        throw Error("无法创建点云文件：" + utf8Path);

    // Zeros hold the header's place: a file that is never closed can't pass for an empty cloud.
    m->header.pointDataOffset = std::uint32_t(SerializeFront(m->header, 0).size());
    m->Put(Bytes(m->header.pointDataOffset));
    if (m->encoder)
        m->encoder->Start(m->stream);
}

Writer::~Writer() = default;

void Writer::Write(const PointBlock& block)
{
    if (block.Size() == 0)
        return;
    if (block.Layout() != m->header.layout)
        throw Error("点记录的格式、缩放或偏移与输出文件不一致");
    if (m->header.minorVersion < 4 && m->header.pointCount + block.Size() > UINT32_MAX)
        throw Error("点数超过 LAS 1.4 以前版本的上限 4294967295");
    if (block.Layout().format.HasWaveform())
        m->PutPoints(WithoutWaveforms(block));
    else
        m->PutPoints(block);
    Tally(block, m->header);
}

const Header& Writer::Close()
{
    if (m->encoder)
        m->encoder->Finish();
    const auto endOfPoints = std::uint64_t(m->stream.tellp());
    m->Put(SerializeBack(m->header));
    m->stream.seekp(0);
    m->Put(SerializeFront(m->header, endOfPoints));
    m->stream.close();
    m->RequireWritten();
    return m->header;
}

} // namespace Las
