#pragma once

namespace JqGdal {

/// Call before the first use of GDAL, from any thread, as often as convenient. Registers the
/// drivers and looks for PROJ's and GDAL's data in the environment, beside the program and in the
/// source tree. Where there is none, as is the rule, the system's data serve.
void InitializeGdalOnce();

/// Terrolan's set-up: the above, and a GeoTIFF's coordinate system is taken from its own keys
/// rather than from the registry entry of its EPSG code, unless GTIFF_SRS_SOURCE says otherwise.
void EnsureGdalReady();

/// For `main`, before any thread starts: points the environment at "proj" and "gdal-data" in the
/// program folder where they exist, for code that reaches PROJ past GDAL and for child processes.
void ExportBundledDataDirectories();

} // namespace JqGdal
