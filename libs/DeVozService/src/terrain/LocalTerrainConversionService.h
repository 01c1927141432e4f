#pragma once

#include "terrain/LocalTerrainPackageConverter.h"

namespace DeVozService {

/// Elevation rasters into .jdem files.
using LocalTerrainConversionService = DeVozIO::LocalTerrainPackageConverter;

} // namespace DeVozService
