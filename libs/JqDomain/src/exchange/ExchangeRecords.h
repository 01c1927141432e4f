#pragma once

#include <string>
#include <vector>

namespace JqDomain {

/// A row of a table of name, latitude, longitude and height. The texts are as they were read.
struct BatchAngleRow {
    std::string name;
    std::string latitudeText;
    std::string longitudeText;
    std::string heightText;
    double latitude = 0;
    double longitude = 0;
};

struct BatchAngleTable {
    std::vector<BatchAngleRow> rows;
    int ignoredRows = 0; // headings included
};

/// In the order in which the dialog offers them.
enum class AngleNotation { Decimal, Colons, Symbols };

struct KmlControlPoint {
    std::string name;
    double latitude = 0;
    double longitude = 0;
    double height = 0;
};

/// A point in geodetic and in construction coordinates; what the table lacks of the latter is 0.
struct ControlPointPair {
    std::string name;
    double latitude = 0;
    double longitude = 0;
    double height = 0; // above the ellipsoid
    double north = 0;
    double east = 0;
    double localHeight = 0;
    bool hasPlane = false;
    bool hasLocalHeight = false;
};

struct [[nodiscard]] PointPairExportResult {
    bool success = false;
    std::string outputPath;
    std::string message;
    std::string remark;         // for the user to heed; may be empty
    double centralMeridian = 0; // of a stake-out file
};

enum class HuacePointPairFormat { CgoXml, RtkLoc };

} // namespace JqDomain
