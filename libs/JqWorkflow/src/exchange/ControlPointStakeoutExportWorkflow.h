#pragma once

#include "exchange/ControlPointStakeoutExportService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using ControlPointStakeoutExportWorkflow = JqService::ControlPointStakeoutExportService;

} // namespace JqWorkflow
