#pragma once

#include "road/RoadSurveyRecords.h"

namespace JqIO {

/// The whole document as UTF-8. With none of the three kinds of station chosen, every station is
/// marked under its full text.
std::string WriteRoadKml(const JqDomain::RoadKmlContent& content);

} // namespace JqIO
