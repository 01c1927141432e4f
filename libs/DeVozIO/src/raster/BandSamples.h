#pragma once

#include <gdal_priv.h>

#include <optional>
#include <vector>

namespace DeVozIO {

/// Some of a band's values from all over it, for a quick estimate.
struct BandSamples {
    std::vector<float> values;
    bool fromOverview = false; ///< of the whole band, then; else from 25 small windows
};

/// The value of the holes in a surface model that doesn't mark them; nothing when none is sampled.
/// Whoever averages its pixels must leave them out.
std::optional<float> FindUntaggedHole(GDALRasterBand& band);

/// What can't be read is left out.
BandSamples SampleBand(GDALRasterBand& band);

/// `UntaggedHolesNote` when the samples of a surface model have such holes, else empty.
std::string NoteOfHoles(const std::string& path);

} // namespace DeVozIO
