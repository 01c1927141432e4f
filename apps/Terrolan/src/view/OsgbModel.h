#pragma once

#include <osg/Node>

#include <string>

namespace Terrolan {

/// Reads a root tile of an OSGB model for a view, unlit and with trees for quick picks. Finer tiles
/// are looked for in `databasePath`, when given. Null when the file can't be read. Any thread may
/// call it; the tile is first drawn when its turn has come.
osg::ref_ptr<osg::Node> ReadOsgbModel(const std::string& path, const std::string& databasePath);

} // namespace Terrolan
