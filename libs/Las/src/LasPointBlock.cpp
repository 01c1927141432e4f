#include "LasPointBlock.h"

#include <cmath>

namespace Las {

void PointBlock::Reset(const PointLayout& layout, std::size_t count)
{
    m_layout = layout;
    m_length = layout.RecordLength();
    m_gpsTimeAt = layout.format.HasGpsTime() ? layout.format.GpsTimeAt() : 0;
    m_colorAt = layout.format.HasColor() ? layout.format.ColorAt() : 0;
    m_bytes.resize(count * m_length);
}

void PointBlock::Append(const PointBlock& source, std::size_t index)
{
    m_bytes.insert(m_bytes.end(), source.Record(index), source.Record(index) + m_length);
}

void PointBlock::SetPosition(std::size_t i, const Xyz& position)
{
    for (int axis = 0; axis < 3; ++axis) {
        const double steps = (position[axis] - m_layout.offset[axis]) / m_layout.scale[axis];
        // The cast cuts towards zero, so this rounds without a call into the math library.
        const double pushed = steps + std::copysign(0.5, steps);
        if (!(pushed > -2147483649.0 && pushed < 2147483648.0))
            throw Error("点坐标无效或超出 LAS 文件可存储的范围");
        Store(Record(i) + 4 * axis, std::int32_t(pushed));
    }
}

void PointBlock::SetPositions(std::span<const Xyz> positions, const Xyz& scale, const Xyz& offset)
{
    if (positions.size() != Size())
        throw Error("坐标个数与点数不一致");
    m_layout.scale = scale;
    m_layout.offset = offset;
    for (std::size_t i = 0; i < positions.size(); ++i)
        SetPosition(i, positions[i]);
}

void PointBlock::SetClassification(std::size_t i, int classification)
{
    if (classification < 0 || classification > (IsExtended() ? 255 : 31))
        throw Error("分类号超出该 LAS 点格式的范围：" + std::to_string(classification));
    if (IsExtended())
        Record(i)[16] = std::uint8_t(classification);
    else
        Record(i)[15] = std::uint8_t((Record(i)[15] & 0xE0) | classification);
}

void PointBlock::SetReturn(std::size_t i, int returnNumber, int numberOfReturns)
{
    std::uint8_t& byte = Record(i)[14];
    if (IsExtended())
        byte = std::uint8_t((returnNumber & 15) | (numberOfReturns & 15) << 4);
    else
        byte = std::uint8_t((byte & 0xC0) | (returnNumber & 7) | (numberOfReturns & 7) << 3);
}

void PointBlock::SetScanAngleDegrees(std::size_t i, double degrees)
{
    if (IsExtended())
        Store(Record(i) + 18, std::int16_t(std::lround(degrees / ScanAngleUnit)));
    else
        Store(Record(i) + 16, std::int8_t(std::lround(degrees)));
}

} // namespace Las
