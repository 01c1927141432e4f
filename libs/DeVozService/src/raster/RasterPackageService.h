#pragma once

#include "raster/RasterPackageProcessor.h"

namespace DeVozService {

/// Orthophotos into .jdom pyramids.
using RasterPackageService = DeVozIO::RasterPackageProcessor;

} // namespace DeVozService
