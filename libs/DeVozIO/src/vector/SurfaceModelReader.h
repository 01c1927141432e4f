#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

namespace DeVozIO {

struct SurfaceWindow {
    JqAlgorithm::SurfaceBlock block;
    std::string textureNote; // for the user: whether an orthophoto is used, or why not
};

/// Reads the part of the surface model that the request's polygon or range covers, with the grey
/// levels of a "dom.tif" on the same grid beside it. Throws the user's text, or `Canceled`.
SurfaceWindow ReadSurfaceWindow(const JqDomain::BuildingExtractionRequest& request,
                                const JqShared::ProgressCallback& progress,
                                const JqShared::CancelCallback& canceled);

} // namespace DeVozIO
