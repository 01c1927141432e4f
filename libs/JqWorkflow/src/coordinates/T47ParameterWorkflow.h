#pragma once

#include "coordinates/T47ParameterService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using T47ParameterWorkflow = JqService::T47ParameterService;

} // namespace JqWorkflow
