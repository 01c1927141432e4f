#pragma once

#include "road/RoadSurveyRecords.h"

// Each gives a whole file as UTF-8 with CR LF.
namespace JqIO {

std::string WriteHintcadGroundLine(const std::vector<JqDomain::TerrainPoint>& points);
std::string WriteHintcadCrossSections(const std::vector<JqDomain::CrossSection>& sections);
std::string WriteStationCsv(const std::vector<JqDomain::RoadStation>& stations);

/// The line-element book of a Hi-Target controller, for at least one point. A range takes whole
/// curves, each with the straight before it.
std::string WriteRtkLineElements(const std::vector<JqDomain::IntersectionPoint>& points,
                                 const JqDomain::ChainEquations& equations,
                                 const JqDomain::JdToRtkLineElementsRequest& range);

} // namespace JqIO
