#pragma once

#include "road/RoadDesignRecords.h"

namespace JqDomain {

struct StationCoordinatesRequest {
    std::string projectPath;
    double interval = 20;
    bool computeDesignHeight = true;
};

struct SimplifyCrossSectionsRequest {
    std::string inputPath; // the project for a ground line, else the cross sections
    double threshold = 0.1;
    double spacing = 20; // ground points at its whole multiples always stay
    bool groundLine = false;
};

struct OffsetStationsRequest {
    std::string inputPath;
    double offset = 0;
};

struct MatchStationsRequest {
    std::string crossSectionPath;
    std::string groundLinePath;
    bool thinByGroundLine = false; // else the sections take the ground line's stations, in order
};

struct JdToRtkLineElementsRequest {
    std::string inputPath; // a project, or its intersection points
    bool wholeRoute = true;
    double startStation = 0; // as the drawings show them
    double endStation = 0;   // 0: no limit
};

struct RoadKmlParts {
    bool kilometreStations = true;
    bool featureStations = true; // those off whole metres
    bool hundredStations = true; // those on whole metres
    bool centreLine = true;
    bool markerLines = true;
    bool absoluteAltitude = false;
};

struct GenerateRoadKmlRequest {
    std::string projectPath;
    std::string t47Path;
    double interval = 20;
    bool computeHeight = true;
    RoadKmlParts parts;
    bool limitRange = false;
    double startStation = 0; // as displayed, in any chain section
    double endStation = 0;
};

struct RoadKmlContent {
    std::vector<RoadStation> stationPoints; // also the centre line
    std::vector<std::pair<RoadStation, RoadStation>> markerLinePairs;
    RoadKmlParts parts;
};

struct [[nodiscard]] StationCoordinatesResult {
    bool success = false;
    std::vector<RoadStation> stations;
    std::string csvText;
    std::string message; // after a success, what is doubtful about the stations
};

/// `text` is the whole file that was made; nothing is saved.
struct [[nodiscard]] RoadTextResult {
    bool success = false;
    std::string text;
    std::string message;
};

struct [[nodiscard]] RoadCountedTextResult {
    bool success = false;
    std::string text;
    int countBefore = 0;
    int countAfter = 0;
    std::string message;
};

} // namespace JqDomain
