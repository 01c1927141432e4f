#pragma once

#include "gnss/Matrix3.h"

#include <optional>
#include <vector>

namespace JqAlgorithm::Gnss {

/// The median, if most of them lie within so many metres of it.
std::optional<Triple> CommonOffset(const std::vector<Triple>& offsets, double largestDifference);

/// How far a network has to move to lie on known points, of which there is one at least. Where they
/// contradict each other, the one that was given last is the better.
Triple AgreedOffset(const std::vector<Triple>& offsets);

} // namespace JqAlgorithm::Gnss
