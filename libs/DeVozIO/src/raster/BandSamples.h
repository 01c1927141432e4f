#pragma once

#include <gdal_priv.h>

#include <vector>

namespace DeVozIO {

/// Some of a band's values from all over it, for a quick estimate.
struct BandSamples {
    std::vector<float> values;
    bool fromOverview = false; ///< of the whole band, then; else from 25 small windows
};

/// What can't be read is left out.
BandSamples SampleBand(GDALRasterBand& band);

} // namespace DeVozIO
