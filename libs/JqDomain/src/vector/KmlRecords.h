#pragma once

#include "CoordinatePoint.h"

#include <string>
#include <vector>

namespace JqDomain {

enum class KmlGeometryKind { Point, Line, Polygon };

struct KmlFeature {
    std::string name;          // its own, else its folder's
    std::string nameAttribute; // its own, or empty
    KmlGeometryKind kind = KmlGeometryKind::Point;
    /// One part for a point or a line; a polygon's rings with their closing vertex.
    /// Longitude or east comes first, whatever the system's official order.
    std::vector<std::vector<CoordinatePoint>> parts;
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
