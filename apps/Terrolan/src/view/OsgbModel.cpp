#include "view/OsgbModel.h"

#include "view/FirstDraws.h"
#include "view/UnlitShading.h"

#include <osgDB/ReadFile>

namespace Terrolan {

osg::ref_ptr<osg::Node> ReadOsgbModel(const std::string& path, const std::string& databasePath)
{
    const osg::ref_ptr options = new osgDB::Options("LightmapTextures");
    if (!databasePath.empty())
        options->setDatabasePath(databasePath);
    osg::ref_ptr model = osgDB::readRefNodeFile(path, options);
    if (model) {
        InstallOsgbUnlitShading(model);
        DrawInPortions(*model);
    }
    return model;
}

} // namespace Terrolan
