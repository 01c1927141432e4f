#pragma once

#include "geo/Geodesy.h"

#include <osg/MatrixTransform>

namespace Globe {

/// Puts its children at a place on the earth: their x points east, y north and z up, in metres.
class GeoTransform : public osg::MatrixTransform {
public:
    /// False, and no change, for a position that isn't valid.
    [[nodiscard]] bool setPosition(const GeoPoint& position)
    {
        if (position.isValid())
            setMatrix(EastNorthUp(position));
        return position.isValid();
    }
};

} // namespace Globe
