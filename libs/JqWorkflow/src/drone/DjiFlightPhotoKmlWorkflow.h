#pragma once

#include "drone/DjiFlightPhotoKmlService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using DjiFlightPhotoKmlWorkflow = JqService::DjiFlightPhotoKmlService;

} // namespace JqWorkflow
