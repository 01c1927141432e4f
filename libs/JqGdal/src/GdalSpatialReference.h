#pragma once

#include <ogr_spatialref.h>

#include <string>

namespace JqGdal {

/// For a text that comes out of a file: it may name neither another file nor an address. False
/// when it is empty or not understood.
[[nodiscard]] bool ReadUntrustedSystem(const std::string& text, OGRSpatialReference& system);

/// Empty when the system can't be written.
std::string WktOf(const OGRSpatialReference& system);

} // namespace JqGdal
