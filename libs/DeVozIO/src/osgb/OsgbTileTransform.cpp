#include "osgb/OsgbTileTransform.h"

#include "Errors.h"
#include "osgb/KeptPictures.h"
#include "osgb/OsgbTileGraph.h"

#include <osg/Geometry>
#include <osg/PagedLOD>

#include <unordered_set>

namespace DeVozIO {
namespace {

/// World coordinates stay in double until the new origin is taken off.
template <class Vertex>
void MoveVertices(std::span<Vertex> vertices, const OsgbTileMove& move)
{
    std::vector<double> east, north, height;
    for (const Vertex& vertex : vertices) {
        east.push_back(move.sourceOrigin.x + vertex.x());
        north.push_back(move.sourceOrigin.y + vertex.y());
        height.push_back(move.sourceOrigin.z + vertex.z());
    }
    Require(move.chain.TransformColumnsForward(east, north, height) == 0, "单点坐标转换失败");
    for (std::size_t i = 0; i < vertices.size(); ++i)
        vertices[i].set(east[i] - move.targetOrigin.x, north[i] - move.targetOrigin.y,
                        height[i] - move.targetOrigin.z);
}

void MoveArray(osg::Array* array, const OsgbTileMove& move)
{
    if (auto* floats = dynamic_cast<osg::Vec3Array*>(array))
        MoveVertices(std::span(floats->asVector()), move);
    else if (auto* doubles = dynamic_cast<osg::Vec3dArray*>(array))
        MoveVertices(std::span(doubles->asVector()), move);
}

/// The library follows every index unchecked when it computes a bound.
void RequireSoundIndices(const osg::Geometry& geometry)
{
    const osg::Array* vertices = geometry.getVertexArray();
    for (const auto& set : geometry.getPrimitiveSetList())
        for (unsigned i = 0, count = vertices ? set->getNumIndices() : 0; i < count; ++i)
            Require(set->index(i) < vertices->getNumElements(), "顶点索引越界");
}

/// After its children have moved.
void MovePagingSphere(osg::PagedLOD& level, const OsgbTileMove& move)
{
    level.setDatabasePath({}); // child files are then looked for beside the tile
    osg::BoundingSphere sphere;
    for (unsigned i = 0; i < level.getNumChildren(); ++i)
        sphere.expandBy(level.getChild(i)->getBound());
    if (sphere.valid()) {
        level.setCenter(sphere.center());
        level.setRadius(sphere.radius());
    } else if (level.getCenterMode() != osg::LOD::USE_BOUNDING_SPHERE_CENTER) {
        osg::Vec3d centre = level.getCenter();
        MoveVertices(std::span(&centre, 1), move);
        level.setCenter(centre);
    }
}

void TransformNode(osg::Node& root, const OsgbTileMove& move)
{
    std::unordered_set<osg::Array*> moved;
    ForEachNode(root, [&](osg::Node& node, osg::Node*) {
        if (osg::Geometry* geometry = node.asGeometry()) {
            RequireSoundIndices(*geometry);
            if (moved.insert(geometry->getVertexArray()).second)
                MoveArray(geometry->getVertexArray(), move);
            geometry->setInitialBound({});
        } else if (auto* level = dynamic_cast<osg::PagedLOD*>(&node)) {
            MovePagingSphere(*level, move);
        }
        node.setInitialBound({});
    });
}

} // namespace

std::string ConvertOsgbTile(const std::string& source, const OsgbTileMove& move)
{
    const KeptPictures unchanged;
    const auto root = ReadTileGraph(source);
    Require(root, "读取失败，" + source);
    if (std::string error; !JqShared::Attempt(&error, [&] { TransformNode(*root, move); }))
        ThrowRuntimeError("处理异常，" + source + "，" + error);
    std::string bytes = SerializeTileGraph(*root);
    Require(!bytes.empty(), "无法重新打包，" + source);
    return bytes;
}

} // namespace DeVozIO
