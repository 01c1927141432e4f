#pragma once

#include <ogr_spatialref.h>

#include <string>

namespace JqGdal {

/// For a text that comes out of a file: it may name neither another file nor an address. False
/// when it is empty or not understood.
[[nodiscard]] bool ReadUntrustedSystem(const std::string& text, OGRSpatialReference& system);

/// By meaning, not by text. Neither heights nor the order of the axes count: the registry puts
/// north first in the Gauss-Krüger zones, but in every file x is east.
bool IsSameHorizontalSystem(OGRSpatialReference a, OGRSpatialReference b);
/// Whether coordinates in the one mean the same in the other, for texts that come out of files.
/// Many programs declare a CGCS2000 plane with WGS 84 or with a datum without a known name. False
/// when either is empty or not understood.
bool LieOnOnePlane(const std::string& a, const std::string& b);

/// Whether the system is in use at this place in degrees; neighbouring zones are, too. An
/// unregistered plane is judged by its meridian and its datum, and a datum that the registry
/// doesn't know is in use anywhere.
bool IsUsedAt(const OGRSpatialReference& system, double longitude, double latitude);

/// Empty when the system can't be written.
std::string WktOf(const OGRSpatialReference& system);

} // namespace JqGdal
