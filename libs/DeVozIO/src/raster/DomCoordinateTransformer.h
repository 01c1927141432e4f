#pragma once

#include "jobs/Progress.h"
#include "raster/DomCoordinateTransformRecords.h"

namespace DeVozIO {

/// Moves one orthophoto or elevation raster into the target plane of a T47 set, and writes it as
/// GeoTIFF, PNG or JPEG with a world file and a .prj. The output has the source's size, on a grid
/// through its transformed corners; pixels are resampled only when the central meridian changes.
///
/// Never throws. A failed or cancelled run leaves no new file and keeps an earlier result. Several
/// runs may go on at once; each calls its callbacks on the thread that started it.
class DomCoordinateTransformer {
public:
    /// Of a raster or its .prj; empty when there is none, or no raster.
    static std::string DeclaredSystem(const std::string& path);

    static JqDomain::DomCoordinateTransformResult
    Transform(const JqDomain::DomCoordinateTransformRequest& request,
              JqDomain::DomProgressCallback progress = {}, JqShared::CancelCallback canceled = {});
};

} // namespace DeVozIO
