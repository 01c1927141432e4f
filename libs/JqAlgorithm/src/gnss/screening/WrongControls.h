#pragma once

#include "gnss/screening/WeightedSimilarityFit.h"

// Private to this folder: it needs Eigen.
namespace JqAlgorithm::Gnss {

/// By point and ComponentGroup.
using WrongControls = std::vector<std::array<bool, 2>>;

/// The controls that are off by more than the scatter of the others can explain, as after a swapped
/// name or a mistyped digit. The others are a majority. Differences below a few `networkSigma`, the
/// free network's own precision, aren't judged.
WrongControls FindWrongControls(const SimilarityModel& model, std::size_t pointCount,
                                double networkSigma);

} // namespace JqAlgorithm::Gnss
