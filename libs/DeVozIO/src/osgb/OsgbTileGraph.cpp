#include "osgb/OsgbTileGraph.h"

#include <QUuid>
#include <osg/Texture>
#include <osgDB/FileNameUtils>
#include <osgDB/Registry>

#include <sstream>
#include <unordered_set>

namespace DeVozIO {
namespace {

osgDB::ReaderWriter* OsgbPlugin()
{
    static osgDB::ReaderWriter* const plugin = [] {
        // One damaged tile makes the library print tens of thousands of lines.
        struct Silence : osg::NotifyHandler {
            void notify(osg::NotifySeverity, const char*) override {}
        };
        osg::setNotifyHandler(new Silence);
        osg::setNotifyLevel(osg::ALWAYS); // its one message buffer isn't made for threads
        return osgDB::Registry::instance()->getReaderWriterForExtension("osgb");
    }();
    return plugin;
}

/// The writer would embed any file of the stored name that it finds, in place of the image.
/// False when the image can't be packed in the format that its name says.
bool PrepareForEmbedding(osg::Image& image)
{
    const std::string format = osgDB::getLowerCaseFileExtension(image.getFileName());
    image.setFileName(QUuid::createUuid().toString(QUuid::Id128).toStdString() + '.' + format);
    const GLenum pixels = image.getPixelFormat();
    return (pixels == GL_RGB && (format == "jpg" || format == "jpeg")) ||
           ((pixels == GL_RGB || pixels == GL_RGBA) && format == "png");
}

} // namespace

osg::ref_ptr<osg::Node> ReadTileGraph(const std::string& path)
{
    const osg::ref_ptr options = new osgDB::Options;
    return OsgbPlugin() ? OsgbPlugin()->readNode(path, options).getNode() : nullptr;
}

std::string SerializeTileGraph(osg::Node& root)
{
    bool packed = true;
    ForEachNode(root, [&](osg::Node& node, osg::Node*) {
        osg::StateSet* state = node.getStateSet();
        for (unsigned unit = 0; state && unit < state->getNumTextureAttributeLists(); ++unit)
            if (osg::StateAttribute* texture =
                    state->getTextureAttribute(unit, osg::StateAttribute::TEXTURE))
                if (osg::Image* image =
                        texture->asTexture() ? texture->asTexture()->getImage(0) : nullptr)
                    packed &= PrepareForEmbedding(*image);
    });
    const osg::ref_ptr options = new osgDB::Options;
    options->setPluginStringData("WriteImageHint", packed ? "IncludeFile" : "IncludeData");
    std::ostringstream bytes;
    return OsgbPlugin() && OsgbPlugin()->writeNode(root, bytes, options).success()
               ? std::move(bytes).str()
               : "";
}

void ForEachNode(osg::Node& root, const std::function<void(osg::Node&, osg::Node*)>& visit)
{
    std::unordered_set<osg::Node*> seen;
    const auto walk = [&](const auto& self, osg::Node* node, osg::Node* parent) -> void {
        if (!node || !seen.insert(node).second)
            return;
        for (unsigned i = 0; node->asGroup() && i < node->asGroup()->getNumChildren(); ++i)
            self(self, node->asGroup()->getChild(i), node);
        visit(*node, parent);
    };
    walk(walk, &root, nullptr);
}

} // namespace DeVozIO
