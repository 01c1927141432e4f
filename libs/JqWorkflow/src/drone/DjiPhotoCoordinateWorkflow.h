#pragma once

#include "drone/DjiPhotoCoordinateService.h"

namespace JqWorkflow {

/// What windows call; nothing stands between them and the service.
using DjiPhotoCoordinateWorkflow = JqService::DjiPhotoCoordinateService;

} // namespace JqWorkflow
