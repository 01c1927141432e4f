#pragma once

#include "coordinates/CoordinateTransformService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using CoordinateTransformWorkflow = JqService::CoordinateTransformService;

} // namespace JqWorkflow
