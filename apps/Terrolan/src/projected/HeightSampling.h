#pragma once

#include "jobs/BackgroundJob.h"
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
    std::optional<double> heightAt(const std::vector<const ImageLayerEntry*>& models,
                                   const Place& place);
    /// Before `heightAt` is asked for many places. If reading them would hold up the window,
    /// another thread does, and until `arrived` is called they count as holes.
    void readAhead(const std::vector<const ImageLayerEntry*>& models,
                   const std::vector<Place>& places, std::function<void()> arrived);
    /// After a change of the layers. Closes the files, and forgets what may have changed in them.
    void refresh(const std::vector<const ImageLayerEntry*>& models);

private:
    GDALRasterBand* bandOf(const ImageLayerEntry& layer);
    std::optional<double> heightOn(const ImageLayerEntry& layer, const Place& place);

    std::map<std::string, JqGdal::Dataset> m_files; // by path
    JqShared::BackgroundJob m_reader;
};

} // namespace Terrolan
