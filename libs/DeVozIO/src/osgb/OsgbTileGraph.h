#pragma once

#include <osg/Node>

#include <functional>
#include <string>

// Tiles as scene graphs, for this library's own use. Any thread may call.
namespace DeVozIO {

/// Null when the file can't be read. No child file is loaded.
osg::ref_ptr<osg::Node> ReadTileGraph(const std::string& path);

/// The file's bytes with the textures inside; empty on failure.
std::string SerializeTileGraph(osg::Node& root);

/// Every node and drawable once, children before their parent, also where the graph shares them.
void ForEachNode(osg::Node& root,
                 const std::function<void(osg::Node& node, osg::Node* parent)>& visit);

} // namespace DeVozIO
