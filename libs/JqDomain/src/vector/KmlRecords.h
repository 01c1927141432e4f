#pragma once

#include "CoordinatePoint.h"

#include <string>
#include <vector>

namespace JqDomain {

enum class KmlGeometryKind { Point, Line, Polygon };

/// What a feature's heights count from. With `OnGround` they mean nothing. Absolute ones are taken
/// for ellipsoidal, as drones record them, unless the file says that they count from sea level.
enum class KmlHeights { OnGround, AboveGround, Absolute, AboveSea };

/// With this in its document a file says so.
inline constexpr const char* KmlHeightsAboveSea =
    "<ExtendedData><Data name=\"heightSystem\"><value>normal</value></Data></ExtendedData>";

struct KmlFeature {
    std::string name;          // its own, else its folder's
    std::string nameAttribute; // its own, or empty
    KmlGeometryKind kind = KmlGeometryKind::Point;
    /// One part for a point or a line; a polygon's rings with their closing vertex.
    /// Longitude or east comes first, whatever the system's official order.
    std::vector<std::vector<CoordinatePoint>> parts;
    KmlHeights heights = KmlHeights::OnGround;
};

enum class KmlTargetKind { Geographic, StandardCrs, LocalT47 };

struct KmlImportRequest {
    std::string kmlPath;
    KmlTargetKind targetKind = KmlTargetKind::Geographic;
    std::string targetCrs;        // for StandardCrs: "EPSG:4548"
    std::string t47ParameterFile; // for LocalT47
};

struct [[nodiscard]] KmlImportResult {
    bool success = false;
    bool canceled = false;
    std::string sourcePath;
    std::string targetSrs;
    int pointCount = 0;
    int lineCount = 0;
    int polygonCount = 0;
    int skippedCount = 0;
    std::vector<KmlFeature> features;
    std::string message;
};

} // namespace JqDomain
