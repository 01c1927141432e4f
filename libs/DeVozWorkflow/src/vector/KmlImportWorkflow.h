#pragma once

#include "vector/KmlImportService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using KmlImportWorkflow = DeVozService::KmlImportService;

} // namespace DeVozWorkflow
