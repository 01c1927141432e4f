#include "LazPoint.h"

#include <laszip/laszip_api.h>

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

LazPoint::LazPoint(const LazHandle& laz, const PointLayout& layout)
    : m_point(laz.Point()), m_isExtended(layout.format.IsExtended())
{
    laz.Check(m_point.num_extra_bytes != layout.extraBytes);
    const PointFormat format = layout.format;
    const auto add = [&](bool present, void* inPoint, int inRecord, int length) {
        if (present)
            m_fields.push_back({inPoint, std::size_t(inRecord), std::size_t(length)});
    };
    add(!m_isExtended, &m_point, 0, LegacyCoreLength);
    add(format.HasGpsTime(), &m_point.gps_time, format.GpsTimeAt(), 8);
    add(format.HasColor(), m_point.rgb, format.ColorAt(), format.HasInfrared() ? 8 : 6);
    add(format.HasWaveform(), m_point.wave_packet, format.WaveformAt(),
        PointFormat::WaveformLength);
    add(layout.extraBytes > 0, m_point.extra_bytes, format.BaseLength(), layout.extraBytes);
}

void LazPoint::ToRecord(std::uint8_t* record) const
{
    if (m_isExtended)
        ExtendedCoreToRecord(m_point, record);
    for (const SharedField& field : m_fields)
        std::memcpy(record + field.inRecord, field.inPoint, field.length);
}

void LazPoint::FromRecord(const std::uint8_t* record)
{
    if (m_isExtended)
        ExtendedCoreFromRecord(record, m_point);
    for (const SharedField& field : m_fields)
        std::memcpy(field.inPoint, record + field.inRecord, field.length);
}

} // namespace Las
