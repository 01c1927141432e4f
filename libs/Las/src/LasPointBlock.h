#pragma once

#include "LasBytes.h"
#include "LasPointLayout.h"

#include <span>

namespace Las {

using Rgb = std::array<std::uint16_t, 3>;

/// Points as their raw records, exactly as in an uncompressed file: a field costs nothing until it
/// is asked for, and what isn't touched passes through unchanged. A field that the format lacks
/// reads as 0, and setting it does nothing. Indexes are not checked. Several threads may work on
/// different points of one block.
class PointBlock {
public:
    PointBlock() = default;
    /// `count` points with all fields 0.
    explicit PointBlock(const PointLayout& layout, std::size_t count = 0) { Reset(layout, count); }

    /// Takes another layout and size, keeping the memory. The records are then to be overwritten.
    void Reset(const PointLayout& layout, std::size_t count);
    /// Adds one point of another block of the same layout.
    void Append(const PointBlock& source, std::size_t index);

    const PointLayout& Layout() const { return m_layout; }
    std::size_t Size() const { return m_bytes.size() / m_length; }
    std::span<std::uint8_t> RawBytes() { return m_bytes; }
    std::span<const std::uint8_t> RawBytes() const { return m_bytes; }
    std::uint8_t* Record(std::size_t i) { return m_bytes.data() + i * m_length; }
    const std::uint8_t* Record(std::size_t i) const { return m_bytes.data() + i * m_length; }

    double X(std::size_t i) const { return Coordinate(i, 0); }
    double Y(std::size_t i) const { return Coordinate(i, 1); }
    double Z(std::size_t i) const { return Coordinate(i, 2); }
    Xyz Position(std::size_t i) const { return {X(i), Y(i), Z(i)}; }
    std::int32_t StoredCoordinate(std::size_t i, int axis) const
    {
        return Load<std::int32_t>(Record(i) + 4 * axis);
    }
    std::uint16_t Intensity(std::size_t i) const { return Load<std::uint16_t>(Record(i) + 12); }
    int ReturnNumber(std::size_t i) const { return Record(i)[14] & (IsExtended() ? 15 : 7); }
    int NumberOfReturns(std::size_t i) const
    {
        return IsExtended() ? Record(i)[14] >> 4 : (Record(i)[14] >> 3) & 7;
    }
    int Classification(std::size_t i) const
    {
        return IsExtended() ? Record(i)[16] : Record(i)[15] & 31;
    }
    double ScanAngleDegrees(std::size_t i) const
    {
        return IsExtended() ? Load<std::int16_t>(Record(i) + 18) * ScanAngleUnit
                            : Load<std::int8_t>(Record(i) + 16);
    }
    std::uint16_t PointSourceId(std::size_t i) const
    {
        return Load<std::uint16_t>(Record(i) + PointSourceIdAt());
    }
    double GpsTime(std::size_t i) const
    {
        return m_gpsTimeAt ? Load<double>(Record(i) + m_gpsTimeAt) : 0;
    }
    Rgb Color(std::size_t i) const { return m_colorAt ? Load<Rgb>(Record(i) + m_colorAt) : Rgb{}; }

    /// Rounds to the scale. Throws when a coordinate is not finite or needs more than 32 bits.
    void SetPosition(std::size_t i, const Xyz& position);
    /// Moves all points, one position for each, and stores them with another scale and offset.
    void SetPositions(std::span<const Xyz> positions, const Xyz& scale, const Xyz& offset);
    /// Keeps the flags that share the byte in formats 0 to 5, and throws there for a class
    /// above 31.
    void SetClassification(std::size_t i, int classification);
    void SetReturn(std::size_t i, int returnNumber, int numberOfReturns);
    void SetScanAngleDegrees(std::size_t i, double degrees);
    void SetIntensity(std::size_t i, std::uint16_t intensity) { Store(Record(i) + 12, intensity); }
    void SetPointSourceId(std::size_t i, std::uint16_t id)
    {
        Store(Record(i) + PointSourceIdAt(), id);
    }
    void SetGpsTime(std::size_t i, double time)
    {
        if (m_gpsTimeAt)
            Store(Record(i) + m_gpsTimeAt, time);
    }
    void SetColor(std::size_t i, const Rgb& color)
    {
        if (m_colorAt)
            Store(Record(i) + m_colorAt, color);
    }

private:
    static constexpr double ScanAngleUnit = 0.006; // degrees, in formats 6 to 10

    bool IsExtended() const { return m_layout.format.IsExtended(); }
    int PointSourceIdAt() const { return IsExtended() ? 20 : 18; }
    double Coordinate(std::size_t i, int axis) const
    {
        return StoredCoordinate(i, axis) * m_layout.scale[axis] + m_layout.offset[axis];
    }

    PointLayout m_layout;
    std::size_t m_length = m_layout.RecordLength();
    int m_gpsTimeAt = 0; // 0: the format has none
    int m_colorAt = 0;
    Bytes m_bytes;
};

} // namespace Las
