#pragma once

#include <osg/Image>

namespace DeVozIO {

/// Makes the scene-graph library's JPEG reader keep the packed bytes beside the picture, and its
/// writer write them again: packing anew would cost quality and quadruple the size. From then on
/// this holds for pictures that a thread reads while it has a `KeptPictures`; all others are read
/// as before.
void InstallPictureKeeper();

class KeptPictures {
public:
    KeptPictures();
    ~KeptPictures();
    KeptPictures(const KeptPictures&) = delete;
    KeptPictures& operator=(const KeptPictures&) = delete;
};

bool HasKeptBytes(const osg::Image& image);

} // namespace DeVozIO
