#pragma once

#include "jobs/Progress.h"
#include "vector/KmlRecords.h"

namespace DeVozIO {

/// Reads the points, lines and polygons of a KML file into the system that `targetSrs` names: an
/// EPSG code, WKT or a PROJ string. Never throws; any thread may use it. A cancel waits until GDAL
/// has parsed the file.
class KmlFeatureReader {
public:
    static JqDomain::KmlImportResult Read(const std::string& path, const std::string& targetSrs,
                                          const JqShared::ProgressCallback& progress = {},
                                          const JqShared::CancelCallback& canceled = {});
};

/// "点 3，线 1，面 0", and what was skipped.
std::string KmlCountsText(const JqDomain::KmlImportResult& result);

} // namespace DeVozIO
