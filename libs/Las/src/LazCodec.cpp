#include "LazCodec.h"

#include "LasFileStructure.h"

#include <laszip/laszip_api.h>

#include <ostream>

namespace Las {
namespace {

// LASzip's point begins with the bytes of a format 0 record.
constexpr std::size_t LegacyCoreLength = 20;
constexpr std::size_t PositionAndIntensityLength = 14;

void Release(void* handle)
{
    // A handle that is still open refuses to be destroyed; closing what isn't open is harmless.
    laszip_close_reader(handle);
    laszip_destroy(handle);
}

/// Takes every byte and every seek, and keeps nothing.
class DiscardingBuffer final : public std::streambuf {
    int_type overflow(int_type byte) override { return traits_type::not_eof(byte); }
    pos_type seekoff(off_type, std::ios::seekdir, std::ios::openmode) override { return 0; }
    pos_type seekpos(pos_type position, std::ios::openmode) override { return position; }
};

void ExtendedCoreToRecord(const laszip_point& point, std::uint8_t* record)
{
    std::memcpy(record, &point, PositionAndIntensityLength);
    record[14] = std::uint8_t(point.extended_return_number | point.extended_number_of_returns << 4);
    record[15] =
        std::uint8_t(point.extended_classification_flags | point.extended_scanner_channel << 4 |
                     point.scan_direction_flag << 6 | point.edge_of_flight_line << 7);
    record[16] = point.extended_classification;
    record[17] = point.user_data;
    Store(record + 18, point.extended_scan_angle);
    Store(record + 20, point.point_source_ID);
}

void ExtendedCoreFromRecord(const std::uint8_t* record, laszip_point& point)
{
    std::memcpy(&point, record, PositionAndIntensityLength);
    point.extended_point_type = 1;
    point.extended_return_number = record[14] & 15;
    point.extended_number_of_returns = record[14] >> 4;
    point.extended_classification_flags = record[15] & 15;
    point.extended_scanner_channel = (record[15] >> 4) & 3;
    point.scan_direction_flag = (record[15] >> 6) & 1;
    point.edge_of_flight_line = record[15] >> 7;
    point.extended_classification = record[16];
    point.user_data = record[17];
    point.extended_scan_angle = Load<std::int16_t>(record + 18);
    point.point_source_ID = Load<std::uint16_t>(record + 20);
    // LASzip insists that the old fields agree with the new ones.
    point.classification = record[16] < 32 ? record[16] : 0;
    point.synthetic_flag = record[15] & 1;
    point.keypoint_flag = (record[15] >> 1) & 1;
    point.withheld_flag = (record[15] >> 2) & 1;
}

/// A run of bytes that is the same in a record and in LASzip's point.
struct SharedField {
    void* inPoint;
    std::size_t inRecord;
    std::size_t length;
};

std::vector<SharedField> SharedFields(laszip_point& point, const PointLayout& layout)
{
    const PointFormat format = layout.format;
    std::vector<SharedField> fields;
    const auto add = [&](bool present, void* inPoint, int inRecord, int length) {
        if (present)
            fields.push_back({inPoint, std::size_t(inRecord), std::size_t(length)});
    };
    add(!format.IsExtended(), &point, 0, LegacyCoreLength);
    add(format.HasGpsTime(), &point.gps_time, format.GpsTimeAt(), 8);
    add(format.HasColor(), point.rgb, format.ColorAt(), format.HasInfrared() ? 8 : 6);
    add(format.HasWaveform(), point.wave_packet, format.WaveformAt(), PointFormat::WaveformLength);
    add(layout.extraBytes > 0, point.extra_bytes, format.BaseLength(), layout.extraBytes);
    return fields;
}

} // namespace

LazHandle::LazHandle(std::string failure)
    : m_failure(std::move(failure)), m_handle(nullptr, Release)
{
    void* handle = nullptr;
    Check(laszip_create(&handle));
    m_handle.reset(handle);
}

laszip_point& LazHandle::Point() const
{
    laszip_point* point = nullptr;
    Check(laszip_get_point_pointer(Get(), &point));
    return *point;
}

void LazHandle::Check(int status) const
{
    if (status != 0)
        throw Error(m_failure);
}

LazDecoder::LazDecoder(const std::string& path) : m_laz("LAZ 压缩数据已损坏或不完整：" + path)
{
    laszip_BOOL compressed = false;
    m_laz.Check(laszip_open_reader(m_laz.Get(), path.c_str(), &compressed));
}

void LazDecoder::Decode(std::uint64_t first, PointBlock& block)
{
    if (first != m_next)
        m_laz.Check(laszip_seek_point(m_laz.Get(), laszip_I64(first)));
    laszip_point& point = m_laz.Point();
    m_laz.Check(point.num_extra_bytes != block.Layout().extraBytes);
    const auto fields = SharedFields(point, block.Layout());
    for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
        m_laz.Check(laszip_read_point(m_laz.Get()));
        if (block.Layout().format.IsExtended())
            ExtendedCoreToRecord(point, block.Record(i));
        for (const SharedField& field : fields)
            std::memcpy(block.Record(i) + field.inRecord, field.inPoint, field.length);
    }
    m_next = first + block.Size();
}

LazEncoder::LazEncoder(const PointLayout& layout, const std::string& failure) : m_laz(failure)
{
    m_laz.Check(laszip_request_native_extension(m_laz.Get(), true));
    m_laz.Check(laszip_set_point_type_and_size(m_laz.Get(), laszip_U8(layout.format.id),
                                               laszip_U16(layout.RecordLength())));
}

LazEncoder::~LazEncoder()
{
    if (!m_stream)
        return;
    // LASzip frees its megabytes of tables only after it has written its last bytes, which a full
    // disk wouldn't let it do.
    DiscardingBuffer nowhere;
    std::streambuf* const file = m_stream->rdbuf(&nowhere);
    laszip_close_writer(m_laz.Get());
    m_stream->rdbuf(file);
}

VariableRecord LazEncoder::DescribingRecord() const
{
    laszip_U8* bytes = nullptr; // stays the handle's
    laszip_U32 size = 0;
    m_laz.Check(laszip_create_laszip_vlr(m_laz.Get(), &bytes, &size));
    return {LaszipUserId, LaszipRecordId, "LASzip", Bytes(bytes + RecordHeaderSize, bytes + size)};
}

void LazEncoder::Start(std::ostream& stream)
{
    m_stream = &stream;
    m_laz.Check(laszip_open_writer_stream(m_laz.Get(), stream, true, true));
}

void LazEncoder::Encode(const PointBlock& block)
{
    laszip_point& point = m_laz.Point();
    const auto fields = SharedFields(point, block.Layout());
    for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
        if (block.Layout().format.IsExtended())
            ExtendedCoreFromRecord(block.Record(i), point);
        for (const SharedField& field : fields)
            std::memcpy(field.inPoint, block.Record(i) + field.inRecord, field.length);
        m_laz.Check(laszip_write_point(m_laz.Get()));
    }
}

void LazEncoder::Finish()
{
    m_laz.Check(laszip_close_writer(m_laz.Get()));
    m_stream = nullptr;
}

} // namespace Las
