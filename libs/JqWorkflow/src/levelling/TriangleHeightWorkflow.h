#pragma once

#include "levelling/TriangleHeightService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using TriangleHeightWorkflow = JqService::TriangleHeightService;

} // namespace JqWorkflow
