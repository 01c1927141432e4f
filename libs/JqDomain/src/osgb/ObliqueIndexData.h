#pragma once

#include "CoordinatePoint.h"

#include <array>
#include <string>
#include <vector>

namespace JqDomain {

/// How an oblique model is put onto the globe.
struct OsgbInsertTransform {
    /// How the model's plane lies at the origin, row by row, for row vectors (east, north, up).
    std::array<double, 16> matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    /// Longitude, latitude and height of the origin; the origin itself when it has no such place.
    CoordinatePoint translation{};
    CoordinatePoint rotation{}; ///< radians; like `scale`, the T47 set's own and not used
    CoordinatePoint scale{1, 1, 1};

    bool operator==(const OsgbInsertTransform&) const = default;
};

/// All that is needed to place an oblique model (docs/formats/osgb-index.md). Paths have forward
/// slashes.
struct ObliqueIndexData {
    int version = 1;
    std::string datasetName{};
    std::string datasetRoot{};
    std::string metadataXml{}; ///< empty when there is none
    std::string srs{};
    int epsgCode = 0;
    CoordinatePoint origin{};             ///< in the file's order; see `OriginEastFirst`
    std::vector<std::string> rootFiles{}; ///< relative to `datasetRoot`
    std::string transformParameterFile{};
    std::string coordTransformMode{};
    OsgbInsertTransform insert{};

    bool operator==(const ObliqueIndexData&) const = default;
};

struct [[nodiscard]] ObliqueIndexResult {
    bool success = false;
    ObliqueIndexData index{};
    std::string message{};
};

} // namespace JqDomain
