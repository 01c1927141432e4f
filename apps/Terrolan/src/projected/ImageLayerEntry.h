#pragma once

#include "levelstore/OverviewCache.h"
#include "levelstore/RasterLevelStore.h"
#include "projected/HeightGrid.h"
#include "projected/RasterRole.h"
#include "raster/PictureColours.h"

#include <osg/Node>

#include <optional>

namespace Terrolan {

/// In this order places follow the rows of a file.
struct Place {
    double north = 0;
    double east = 0;

    auto operator<=>(const Place&) const = default;
};

using PlaceHeights = std::map<Place, std::optional<double>>;

/// One surface model (DSM) or orthophoto (DOM) of the projected view. A copy is all that another
/// thread needs to read it.
struct ImageLayerEntry {
    std::string name;         ///< the path as it was given
    SourceFileSignature file; ///< as it was opened
    bool isDsm = false;
    MapExtent extent;
    int width = 0;
    int height = 0;
    JqDomain::GeoTransform geoTransform = JqDomain::DefaultGeoTransform;
    std::string projectionWkt;
    bool declaresItself = false; ///< the system stands in the file, not only in a .prj beside it
    std::shared_ptr<RasterLevelStore> store; ///< null for a .jdom package
    ElevationCoding coding;
    DeVozIO::PictureColours colours;

    bool visible = true;
    int order = 0; ///< higher lies above

    /// Of a DSM, as far as they have been read ahead. Nothing in a hole.
    std::shared_ptr<PlaceHeights> placeHeights = std::make_shared<PlaceHeights>();
    HeightRange heights; ///< of a DSM; grows with the surfaces that are built
    bool heightsAreGuessed = false;
    /// Shown for a DSM of another format than TIFF until a surface has been composed.
    osg::ref_ptr<osg::Node> standIn;
    bool surfaceBuilt = false;   ///< the layer is part of an up-to-date surface
    bool lastBuildEmpty = false; ///< it lay in the way of the last build, yet gave nothing

    double pixelSize() const;
};

using ImageLayers = std::vector<ImageLayerEntry>;

/// From the bottom up. With `Ground::Loaded`, the hidden ones too.
std::vector<const ImageLayerEntry*> VisibleLayers(const ImageLayers& layers, RasterRole role,
                                                  Ground ground = Ground::Shown);
/// Null for an empty list.
const ImageLayerEntry* FinestLayer(const std::vector<const ImageLayerEntry*>& layers);

/// The whole pixels of a layer that cover a piece of ground, at least one.
JqDomain::PixelWindow PixelWindowOver(const ImageLayerEntry& layer, const MapExtent& ground);

/// Opens a raster and checks it; a DOM must lie on one of the DSMs in `loaded` and share its
/// projection. Throws the user's text. Of a TIFF it reads only the description.
/// `fallbackExtent` serves a DSM without georeference, `referenceHeight` one without heights.
ImageLayerEntry OpenImageLayer(const std::string& path, RasterRole role, const ImageLayers& loaded,
                               const MapExtent& fallbackExtent = {}, double referenceHeight = 0);

} // namespace Terrolan
