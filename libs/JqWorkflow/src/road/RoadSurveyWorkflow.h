#pragma once

#include "road/RoadSurveyService.h"

#include <memory>

namespace JqWorkflow {

class IRoadSurveyWorkflow {
public:
    virtual ~IRoadSurveyWorkflow() = default;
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

/// One run of a road tool.
class RoadSurveyWorkflow final : public IRoadSurveyWorkflow {
public:
    JqDomain::StationCoordinatesResult
    StationCoordinates(const JqDomain::StationCoordinatesRequest& request) const override
    {
        return m_service->StationCoordinates(request);
    }
    JqDomain::RoadCountedTextResult
    SimplifyCrossSections(const JqDomain::SimplifyCrossSectionsRequest& request) const override
    {
        return m_service->SimplifyCrossSections(request);
    }
    JqDomain::RoadTextResult
    OffsetStations(const JqDomain::OffsetStationsRequest& request) const override
    {
        return m_service->OffsetStations(request);
    }
    JqDomain::RoadCountedTextResult
    MatchStations(const JqDomain::MatchStationsRequest& request) const override
    {
        return m_service->MatchStations(request);
    }
    JqDomain::RoadTextResult
    JdToRtkLineElements(const JqDomain::JdToRtkLineElementsRequest& request) const override
    {
        return m_service->JdToRtkLineElements(request);
    }
    JqDomain::RoadTextResult
    GenerateRoadKml(const JqDomain::GenerateRoadKmlRequest& request) const override
    {
        return m_service->GenerateRoadKml(request);
    }

private:
    std::unique_ptr<JqService::IRoadSurveyService> m_service =
        std::make_unique<JqService::RoadSurveyService>();
};

} // namespace JqWorkflow
