#include "tiles/TileMesh.h"

#include "geo/Geodesy.h"
#include "map/Layer.h"
#include "tiles/TileView.h"

#include <osg/Program>

#include <cstring>

namespace Globe {

namespace {

constexpr int Last = GridSize - 1;

const char* const VertexShader = R"(#version 330
in vec4 osg_Vertex;
in vec3 osg_Normal;
in vec4 osg_MultiTexCoord0;
uniform mat4 osg_ModelViewProjectionMatrix;
uniform mat3 osg_NormalMatrix;
uniform vec3 pictureWindow; // the tile's corner and size in the picture
out vec2 inPicture;
out float light;
void main() {
    gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;
    inPicture = pictureWindow.xy + pictureWindow.z * osg_MultiTexCoord0.xy;
    light = 0.4 + 0.6 * max(dot(osg_NormalMatrix * osg_Normal, vec3(-0.45, 0.45, 0.77)), 0.0);
}
)";

const char* const FragmentShader = R"(#version 330
uniform sampler2D picture;
in vec2 inPicture;
in float light;
out vec4 fragColor;
void main() {
    vec4 imagery = texture(picture, inPicture);
    fragColor = vec4(imagery.rgb + (1.0 - imagery.a) * light * vec3(0.64, 0.69, 0.61), 1.0);
}
)";

/// Keeps its picture in the graphics memory alone. The library's own switch for this waits until
/// every window of the program has drawn the texture.
class UploadedTexture : public osg::Texture2D {
public:
    using Texture2D::Texture2D;

    void apply(osg::State& state) const override
    {
        Texture2D::apply(state);
        const_cast<UploadedTexture*>(this)->setImage(nullptr);
    }
};

/// The rows of a picture run from the north, those of the grid from the south.
osg::Vec2f PlaceInPicture(int vertex)
{
    return {float(vertex % GridSize) / Last, 1 - float(vertex / GridSize) / Last};
}

osg::ref_ptr<osg::Geometry> MakeGeometry(osg::Vec3Array* vertices, osg::Vec3Array* normals,
                                         osg::Vec2Array* places, osg::PrimitiveSet* triangles)
{
    osg::ref_ptr geometry = new osg::Geometry;
    geometry->setUseDisplayList(false);
    geometry->setUseVertexBufferObjects(true);
    geometry->setVertexArray(vertices);
    geometry->setNormalArray(normals, osg::Array::BIND_PER_VERTEX);
    geometry->setTexCoordArray(0, places, osg::Array::BIND_PER_VERTEX);
    geometry->addPrimitiveSet(triangles);
    return geometry;
}

osg::ref_ptr<osg::DrawElementsUShort> GridTriangles()
{
    static const std::vector<GLushort> corners = [] {
        std::vector<GLushort> all;
        for (int row = 0; row < Last; ++row)
            for (int column = 0; column < Last; ++column)
                for (const int step : {0, 1, GridSize + 1, 0, GridSize + 1, GridSize})
                    all.push_back(row * GridSize + column + step);
        return all;
    }();
    return new osg::DrawElementsUShort(GL_TRIANGLES, corners.begin(), corners.end());
}

} // namespace

osg::ref_ptr<osg::StateSet> MakeTerrainState()
{
    osg::ref_ptr program = new osg::Program;
    program->addShader(new osg::Shader(osg::Shader::VERTEX, VertexShader));
    program->addShader(new osg::Shader(osg::Shader::FRAGMENT, FragmentShader));
    QImage nothing(1, 1, ImageLayer::PixelFormat);
    nothing.fill(Qt::transparent);

    osg::ref_ptr state = new osg::StateSet;
    state->setAttribute(program);
    state->setTextureAttribute(0, MakeTileTexture(nothing));
    state->addUniform(new osg::Uniform("picture", 0));
    state->setMode(GL_DEPTH_TEST, osg::StateAttribute::ON);
    return state;
}

osg::ref_ptr<osg::Texture2D> MakeTileTexture(const QImage& picture)
{
    osg::ref_ptr image = new osg::Image;
    image->allocateImage(picture.width(), picture.height(), 1, GL_RGBA, GL_UNSIGNED_BYTE);
    std::memcpy(image->data(), picture.constBits(), picture.sizeInBytes());

    osg::ref_ptr texture = new UploadedTexture(image);
    texture->setWrap(osg::Texture::WRAP_S, osg::Texture::CLAMP_TO_EDGE);
    texture->setWrap(osg::Texture::WRAP_T, osg::Texture::CLAMP_TO_EDGE);
    // A tile is drawn at about the size of its picture; smaller copies would only blur it.
    texture->setFilter(osg::Texture::MIN_FILTER, osg::Texture::LINEAR);
    texture->setFilter(osg::Texture::MAG_FILTER, osg::Texture::LINEAR);
    return texture;
}

