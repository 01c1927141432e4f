#pragma once

#include "road/RoadSurveyRecords.h"

namespace JqService {

class IRoadSurveyService {
public:
    virtual ~IRoadSurveyService() = default;
    virtual JqDomain::StationCoordinatesResult
    StationCoordinates(const JqDomain::StationCoordinatesRequest& request) const = 0;
    virtual JqDomain::RoadCountedTextResult
    SimplifyCrossSections(const JqDomain::SimplifyCrossSectionsRequest& request) const = 0;
    virtual JqDomain::RoadTextResult
    OffsetStations(const JqDomain::OffsetStationsRequest& request) const = 0;
    virtual JqDomain::RoadCountedTextResult
    MatchStations(const JqDomain::MatchStationsRequest& request) const = 0;
    virtual JqDomain::RoadTextResult
    JdToRtkLineElements(const JqDomain::JdToRtkLineElementsRequest& request) const = 0;
    virtual JqDomain::RoadTextResult
    GenerateRoadKml(const JqDomain::GenerateRoadKmlRequest& request) const = 0;
};

/// The road tools. Each reads a road's design files and returns the text of the file that it made;
/// saving it is the caller's. Holds no state: any thread may use it.
class RoadSurveyService final : public IRoadSurveyService {
public:
    JqDomain::StationCoordinatesResult
    StationCoordinates(const JqDomain::StationCoordinatesRequest& request) const override;
    JqDomain::RoadCountedTextResult
    SimplifyCrossSections(const JqDomain::SimplifyCrossSectionsRequest& request) const override;
    JqDomain::RoadTextResult
    OffsetStations(const JqDomain::OffsetStationsRequest& request) const override;
    JqDomain::RoadCountedTextResult
    MatchStations(const JqDomain::MatchStationsRequest& request) const override;
    JqDomain::RoadTextResult
    JdToRtkLineElements(const JqDomain::JdToRtkLineElementsRequest& request) const override;
    JqDomain::RoadTextResult
    GenerateRoadKml(const JqDomain::GenerateRoadKmlRequest& request) const override;
};

} // namespace JqService
