#pragma once

#include <QByteArray>
#include <osg/Shape>

// A terrain tile of Tianditu is a packed grid of 150 x 150 heights in metres, from the north-west:
// little-endian, either unsigned 16-bit numbers or floats.
namespace Terrolan {

inline constexpr qsizetype LargestTiandituPayload = 90000;

/// Of zlib, gzip or raw deflate; empty when it is none of them. It stops soon after the largest
/// size that a payload can have.
QByteArray InflatePayload(const QByteArray& packed);

/// `size` samples a side. Impossible heights count as 0. Null for a payload of any other length.
osg::ref_ptr<osg::HeightField> DecodePayload(const QByteArray& payload, int size);

} // namespace Terrolan
