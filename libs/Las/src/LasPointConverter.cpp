#include "LasPointConverter.h"

#include "LasExtraBytes.h"

namespace Las {
namespace {

/// Moves the fields that LAS 1.4 arranges differently.
void WidenPoint(const PointBlock& source, PointBlock& target, std::size_t i)
{
    const std::uint8_t* from = source.Record(i);
    std::uint8_t* to = target.Record(i);
    const int scanDirectionAndEdge = from[14] & 0xC0;
    const int classFlags = from[15] >> 5;
    to[15] = std::uint8_t(scanDirectionAndEdge | classFlags);
    to[17] = from[17]; // user data
    target.SetReturn(i, source.ReturnNumber(i), source.NumberOfReturns(i));
    target.SetClassification(i, source.Classification(i));
    target.SetScanAngleDegrees(i, source.ScanAngleDegrees(i));
    target.SetPointSourceId(i, source.PointSourceId(i));
}

} // namespace

PointConverter::PointConverter(const Header& source, const Header& target)
    : m_source(source.layout), m_target(target.layout)
{
    const PointFormat from = m_source.format;
    const PointFormat to = m_target.format;
    if (from.IsExtended() && !to.IsExtended())
        throw Error("LAS 点格式 6 至 10 不能转换为点格式 0 至 5");

    constexpr int positionAndIntensity = 14;
    Copy(0, 0, from.IsExtended() == to.IsExtended() ? from.GpsTimeAt() : positionAndIntensity);
    if (from.HasGpsTime() && to.HasGpsTime())
        Copy(from.GpsTimeAt(), to.GpsTimeAt(), 8);
    if (from.HasColor() && to.HasColor())
        Copy(from.ColorAt(), to.ColorAt(), 6);
    if (from.HasInfrared() && to.HasInfrared())
        Copy(from.InfraredAt(), to.InfraredAt(), 2);

    const std::vector<ExtraField> wanted = ExtraFields(target);
    for (const ExtraField& field : ExtraFields(source)) {
        const auto place = std::ranges::find(wanted, field.name, &ExtraField::name);
        if (place != wanted.end() && place->IsStoredLike(field))
            Copy(field.position, place->position, field.length);
    }
}

void PointConverter::Copy(int from, int to, int length)
{
    Run* last = m_runs.empty() ? nullptr : &m_runs.back();
    if (last && last->from + last->length == from && last->to + last->length == to)
        last->length += length;
    else
        m_runs.push_back({from, to, length});
}

void PointConverter::Convert(const PointBlock& source, PointBlock& target) const
{
    if (source.Layout() != m_source)
        throw Error("点记录的格式、缩放或偏移与来源文件不一致");
    const std::size_t size = source.Size();
    target.Reset(m_target, size);
    std::ranges::fill(target.RawBytes(), std::uint8_t(0));

    const bool widens = m_source.format.IsExtended() != m_target.format.IsExtended();
    const bool rescales = m_source.scale != m_target.scale || m_source.offset != m_target.offset;
    for (std::size_t i = 0; i < size; ++i) {
        for (const Run& run : m_runs)
            std::memcpy(target.Record(i) + run.to, source.Record(i) + run.from, run.length);
        if (widens)
            WidenPoint(source, target, i);
        if (rescales)
            target.SetPosition(i, source.Position(i));
    }
}

} // namespace Las
