#pragma once

#include "projected/ImageLayerEntry.h"

#include <QStringList>

#include <map>

namespace Terrolan {

struct SurfaceRequest {
    MapExtent extent;
    QSizeF viewport;          ///< device pixels
    double unitsPerPixel = 1; ///< the ground size of one of them
    int featherWidth = 0;     ///< in nodes; 0: an upper layer simply covers a lower one
    bool preview = false;     ///< coarse and quick

    bool operator==(const SurfaceRequest&) const = default;
};

struct SurfaceBuildResult {
    /// Around `CenterOf(request.extent)`, with its texture and a tree for picks. Null when the
    /// layers gave no triangle, or the build was cancelled.
    osg::ref_ptr<osg::Geometry> geometry;
    std::optional<HeightGrid> heights; ///< of its nodes; there with it
    /// The layers that gave something, by their place in the list; a DSM with its heights.
    std::map<std::size_t, HeightRange> contributors;
    QStringList problems; ///< why layers were left out
    QString logText;
};

/// Whether single pixels of the finest DSM can be told apart on the screen.
bool IsVeryClose(double unitsPerPixel, double pixelSize);

/// Sets the nodes that lie on data of the DSM, each to the height at its own coordinates. Throws
/// when the file can't be read or is rotated.
void SampleElevation(const ImageLayerEntry& layer, HeightGrid& grid,
                     const std::atomic<bool>* cancel = nullptr);

/// Stacks the visible DSMs into one surface of at most 640 x 640 nodes and drapes the visible DOMs
/// over it. Any thread may call it.
SurfaceBuildResult ComposeElevationSurface(const ImageLayers& layers, const SurfaceRequest& request,
                                           const std::atomic<bool>* cancel = nullptr);

} // namespace Terrolan
