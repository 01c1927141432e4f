#include "osgb/OsgbMeshReader.h"

#include "osgb/OsgbTileGraph.h"

#include <osg/Geometry>
#include <osg/PagedLOD>
#include <osg/Texture2D>
#include <osg/TextureRectangle>

#include <algorithm>
#include <filesystem>
#include <optional>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;

/// Calls `use` with the array if it is of one of these kinds.
template <class... Kinds, class Use>
void WithArray(const osg::Array* array, const Use& use)
{
    const auto attempt = [&](const auto* typed) {
        if (typed)
            use(*typed);
    };
    (attempt(dynamic_cast<const Kinds*>(array)), ...);
}

std::optional<std::array<int, 3>> ChannelsOf(GLenum format)
{
    switch (format) {
    case GL_RGB:
    case GL_RGBA:
        return {{0, 1, 2}};
    case GL_BGR:
    case GL_BGRA:
        return {{2, 1, 0}};
    case GL_LUMINANCE:
    case GL_LUMINANCE_ALPHA:
        return {{0, 0, 0}};
    default:
        return {};
    }
}

const osg::Texture* TextureOf(const osg::Node* node)
{
    const osg::StateSet* state = node ? node->getStateSet() : nullptr;
    const osg::StateAttribute* texture =
        state ? state->getTextureAttribute(0, osg::StateAttribute::TEXTURE) : nullptr;
    return dynamic_cast<const osg::Texture2D*>(texture) ||
                   dynamic_cast<const osg::TextureRectangle*>(texture)
               ? texture->asTexture()
               : nullptr;
}

std::unique_ptr<MeshTexture> FindTextureImage(const osg::Geometry& geometry,
                                              const osg::Node* parent)
{
    const osg::Texture* texture = TextureOf(&geometry) ? TextureOf(&geometry) : TextureOf(parent);
    const osg::ref_ptr<const osg::Image> image = texture ? texture->getImage(0) : nullptr;
    if (!image)
        return nullptr;
    const auto channels = ChannelsOf(image->getPixelFormat());
    if (!channels || image->getDataType() != GL_UNSIGNED_BYTE || !image->data() || image->s() < 1 ||
        image->t() < 1)
        return std::make_unique<MeshTexture>();
    return std::make_unique<MeshTexture>(
        MeshTexture{{image->data(), [image](auto*) {}},
                    image->s(),
                    image->t(),
                    image->getPixelSizeInBits() / 8,
                    image->getRowSizeInBytes(),
                    *channels,
                    texture->getTextureTarget() == GL_TEXTURE_RECTANGLE});
}

/// Calls `add` with the places in the set of each triangle's corners.
template <class Add>
void Triangulate(GLenum mode, unsigned count, const Add& add)
{
    for (unsigned i = 0; i + 2 < count; ++i) {
        if (mode == GL_TRIANGLE_STRIP || (mode == GL_TRIANGLES && i % 3 == 0))
            add(i, i + 1, i + 2);
        else if (mode == GL_POLYGON)
            add(0, i + 1, i + 2);
        else if (mode == GL_QUADS && i % 4 < 2 && i / 4 < count / 4)
            add(i / 4 * 4, i + 1, i + 2);
    }
}

void CollectMeshTriangles(const osg::Geometry& geometry, const osg::Node* parent,
                          const JqDomain::CoordinatePoint& origin, SurfaceMesh& mesh)
{
    std::vector<MeshCorner> corners;
    WithArray<osg::Vec3Array, osg::Vec3dArray>(
        geometry.getVertexArray(), [&](const auto& vertices) {
            for (const auto& v : vertices)
                corners.push_back({{origin.x + v.x(), origin.y + v.y(), origin.z + v.z()}});
        });
    const MeshTexture* texture = nullptr;
    WithArray<osg::Vec2Array, osg::Vec2dArray, osg::Vec3Array, osg::Vec3dArray>(
        geometry.getTexCoordArray(0), [&](const auto& places) {
            for (std::size_t i = 0; i < std::min(corners.size(), places.size()); ++i) {
                corners[i].s = std::isfinite(places[i].x()) ? places[i].x() : 0;
                corners[i].t = std::isfinite(places[i].y()) ? places[i].y() : 0;
            }
            texture = mesh.textures.emplace_back(FindTextureImage(geometry, parent)).get();
        });

    const auto usable = [&](unsigned index) {
        return index < corners.size() && corners[index].IsFinite();
    };
    for (const auto& set : geometry.getPrimitiveSetList()) {
        if (!set || !set->getDrawElements())
            continue;
        Triangulate(set->getMode(), set->getNumIndices(), [&](unsigned i, unsigned j, unsigned k) {
            const unsigned a = set->index(i), b = set->index(j), c = set->index(k);
            const bool joinsStrips =
                set->getMode() == GL_TRIANGLE_STRIP && (a == b || b == c || a == c);
            if (usable(a) && usable(b) && usable(c) && !joinsStrips)
                mesh.triangles.push_back({{corners[a], corners[b], corners[c]}, texture});
        });
    }
}

std::vector<std::string> PagedChildFiles(osg::Node& root)
{
    std::vector<std::string> names;
    ForEachNode(root, [&](osg::Node& node, osg::Node*) {
        const auto* level = dynamic_cast<osg::PagedLOD*>(&node);
        for (unsigned i = 0; level && i < level->getNumFileNames(); ++i)
            if (!level->getFileName(i).empty())
                names.push_back(level->getFileName(i));
    });
    return names;
}

} // namespace

OsgbTileContent ReadOsgbTile(const std::string& path, const JqDomain::CoordinatePoint& origin)
{
    const auto root = ReadTileGraph(path);
    if (!root)
        return {};
    OsgbTileContent tile{.loaded = true, .childFiles = PagedChildFiles(*root)};
    for (std::string name : tile.childFiles) {
        std::ranges::replace(name, '\\', '/');
        const auto child = std::filesystem::path(path).parent_path() / name;
        std::error_code unknown;
        if (std::filesystem::exists(child, unknown))
            tile.intermediate = true;
        else
            tile.missingFiles.push_back(child);
    }
    if (!tile.intermediate) {
        tile.missingFiles.clear(); // a model may end at any level
        ForEachNode(*root, [&](osg::Node& node, osg::Node* parent) {
            if (node.asGeometry())
                CollectMeshTriangles(*node.asGeometry(), parent, origin, tile.mesh);
        });
    }
    return tile;
}

} // namespace DeVozIO
