#pragma once

#include "osgb/SurfaceMesh.h"

#include <string>

namespace DeVozIO {

struct OsgbTileContent {
    bool loaded = false;
    bool intermediate = false; // a finer tile exists; the mesh is then left empty
    std::vector<std::string> childFiles;
    std::vector<std::string> missingFiles; // paths of an intermediate tile's children that are gone
    JqAlgorithm::SurfaceMesh mesh;
};

/// The indexed triangles, quads, strips and polygons of one tile, with the origin added. What a
/// damaged tile gets wrong is left out. Any thread may call.
OsgbTileContent ReadOsgbTile(const std::string& path, const JqDomain::CoordinatePoint& origin);

} // namespace DeVozIO
