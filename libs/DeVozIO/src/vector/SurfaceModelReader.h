#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

namespace DeVozIO {

struct SurfaceWindow {
    JqAlgorithm::SurfaceBlock block;
    std::string textureNote; // for the user: whether an orthophoto is used, or why not
    bool hasUntaggedHoles = false;
};

/// Reads the surface model, or only the request's polygon and the ground around it, with the grey
/// levels of a "dom.tif" on the same grid beside it. Throws the user's text, or `Canceled`.
SurfaceWindow ReadSurfaceWindow(const JqDomain::BuildingExtractionRequest& request,
                                const JqShared::ProgressCallback& progress,
                                const JqShared::CancelCallback& canceled);

} // namespace DeVozIO
