#pragma once

#include "merge/PointCloudMergeProcessor.h"

namespace DeVozService {

/// Overlapping flights into one review file.
using PointCloudMergeService = DeVozIO::PointCloudMergeProcessor;

} // namespace DeVozService
