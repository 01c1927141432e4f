#pragma once

#include "levelling/StationShots.h"

namespace JqAlgorithm {

/// Reduces every target into the handbook table and writes those coded "1081", "108" … "1082" as
/// the segments of calculation data (docs/formats/levelling.md). A segment that lacks a sight is
/// left out with a warning. The result's warnings follow the given ones.
JqDomain::CalculationDataResult ChainTargets(Shots observations,
                                             const JqDomain::TriangleHeightFileRequest& request,
                                             std::vector<std::string> warnings);

} // namespace JqAlgorithm
