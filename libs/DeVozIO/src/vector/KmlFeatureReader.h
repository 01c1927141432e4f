#pragma once

#include "vector/KmlRecords.h"

namespace DeVozIO {

class IKmlFeatureReader {
public:
    virtual ~IKmlFeatureReader() = default;
    virtual JqDomain::KmlImportResult Read(const std::string& path,
                                           const std::string& targetSrs) const = 0;
};

/// Reads the points, lines and polygons of a KML file into the system that `targetSrs` names: an
/// EPSG code, WKT or a PROJ string. Never throws; any thread may use it.
class KmlFeatureReader final : public IKmlFeatureReader {
public:
    JqDomain::KmlImportResult Read(const std::string& path,
                                   const std::string& targetSrs) const override;
};

/// "点 3，线 1，面 0", and what was skipped.
std::string KmlCountsText(const JqDomain::KmlImportResult& result);

} // namespace DeVozIO
