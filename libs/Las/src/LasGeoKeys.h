#pragma once

#include "LasHeader.h"

class OGRSpatialReference;

// Old LAS files name their coordinate system by three tags of GeoTIFF, each in a record of the
// tag's number. GDAL knows those keys only inside an image, so they travel in a TIFF of one pixel
// in memory. Not for use outside the kit.
namespace Las {

inline constexpr char ProjectionUserId[] = "LASF_Projection";

/// Empty when there are no keys, or they name no place on earth.
std::string GeoKeysToWkt(const Header& header);
std::vector<VariableRecord> MakeGeoKeyRecords(const OGRSpatialReference& system);

/// WKT 1 where the system can be said in it, as LAS asks; else WKT 2.
std::string ExportWkt(const OGRSpatialReference& system);

} // namespace Las