TileMesh::TileMesh(const TileKey& key, const HeightGrid& heights) : m_key(key)
{
    const int middle = heights.size() / 2;
    const osg::Vec3d centre = AlongNormal(upAt(middle), heights[middle]);
    setMatrix(osg::Matrixd::translate(centre));

    osg::ref_ptr places = new osg::Vec2Array;
    for (int vertex = 0; vertex < int(heights.size()); ++vertex) {
        const osg::Vec3d up = upAt(vertex);
        m_vertices->push_back(AlongNormal(up, heights[vertex]) - centre);
        m_normals->push_back(up);
        places->push_back(PlaceInPicture(vertex));
    }
    addChild(MakeGeometry(m_vertices, m_normals, places, GridTriangles()));
    getOrCreateStateSet()->addUniform(m_window);
}

void TileMesh::setRim(const HeightGrid& heights, const HeightRim& rim)
{
    if (rim == m_rim)
        return;
    const bool isFirst = !std::exchange(m_rim, rim);
    const auto heightAt = [&](int column, int row) {
        return column > Last ? rim[0][row]
               : column < 0  ? rim[1][row]
               : row > Last  ? rim[2][column]
               : row < 0     ? rim[3][column]
                             : heights[row * GridSize + column];
    };
    const double twoSteps = 2 * TileLength(m_key.level) / Last;
    for (int vertex = 0; vertex < int(heights.size()); ++vertex) {
        const int column = vertex % GridSize;
        const int row = vertex / GridSize;
        const bool isInside = column % Last != 0 && row % Last != 0;
        if (isInside && !isFirst)
            continue;
        const osg::Vec3d up = upAt(vertex);
        const double narrowing = std::max(std::hypot(up.x(), up.y()), 1e-6);
        const osg::Vec3d east(-up.y() / narrowing, up.x() / narrowing, 0);
        const double eastwards = heightAt(column + 1, row) - heightAt(column - 1, row);
        const double northwards = heightAt(column, row + 1) - heightAt(column, row - 1);
        osg::Vec3d normal =
            up - (east * (eastwards / narrowing) + (up ^ east) * northwards) / twoSteps;
        normal.normalize();
        (*m_normals)[vertex] = normal;
    }
    m_normals->dirty();
    removeChild(m_skirt);
    m_skirt = nullptr;
}

osg::Vec3d TileMesh::upAt(int vertex) const
{
    const GeoExtent extent = m_key.extent();
    return UpAt(extent.west + extent.width() * (vertex % GridSize) / Last,
                extent.south + extent.height() * (vertex / GridSize) / Last);
}

void TileMesh::setSkirtBottom(float height)
{
    if (m_skirt && height == m_skirtBottom)
        return;
    osg::ref_ptr vertices = new osg::Vec3Array;
    osg::ref_ptr normals = new osg::Vec3Array;
    osg::ref_ptr places = new osg::Vec2Array;
    const int stepAlongSide[] = {1, GridSize, -1, -GridSize};
    for (int i = 0, vertex = 0; i <= 4 * Last; vertex += stepAlongSide[i++ / Last % 4]) {
        vertices->push_back((*m_vertices)[vertex]);
        vertices->push_back(AlongNormal(upAt(vertex), height) - getMatrix().getTrans());
        normals->insert(normals->end(), 2, (*m_normals)[vertex]);
        places->insert(places->end(), 2, PlaceInPicture(vertex));
    }
    removeChild(m_skirt);
    m_skirt = MakeGeometry(vertices, normals, places,
                           new osg::DrawArrays(GL_TRIANGLE_STRIP, 0, vertices->size()));
    m_skirt->setNodeMask(UnpickableMask);
    m_skirtBottom = height;
    addChild(m_skirt);
}

void TileMesh::setPicture(osg::Texture2D* texture, const TileKey& owner)
{
    if (texture == m_texture)
        return;
    m_texture = texture;
    if (texture)
        getStateSet()->setTextureAttribute(0, texture);
    else
        getStateSet()->removeTextureAttribute(0, osg::StateAttribute::TEXTURE);
    const double size = std::ldexp(1.0, owner.level - m_key.level);
    m_window->set(osg::Vec3f(m_key.x * size - owner.x, m_key.y * size - owner.y, size));
}

} // namespace Globe
