#pragma once

#include "osgb/SurfaceSampling.h"

#include <string>

// What a model is exported as. A file replaces an earlier one only when it is whole; failures are
// thrown.
namespace DeVozIO {

/// A GeoTIFF that is filled strip by strip, with a .prj beside it, or a .tfw when `srs` isn't
/// understood.
class SurfaceRasterFile {
public:
    enum Kind { Heights, Colours };

    SurfaceRasterFile(const std::string& path, Kind kind, const JqAlgorithm::ExportGrid& grid,
                      const std::string& srs);
    ~SurfaceRasterFile();

    /// Floats or `Rgb8`, by the kind.
    void Write(const JqAlgorithm::GridStrip& strip, const void* cells);
    void Commit();

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

/// LAS 1.2, point format 2, in millimetres. Needs at least one point. Without an understood `srs`
/// it only says that they lie on some plane.
void WriteLas12File(const std::string& path, const std::vector<JqAlgorithm::DedupedVertex>& points,
                    const std::string& srs);

} // namespace DeVozIO
