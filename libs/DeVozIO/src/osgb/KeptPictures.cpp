#include "osgb/KeptPictures.h"

#include <osgDB/FileUtils>
#include <osgDB/Registry>

#include <fstream>
#include <sstream>

namespace DeVozIO {
namespace {

thread_local int keepers = 0;

/// A picture that knows the file it came from. It takes the pixels over.
struct KeptJpeg : osg::Image {
    KeptJpeg(osg::Image& picture, std::string packed) : bytes(std::move(packed))
    {
        setOrigin(picture.getOrigin());
        setImage(picture.s(), picture.t(), picture.r(), picture.getInternalTextureFormat(),
                 picture.getPixelFormat(), picture.getDataType(), picture.data(),
                 picture.getAllocationMode(), picture.getPacking());
        picture.setAllocationMode(NO_DELETE);
    }
    const std::string bytes;
};

std::string ReadAll(std::istream& stream)
{
    return {std::istreambuf_iterator<char>(stream), {}};
}

/// Never released: at the end of the program its code is unloaded before the registry's list goes.
osgDB::ReaderWriter* own = nullptr;

/// Stands in the place of the library's own, which does the packing.
class JpegKeeper : public osgDB::ReaderWriter {
public:
    JpegKeeper()
    {
        supportsExtension("jpg", "JPEG");
        supportsExtension("jpeg", "JPEG");
    }

    ReadResult readImage(std::istream& stream, const Options* options) const override
    {
        if (keepers == 0)
            return own->readImage(stream, options);
        const std::string bytes = ReadAll(stream);
        std::istringstream packed(bytes);
        ReadResult result = own->readImage(packed, options);
        return result.validImage() ? ReadResult(new KeptJpeg(*result.getImage(), bytes)) : result;
    }

    ReadResult readImage(const std::string& file, const Options* options) const override
    {
        if (keepers == 0)
            return own->readImage(file, options);
        std::ifstream stream(osgDB::findDataFile(file, options), std::ios::binary);
        return stream ? readImage(stream, options) : ReadResult(ReadResult::FILE_NOT_FOUND);
    }

    WriteResult writeImage(const osg::Image& image, std::ostream& stream,
                           const Options* options) const override
    {
        const auto* kept = dynamic_cast<const KeptJpeg*>(&image);
        if (!kept)
            return own->writeImage(image, stream, options);
        stream << kept->bytes;
        return stream ? WriteResult::FILE_SAVED : WriteResult::ERROR_IN_WRITING_FILE;
    }

    WriteResult writeImage(const osg::Image& image, const std::string& file,
                           const Options* options) const override
    {
        return own->writeImage(image, file, options);
    }
};

} // namespace

void InstallPictureKeeper()
{
    osgDB::Registry& registry = *osgDB::Registry::instance();
    own = registry.getReaderWriterForExtension("jpg");
    if (!own)
        return;
    own->ref();
    // In this order, so that other threads always find one of the two.
    registry.addReaderWriter(new JpegKeeper);
    registry.removeReaderWriter(own);
}

KeptPictures::KeptPictures()
{
    ++keepers;
}

KeptPictures::~KeptPictures()
{
    --keepers;
}

bool HasKeptBytes(const osg::Image& image)
{
    return dynamic_cast<const KeptJpeg*>(&image);
}

} // namespace DeVozIO
