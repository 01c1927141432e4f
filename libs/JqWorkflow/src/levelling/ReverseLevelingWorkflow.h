#pragma once

#include "levelling/ReverseLevelingService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using ReverseLevelingWorkflow = JqService::ReverseLevelingService;

} // namespace JqWorkflow
