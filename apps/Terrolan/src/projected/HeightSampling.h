#pragma once

#include "projected/ImageLayerEntry.h"

namespace Terrolan {

/// The height of a surface model at a place on the map, from stored values that were read of
/// `window`. It interpolates between the pixels; beside a hole the nearest one decides. Nothing in
/// a hole and beside the raster.
std::optional<double> HeightInBlock(const ImageLayerEntry& layer, const RasterBlock& block,
                                    const JqDomain::PixelWindow& window, double east, double north);

/// Reads the heights of single points, each from the few pixels around it. The files are its own:
/// the store that the views share may be busy with a long read, and nothing here may wait.
class PointHeights {
public:
    /// Of the last of these models that has one there.
    std::optional<double> heightAt(const std::vector<const ImageLayerEntry*>& models, double east,
                                   double north);
    /// Closes the files.
    void clear() { m_files.clear(); }

private:
    std::optional<double> heightOn(const ImageLayerEntry& layer, double east, double north);

    std::map<std::string, JqGdal::Dataset> m_files; // by path
};

} // namespace Terrolan
