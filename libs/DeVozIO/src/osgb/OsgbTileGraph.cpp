#include "osgb/OsgbTileGraph.h"

#include "AllocationLimit.h"
#include "Errors.h"
#include "osgb/KeptPictures.h"

#include <QUuid>
#include <osg/Geometry>
#include <osg/Texture>
#include <osgDB/FileNameUtils>
#include <osgDB/ObjectWrapper>
#include <osgDB/Registry>

#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <sstream>
#include <unordered_set>

namespace DeVozIO {
namespace {

using SetListSerializer = osgDB::VectorSerializer<osg::Geometry, osg::Geometry::PrimitiveSetList>;

/// The library's own reader keeps a null for a primitive set that it can't read, and crashes on it.
struct CheckedSetListSerializer : SetListSerializer {
    explicit CheckedSetListSerializer(const SetListSerializer& own) : SetListSerializer(own) {}

    bool read(osgDB::InputStream& in, osg::Object& geometry) override
    {
        if (!in.isBinary())
            return SetListSerializer::read(in, geometry);
        for (unsigned left = in.readSize(); left > 0; --left) {
            osg::ref_ptr<osg::PrimitiveSet> set;
            in >> set;
            Require(set.valid(), "图元已损坏");
            static_cast<osg::Geometry&>(geometry).addPrimitiveSet(set);
        }
        return true;
    }
};

void CheckPrimitiveSetsOnReading()
{
    if (osgDB::ObjectWrapper* geometry =
            osgDB::Registry::instance()->getObjectWrapperManager()->findWrapper("osg::Geometry"))
        for (auto& serializer : geometry->getSerializerList())
            if (const auto* own = dynamic_cast<SetListSerializer*>(serializer.get()))
                serializer = new CheckedSetListSerializer(*own);
}

osgDB::ReaderWriter* OsgbPlugin()
{
    static osgDB::ReaderWriter* const plugin = [] {
        // One damaged tile makes the library print tens of thousands of lines.
        struct Silence : osg::NotifyHandler {
            void notify(osg::NotifySeverity, const char*) override {}
        };
        osg::setNotifyHandler(new Silence);
        osg::setNotifyLevel(osg::ALWAYS); // its one message buffer isn't made for threads
        CheckPrimitiveSetsOnReading();
        InstallPictureKeeper();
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
    return HasKeptBytes(image) || (pixels == GL_RGB && (format == "jpg" || format == "jpeg")) ||
           ((pixels == GL_RGB || pixels == GL_RGBA) && format == "png");
}

/// A picture's size and its pixels stand apart in a tile, and the library never compares them.
bool IsSound(const osg::Image& image)
{
    constexpr int mostPixels = 1 << 16; // along a side; a graphics card takes a quarter
    if (!image.data())
        return true;
    const auto isSize = [](int pixels) { return pixels >= 1 && pixels <= mostPixels; };
    const std::size_t held = malloc_usable_size(const_cast<unsigned char*>(image.data()));
    return isSize(image.s()) && isSize(image.t()) && isSize(image.r()) &&
           std::size_t(image.getRowSizeInBytes()) * image.t() * image.r() <= held &&
           image.getTotalSizeInBytesIncludingMipmaps() <= held;
}

void ForEachPicture(osg::Node& root, const std::function<void(osg::Image&)>& visit)
{
    ForEachNode(root, [&](osg::Node& node, osg::Node*) {
        osg::StateSet* state = node.getStateSet();
        for (unsigned unit = 0; state && unit < state->getNumTextureAttributeLists(); ++unit) {
            osg::StateAttribute* attribute =
                state->getTextureAttribute(unit, osg::StateAttribute::TEXTURE);
            osg::Texture* texture = attribute ? attribute->asTexture() : nullptr;
            for (unsigned side = 0; texture && side < texture->getNumImages(); ++side)
                if (osg::Image* image = texture->getImage(side))
                    visit(*image);
        }
    });
}

bool HasSoundPictures(osg::Node& root)
{
    bool sound = true;
    ForEachPicture(root, [&](const osg::Image& image) { sound &= IsSound(image); });
    return sound;
}

/// The most memory that a string, an array or a picture of the tile may take: a texture of 8192²
/// pixels, or more when the file is as large as that takes.
std::size_t LargestPart(const std::string& path)
{
    std::error_code unknown;
    const auto size = std::filesystem::file_size(path, unknown);
    return std::max<std::size_t>(256 << 20, unknown ? 0 : 40 * size);
}

/// The magic number, the kind, the version and the flags of a tile, before its compressor's name.
constexpr std::size_t FixedHeadBytes = 20;
constexpr std::string_view NoCompressor("\1\0\0\0"
                                        "0",
                                        5);

/// The tile, unpacked if it is compressed. Past its end the library would go on with values that it
/// never read, crash on them, or count up to them for minutes, so the stream throws there.
std::unique_ptr<std::istream> OpenTile(const std::string& path)
{
    auto tile = std::make_unique<std::ifstream>(path, std::ios::binary);
    tile->exceptions(std::ios::failbit);
    std::string head(FixedHeadBytes + NoCompressor.size(), '\0');
    tile->read(head.data(), head.size());
    if (head.ends_with(NoCompressor)) {
        tile->seekg(0);
        return tile;
    }
    tile->seekg(FixedHeadBytes);
    std::uint32_t nameBytes = 0;
    tile->read(reinterpret_cast<char*>(&nameBytes), sizeof nameBytes);
    Require(nameBytes < 100, "瓦片已损坏");
    std::string name(nameBytes, '\0'), content;
    tile->read(name.data(), name.size());
    tile->exceptions(std::ios::goodbit); // a decompressor reads up to the end on purpose
    osgDB::BaseCompressor* compressor =
        osgDB::Registry::instance()->getObjectWrapperManager()->findCompressor(name);
    Require(compressor && compressor->decompress(*tile, content), "瓦片已损坏");
    head.resize(FixedHeadBytes);
    auto unpacked = std::make_unique<std::istringstream>(head.append(NoCompressor) + content);
    unpacked->exceptions(std::ios::failbit);
    return unpacked;
}

} // namespace

osg::ref_ptr<osg::Node> ReadTileGraph(const std::string& path)
{
    const osg::ref_ptr options = new osgDB::Options;
    options->setDatabasePath(osgDB::getFilePath(path)); // for textures in files of their own
    options->setPluginStringData("fileType", "Binary");
    try {
        const AllocationLimit limit(LargestPart(path));
        if (!OsgbPlugin())
            return nullptr;
        const osg::ref_ptr<osg::Node> root =
            OsgbPlugin()->readNode(*OpenTile(path), options).takeNode();
        return root && HasSoundPictures(*root) ? root : nullptr;
    } catch (const std::exception&) { // also a damaged count that asks for all memory
        return nullptr;
    }
}

std::string SerializeTileGraph(osg::Node& root)
{
    bool packed = true;
    ForEachPicture(root, [&](osg::Image& image) { packed &= PrepareForEmbedding(image); });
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
