#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// The cells along the outside of the region whose first cell is `start`, clockwise, ending with
/// `start` again unless the region is that one cell.
std::vector<int> TraceLabelBoundary(const LabelGrid& labels, int start);

/// A squared footprint for each label, in the labels' order. Outlines run through pixel centres,
/// so they lie half a pixel inside.
std::vector<JqDomain::BuildingFootprint>
ExtractBuildingOutlines(const SurfaceBlock& block, const LabelGrid& labels,
                        const HeightGrid& aboveGround, double minArea, double simplifyTolerance,
                        const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm
