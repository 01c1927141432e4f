#include "geo/GeoHeightField.h"

namespace Globe {

float InterpolateHeight(const float* samples, int columns, int rows, double across, double up)
{
    const double x = std::clamp(across, 0.0, 1.0) * (columns - 1);
    const double y = std::clamp(up, 0.0, 1.0) * (rows - 1);
    const int column = std::min(int(x), columns - 2);
    const int row = std::min(int(y), rows - 2);
    const double right = x - column;
    const double top = y - row;
    const float* first = samples + row * columns + column;
    const float corners[] = {first[0], first[1], first[columns], first[columns + 1]};
    const double weights[] = {(1 - right) * (1 - top), right * (1 - top), (1 - right) * top,
                              right * top};
    double height = 0;
    for (int i = 0; i < 4; ++i) {
        if (!IsNoData(corners[i]))
            height += weights[i] * corners[i];
        else if (weights[i] > 1e-9)
            return NoDataHeight;
    }
    return float(height);
}

osg::ref_ptr<osg::HeightField> GeoHeightField::allocate(int size, float height)
{
    osg::ref_ptr field = new osg::HeightField;
    field->allocate(size, size);
    std::ranges::fill(field->getHeightList(), height);
    return field;
}

float GeoHeightField::heightAt(double longitude, double latitude) const
{
    return InterpolateHeight(m_field->getHeightList().data(), m_field->getNumColumns(),
                             m_field->getNumRows(), (longitude - m_extent.west) / m_extent.width(),
                             (latitude - m_extent.south) / m_extent.height());
}

float GeoHeightField::nearestHeightAt(double longitude, double latitude) const
{
    if (const float height = heightAt(longitude, latitude); !IsNoData(height))
        return height;
    const auto nearest = [](double share, int count) {
        return int(std::lround(std::clamp(share, 0.0, 1.0) * (count - 1)));
    };
    return m_field->getHeight(
        nearest((longitude - m_extent.west) / m_extent.width(), m_field->getNumColumns()),
        nearest((latitude - m_extent.south) / m_extent.height(), m_field->getNumRows()));
}

GeoHeightField GeoHeightField::createSubSample(const GeoExtent& extent, int size) const
{
    if (!isValid() || !extent.isValid() || size < 2)
        return {};
    const auto part = allocate(size);
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column)
            part->setHeight(column, row,
                            heightAt(extent.west + extent.width() * column / (size - 1),
                                     extent.south + extent.height() * row / (size - 1)));
    return {part, extent};
}

} // namespace Globe
