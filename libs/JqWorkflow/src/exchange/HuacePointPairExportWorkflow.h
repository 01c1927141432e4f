#pragma once

#include "exchange/HuacePointPairExportService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using HuacePointPairExportWorkflow = JqService::HuacePointPairExportService;

} // namespace JqWorkflow
