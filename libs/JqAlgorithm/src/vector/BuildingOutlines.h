#pragma once

#include "vector/BuildingRecords.h"
#include "vector/LabelRuns.h"

namespace JqAlgorithm {

/// The cells along the outside of the region whose first cell is `start`, clockwise, ending with
/// `start` again unless the region is that one cell.
std::vector<int> TraceLabelBoundary(const LabelRuns& labels, int start);

/// A squared footprint for each label, in the labels' order. Outlines run through pixel centres,
/// so they lie half a pixel inside. The block's heights are those above the ground.
std::vector<JqDomain::BuildingFootprint>
ExtractBuildingOutlines(const SurfaceBlock& block, const LabelRuns& labels, double minArea,
                        double simplifyTolerance, const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm
