#include "globe/TiandituPayload.h"

#include "geo/GeoHeightField.h"

#include <QtEndian>

#include <zlib.h>

namespace Terrolan {

namespace {

constexpr int Side = 150;

QByteArray InflateWith(const QByteArray& packed, int windowBits)
{
    z_stream stream{};
    if (inflateInit2(&stream, windowBits) != Z_OK)
        return {};
    QByteArray payload(LargestTiandituPayload + 1, Qt::Uninitialized);
    stream.next_in = (Bytef*)packed.constData();
    stream.avail_in = uInt(packed.size());
    stream.next_out = (Bytef*)payload.data();
    stream.avail_out = uInt(payload.size());
    const bool ended = inflate(&stream, Z_FINISH) == Z_STREAM_END;
    payload.resize(ended || stream.avail_out == 0 ? stream.total_out : 0);
    inflateEnd(&stream);
    return payload;
}

} // namespace

QByteArray InflatePayload(const QByteArray& packed)
{
    for (const int windowBits : {MAX_WBITS, MAX_WBITS + 32, -MAX_WBITS})
        if (const QByteArray payload = InflateWith(packed, windowBits); !payload.isEmpty())
            return payload;
    return {};
}

osg::ref_ptr<osg::HeightField> DecodePayload(const QByteArray& payload, int size)
{
    const bool isFloat = payload.size() == 4 * Side * Side;
    if (!isFloat && payload.size() != 2 * Side * Side)
        return nullptr;
    std::vector<float> samples(Side * Side);
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const float height = isFloat ? qFromLittleEndian<float>(payload.data() + 4 * i)
                                     : qFromLittleEndian<quint16>(payload.data() + 2 * i);
        samples[i] = height >= -2000 && height <= 10000 ? height : 0;
    }
    const auto field = Globe::GeoHeightField::allocate(size);
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            field->setHeight(column, row,
                             Globe::InterpolateHeight(samples.data(), Side, Side,
                                                      column / (size - 1.0),
                                                      1 - row / (size - 1.0)));
    return field;
}

} // namespace Terrolan
