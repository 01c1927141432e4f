#pragma once

#include "terrain/TerrainConversionRecords.h"

namespace DeVozIO {

/// Size, position and coordinate system of an elevation raster; reads no pixels. Never throws:
/// what couldn't be found out is named in `metadataIssue`.
JqDomain::TifSourceInspectionResult InspectTifSource(const std::string& path, int tileSampleCount);

/// For an inspection's `coordinateKind`.
const char* CoordinateKindText(int coordinateKind);

/// That GDAL couldn't open the source, with its last error.
std::string SourceOpenFailureText();

} // namespace DeVozIO
