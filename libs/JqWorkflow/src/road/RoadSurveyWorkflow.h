#pragma once

#include "road/RoadSurveyService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using RoadSurveyWorkflow = JqService::RoadSurveyService;

} // namespace JqWorkflow
