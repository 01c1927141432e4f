#pragma once

#include "road/RoadSurveyRecords.h"

// Each gives a whole file as UTF-8 with CR LF.
namespace JqIO {

std::string WriteHintcadGroundLine(const std::vector<JqDomain::TerrainPoint>& points);
std::string WriteHintcadCrossSections(const std::vector<JqDomain::CrossSection>& sections);
std::string WriteStationCsv(const std::vector<JqDomain::RoadStation>& stations);

/// Whole curves, each with the straight before it, after a point that is only their start.
std::vector<JqDomain::IntersectionPoint>
TakePointsInRange(const std::vector<JqDomain::IntersectionPoint>& points,
                  const JqDomain::ChainEquations& equations,
                  const JqDomain::JdToRtkLineElementsRequest& range);

/// The line-element book of a Hi-Target controller.
std::string WriteRtkLineElements(const std::vector<JqDomain::IntersectionPoint>& points,
                                 const JqDomain::ChainEquations& equations);

} // namespace JqIO
