#pragma once

#include "geo/GeoExtent.h"

#include <osg/Shape>

#include <limits>

namespace Globe {

inline constexpr float NoDataHeight = std::numeric_limits<float>::lowest();

/// Also true for NaN.
inline bool IsNoData(float height)
{
    return !(height > -3e38f);
}

/// Bilinear, at fractions of a grid's width from the west and of its height from the first row.
/// No data where a sample that counts has none. The grid has at least 2 x 2 samples.
float InterpolateHeight(const float* samples, int columns, int rows, double across, double up);

/// Heights over an extent, its edges included; row 0 is the south. Copies share the samples, which
/// nobody changes. The default one is invalid: that is how a layer declines a tile.
class GeoHeightField {
public:
    GeoHeightField() = default;
    GeoHeightField(osg::ref_ptr<const osg::HeightField> field, const GeoExtent& extent)
        : m_field(std::move(field)), m_extent(extent)
    {
    }

    /// A square of samples to fill, all at this height so far.
    static osg::ref_ptr<osg::HeightField> allocate(int size, float height = NoDataHeight);

    bool isValid() const { return m_field.valid(); }
    const osg::HeightField* heightField() const { return m_field.get(); }
    const GeoExtent& extent() const { return m_extent; }

    /// Outside the extent the nearest edge counts.
    float heightAt(double longitude, double latitude) const;
    /// Beside a hole, where `heightAt` has no data, the nearest sample counts.
    float nearestHeightAt(double longitude, double latitude) const;
    /// Bilinear, `size` samples a side.
    GeoHeightField createSubSample(const GeoExtent& extent, int size) const;

private:
    osg::ref_ptr<const osg::HeightField> m_field;
    GeoExtent m_extent;
};

} // namespace Globe
