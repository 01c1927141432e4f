#pragma once

#include "geo/Geodesy.h"
#include "geo/TileKey.h"

#include <osg/Polytope>

namespace Globe {

/// The length of a tile from south to north, in metres.
double TileLength(int level);

/// A box around all of a tile that lies between two heights.
struct TileBox {
    TileBox(const TileKey& key, const HeightRange& range);

    HeightRange heights;
    osg::Vec3d centre;
    osg::Vec3d halfAxes[3];
};

/// How a perspective camera sees tiles.
class TileView {
public:
    TileView(const osg::Matrixd& view, const osg::Matrixd& projection, double viewportHeight);

    /// Neither outside the view nor behind the horizon.
    bool sees(const TileKey& key, const TileBox& box) const;
    bool isAbove(const TileKey& key) const;
    /// Below the eye.
    const GeoPoint& place() const { return m_place; }
    /// Where the middle of the picture meets ground of this height, or comes nearest to it.
    GeoPoint middle(double groundHeight) const;

    struct Size {
        double distance; ///< to the tile's nearest point
        double pixels;   ///< across the tile, were all of it that near
    };
    Size sizeOf(const TileKey& key, const HeightRange& heights) const;

private:
    osg::Vec3d upAtNearestPoint(const GeoExtent& extent) const;

    osg::Polytope m_sides;
    osg::Vec3d m_eye;
    osg::Vec3d m_ahead;
    GeoPoint m_place;
    double m_focalLengthPixels;
};

} // namespace Globe
