#pragma once

#include "levelstore/RasterLevelStore.h"
#include "raster/PictureColours.h"

#include <osg/Vec4ub>

namespace Terrolan {

/// Reads a window in the picture's own colours, transparent where it has no data. `texels` takes
/// `read.width` x `read.height` of them; the data type of the read doesn't matter. Throws the
/// user's text.
void ReadPicture(RasterLevelStore& store, const DeVozIO::PictureColours& colours, LevelRead read,
                 std::span<osg::Vec4ub> texels, const std::atomic<bool>* cancel = nullptr);

} // namespace Terrolan
