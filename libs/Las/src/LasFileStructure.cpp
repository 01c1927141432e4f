#include "LasFileStructure.h"

#include <cmath>
#include <filesystem>

namespace Las {
namespace {

using std::uint16_t;
using std::uint32_t;
using std::uint64_t;

/// Byte positions in the public header block.
enum HeaderField {
    FileSourceId = 4,
    GlobalEncoding = 6,
    ProjectId = 8,
    MajorVersion = 24,
    MinorVersion = 25,
    SystemIdentifier = 26,
    GeneratingSoftware = 58,
    CreationDay = 90,
    CreationYear = 92,
    HeaderSize = 94,
    PointDataOffset = 96,
    FrontRecordCount = 100,
    FormatId = 104,
    RecordLength = 105,
    LegacyPointCount = 107,
    LegacyPointsByReturn = 111,
    Scale = 131,
    Offset = 155,
    Bounds = 179, // maximum, then minimum, for each axis
    BackRecordsStart = 235,
    BackRecordCount = 243,
    PointCount = 247,
    PointsByReturn = 255,
};

constexpr std::size_t BackRecordHeaderSize = 60;
constexpr std::uint8_t CompressedBit = 0x80;

std::size_t HeaderSizeOf(int minorVersion)
{
    return minorVersion >= 4 ? 375 : minorVersion == 3 ? 235 : 227;
}

void RequireSoundHeader(bool sound, const InputFile& file)
{
    if (!sound)
        throw Error("LAS 文件头已损坏：" + file.Path());
}

void ParseIdentity(const std::uint8_t* raw, Header& header)
{
    // LAS 1.0 leaves these two fields reserved.
    if (header.minorVersion > 0) {
        header.fileSourceId = Load<uint16_t>(raw + FileSourceId);
        header.globalEncoding = Load<uint16_t>(raw + GlobalEncoding);
    }
    header.projectId = Load<decltype(header.projectId)>(raw + ProjectId);
    header.systemIdentifier = LoadText(raw + SystemIdentifier, 32);
    header.generatingSoftware = LoadText(raw + GeneratingSoftware, 32);
    header.creationDay = Load<uint16_t>(raw + CreationDay);
    header.creationYear = Load<uint16_t>(raw + CreationYear);
}

void ParseLayout(const std::uint8_t* raw, Header& header, const InputFile& file)
{
    PointLayout& layout = header.layout;
    header.compressed = raw[FormatId] & 0xC0; // the first LAZ files used bit 6
    layout.format.id = raw[FormatId] & 0x3F;
    if (!layout.format.IsKnown())
        throw Error("不支持的 LAS 点格式 " + std::to_string(layout.format.id) + "：" + file.Path());
    layout.extraBytes = Load<uint16_t>(raw + RecordLength) - layout.format.BaseLength();
    RequireSoundHeader(layout.extraBytes >= 0, file);

    layout.scale = Load<Xyz>(raw + Scale);
    layout.offset = Load<Xyz>(raw + Offset);
    for (int axis = 0; axis < 3; ++axis) {
        header.maximum[axis] = Load<double>(raw + Bounds + 16 * axis);
        header.minimum[axis] = Load<double>(raw + Bounds + 16 * axis + 8);
        const double farthest =
            std::abs(layout.scale[axis]) * 0x1p31 + std::abs(layout.offset[axis]);
        RequireSoundHeader(layout.scale[axis] != 0 && std::isfinite(farthest) &&
                               std::isfinite(header.maximum[axis] - header.minimum[axis]),
                           file);
    }
}

void ParseCounts(const std::uint8_t* raw, Header& header)
{
    // Some writers of LAS 1.4 fill only the old fields.
    if (header.minorVersion >= 4 && Load<uint64_t>(raw + PointCount) != 0) {
        header.pointCount = Load<uint64_t>(raw + PointCount);
        header.pointsByReturn = Load<decltype(header.pointsByReturn)>(raw + PointsByReturn);
        return;
    }
    header.pointCount = Load<uint32_t>(raw + LegacyPointCount);
    for (int i = 0; i < 5; ++i)
        header.pointsByReturn[i] = Load<uint32_t>(raw + LegacyPointsByReturn + 4 * i);
}

/// Reads one record into the header and returns where the next one starts.
uint64_t ParseRecord(InputFile& file, uint64_t position, bool behindPoints, Header& header)
{
    const Bytes raw = file.Read(position, behindPoints ? BackRecordHeaderSize : RecordHeaderSize);
    const uint64_t size = behindPoints ? Load<uint64_t>(&raw[20]) : Load<uint16_t>(&raw[20]);
    VariableRecord record{
        LoadText(&raw[2], 16), Load<uint16_t>(&raw[18]), LoadText(&raw[raw.size() - 32], 32), {}};
    position += raw.size();
    file.RequireRange(position, size);
    const bool isWaveformSamples = record.userId == "LASF_Spec" && record.recordId == 65535;
    if (!isWaveformSamples) {
        record.data = file.Read(position, size);
        header.records.push_back(std::move(record));
    }
    return position + size;
}

void ParseRecords(const std::uint8_t* raw, Header& header, InputFile& file)
{
    uint64_t position = Load<uint16_t>(raw + HeaderSize);
    // Some writers count more records than they store.
    for (auto left = Load<uint32_t>(raw + FrontRecordCount);
         left > 0 && position + RecordHeaderSize <= header.pointDataOffset; --left)
        position = ParseRecord(file, position, false, header);
    RequireSoundHeader(position <= header.pointDataOffset, file);

    header.pointDataEnd = file.Size();
    if (header.minorVersion < 4 || Load<uint32_t>(raw + BackRecordCount) == 0)
        return;
    header.pointDataEnd = position = Load<uint64_t>(raw + BackRecordsStart);
    for (auto left = Load<uint32_t>(raw + BackRecordCount); left > 0; --left) {
        RequireSoundHeader(position >= header.pointDataOffset, file);
        position = ParseRecord(file, position, true, header);
    }
    // Too high a count would have those records read as points.
    const uint64_t room = header.pointDataEnd - header.pointDataOffset;
    RequireSoundHeader(
        header.compressed || header.pointCount <= room / header.layout.RecordLength(), file);
}

/// Appends the records of one side of the points and returns how many they are.
uint32_t AppendRecords(Bytes& bytes, const Header& header, bool behindPoints)
{
    uint32_t count = 0;
    for (const VariableRecord& record : header.records) {
        if (StandsBehindPoints(record) != behindPoints)
            continue;
        Bytes raw(behindPoints ? BackRecordHeaderSize : RecordHeaderSize);
        StoreText(&raw[2], 16, record.userId);
        Store(&raw[18], record.recordId);
        if (behindPoints)
            Store(&raw[20], uint64_t(record.data.size()));
        else
            Store(&raw[20], uint16_t(record.data.size()));
        StoreText(&raw[raw.size() - 32], 32, record.description);
        bytes.insert(bytes.end(), raw.begin(), raw.end());
        bytes.insert(bytes.end(), record.data.begin(), record.data.end());
        ++count;
    }
    return count;
}

void StoreIdentity(std::uint8_t* raw, const Header& header)
{
    StoreText(raw, 4, "LASF");
    Store(raw + FileSourceId, header.fileSourceId);
    Store(raw + GlobalEncoding, header.globalEncoding);
    Store(raw + ProjectId, header.projectId);
    raw[MajorVersion] = 1;
    raw[MinorVersion] = std::uint8_t(header.minorVersion);
    StoreText(raw + SystemIdentifier, 32, header.systemIdentifier);
    StoreText(raw + GeneratingSoftware, 32, header.generatingSoftware);
    Store(raw + CreationDay, header.creationDay);
    Store(raw + CreationYear, header.creationYear);
}

void StoreLayout(std::uint8_t* raw, const Header& header)
{
    raw[FormatId] = std::uint8_t(header.layout.format.id | (header.compressed ? CompressedBit : 0));
    Store(raw + RecordLength, uint16_t(header.layout.RecordLength()));
    Store(raw + Scale, header.layout.scale);
    Store(raw + Offset, header.layout.offset);
    for (int axis = 0; axis < 3; ++axis) {
        Store(raw + Bounds + 16 * axis, header.maximum[axis]);
        Store(raw + Bounds + 16 * axis + 8, header.minimum[axis]);
    }
}

void StoreCounts(std::uint8_t* raw, const Header& header)
{
    if (!header.layout.format.IsExtended() && header.pointCount <= UINT32_MAX) {
        Store(raw + LegacyPointCount, uint32_t(header.pointCount));
        for (int i = 0; i < 5; ++i)
            Store(raw + LegacyPointsByReturn + 4 * i, uint32_t(header.pointsByReturn[i]));
    }
    if (header.minorVersion >= 4) {
        Store(raw + PointCount, header.pointCount);
        Store(raw + PointsByReturn, header.pointsByReturn);
    }
}

} // namespace

InputFile::InputFile(const std::string& path) : m_path(path)
{
    std::error_code error;
    m_size = std::filesystem::file_size(path, error);
    if (!error)
        m_stream.open(path, std::ios::binary);
    if (!m_stream.is_open())
        throw Error("无法打开点云文件：" + path);
}

void InputFile::RequireRange(uint64_t position, uint64_t count, uint64_t length) const
{
    if (position > m_size || count > (m_size - position) / length)
        ThrowCutShort();
}

void InputFile::ReadInto(uint64_t position, std::uint8_t* target, std::size_t size)
{
    m_stream.seekg(std::streamoff(position));
    if (!m_stream.read(reinterpret_cast<char*>(target), std::streamsize(size)))
        ThrowCutShort();
}

Bytes InputFile::Read(uint64_t position, uint64_t size)
{
    RequireRange(position, size);
    Bytes bytes(size);
    ReadInto(position, bytes.data(), size);
    return bytes;
}

void InputFile::ThrowCutShort() const
{
    throw Error("点云文件不完整，数据少于文件头的记载：" + m_path);
}

Header ParseHeader(InputFile& file)
{
    if (file.Size() < 4 || LoadText(file.Read(0, 4).data(), 4) != "LASF")
        throw Error("不是 LAS 或 LAZ 文件：" + file.Path());
    Bytes raw = file.Read(0, HeaderSizeOf(0));
    Header header;
    header.minorVersion = raw[MinorVersion];
    if (raw[MajorVersion] != 1 || header.minorVersion > 4)
        throw Error("不支持的 LAS 版本 " + std::to_string(raw[MajorVersion]) + "." +
                    std::to_string(header.minorVersion) + "：" + file.Path());
    // The one field that LAS 1.3 adds is not needed, and some writers leave it out.
    if (header.minorVersion == 4)
        raw = file.Read(0, HeaderSizeOf(4));
    RequireSoundHeader(Load<uint16_t>(&raw[HeaderSize]) >= raw.size(), file);

    header.pointDataOffset = Load<uint32_t>(&raw[PointDataOffset]);
    ParseIdentity(raw.data(), header);
    ParseLayout(raw.data(), header, file);
    ParseCounts(raw.data(), header);
    ParseRecords(raw.data(), header, file);
    return header;
}

bool StandsBehindPoints(const VariableRecord& record)
{
    return record.data.size() > UINT16_MAX;
}

Bytes SerializeFront(const Header& header, uint64_t endOfPoints)
{
    Bytes bytes(HeaderSizeOf(header.minorVersion));
    Store(&bytes[HeaderSize], uint16_t(bytes.size()));
    const uint32_t frontCount = AppendRecords(bytes, header, false);
    Store(&bytes[FrontRecordCount], frontCount);
    Store(&bytes[PointDataOffset], uint32_t(bytes.size()));
    StoreIdentity(bytes.data(), header);
    StoreLayout(bytes.data(), header);
    StoreCounts(bytes.data(), header);
    if (const auto backCount = uint32_t(header.records.size() - frontCount)) {
        Store(&bytes[BackRecordsStart], endOfPoints);
        Store(&bytes[BackRecordCount], backCount);
    }
    return bytes;
}

Bytes SerializeBack(const Header& header)
{
    Bytes bytes;
    AppendRecords(bytes, header, true);
    return bytes;
}

} // namespace Las
