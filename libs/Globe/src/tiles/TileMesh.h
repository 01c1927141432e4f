#pragma once

#include "tiles/TileHeights.h"

#include <QImage>
#include <osg/Geometry>
#include <osg/MatrixTransform>
#include <osg/Texture2D>

namespace Globe {

/// The node mask of what is drawn but never picked, and the traversal mask of a pick.
inline constexpr osg::Node::NodeMask UnpickableMask = 1;
inline constexpr osg::Node::NodeMask PickMask = ~UnpickableMask;

/// The program of all tiles. Imagery is unlit; only bare ground is shaded, to show its form.
osg::ref_ptr<osg::StateSet> MakeTerrainState();
osg::ref_ptr<osg::Texture2D> MakeTileTexture(const QImage& picture);

/// What is drawn of a tile: floats around its own centre, under a matrix of doubles.
class TileMesh : public osg::MatrixTransform {
public:
    TileMesh(const TileKey& key, const HeightGrid& heights);

    /// Lights the ground by its slopes, which at the edges need the ground beyond. Comes before the
    /// skirt.
    void setRim(const HeightGrid& heights, const HeightRim& rim);
    /// Hangs a wall from the edges down to this height, which hides the cracks between levels.
    void setSkirtBottom(float height);
    /// The picture of this tile or of an ancestor; null for bare ground.
    void setPicture(osg::Texture2D* texture, const TileKey& owner);

private:
    osg::Vec3d upAt(int vertex) const;

    TileKey m_key;
    osg::ref_ptr<osg::Vec3Array> m_vertices = new osg::Vec3Array;
    osg::ref_ptr<osg::Vec3Array> m_normals = new osg::Vec3Array;
    std::optional<HeightRim> m_rim;
    osg::ref_ptr<osg::Geometry> m_skirt;
    float m_skirtBottom = 0;
    osg::ref_ptr<osg::Texture2D> m_texture;
    osg::ref_ptr<osg::Uniform> m_window = new osg::Uniform("pictureWindow", osg::Vec3f(0, 0, 1));
};

} // namespace Globe
