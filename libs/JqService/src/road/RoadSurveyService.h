#pragma once

#include "road/RoadSurveyRecords.h"

namespace JqService {

/// The road tools. Each reads a road's design files and returns the text of the file that it made;
/// saving it is the caller's.
class RoadSurveyService {
public:
    static JqDomain::StationCoordinatesResult
    StationCoordinates(const JqDomain::StationCoordinatesRequest& request);
    static JqDomain::RoadCountedTextResult
    SimplifyCrossSections(const JqDomain::SimplifyCrossSectionsRequest& request);
    static JqDomain::RoadTextResult OffsetStations(const JqDomain::OffsetStationsRequest& request);
    static JqDomain::RoadCountedTextResult
    MatchStations(const JqDomain::MatchStationsRequest& request);
    static JqDomain::RoadTextResult
    JdToRtkLineElements(const JqDomain::JdToRtkLineElementsRequest& request);
    static JqDomain::RoadTextResult
    GenerateRoadKml(const JqDomain::GenerateRoadKmlRequest& request);
};

} // namespace JqService
