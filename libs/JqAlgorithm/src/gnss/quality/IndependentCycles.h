#pragma once

#include "gnss/quality/LoopSearch.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Chordless cycles of which every other cycle is a sum, and none of the rest: as many as there are
/// sides beyond those that a tree needs. `order` holds each point once, as a line that sweeps over
/// the network meets them; in a triangulated network the cycles then are its triangles.
std::vector<Cycle> FindIndependentCycles(const std::vector<std::vector<int>>& neighbours,
                                         std::span<const int> order,
                                         const JqShared::CancelCallback& cancel);

/// How many sides the shortest cycle through a side has; `limit` + 1 when it has more than that.
/// `canReturn` says which sides may bring it back from one end to the other.
std::size_t ShortestCycleThrough(const std::vector<std::vector<int>>& neighbours, int from, int to,
                                 const std::function<bool(int, int)>& canReturn, std::size_t limit,
                                 const JqShared::CancelCallback& cancel);

} // namespace JqAlgorithm::Gnss
