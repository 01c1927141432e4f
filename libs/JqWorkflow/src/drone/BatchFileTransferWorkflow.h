#pragma once

#include "drone/BatchFileTransferService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using BatchFileTransferWorkflow = JqService::BatchFileTransferService;

} // namespace JqWorkflow
