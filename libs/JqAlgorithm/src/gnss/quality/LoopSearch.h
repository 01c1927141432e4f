#pragma once

#include "jobs/Progress.h"

#include <functional>
#include <vector>

namespace JqAlgorithm::Gnss {

/// The points of a ring without a chord, smallest first, going towards its smaller neighbour.
using Cycle = std::vector<int>;

struct CycleSearchResult {
    std::vector<Cycle> cycles;
    bool complete = true;
};

/// Finds the chordless cycles of a graph; `neighbours` lists each point's in ascending order.
/// Their number can grow exponentially, so the search is capped: in steps, and once the cycles
/// stand for more than `maxLoops` loops by `loopsOf`. A capped search returns the shortest cycles.
CycleSearchResult FindChordlessCycles(const std::vector<std::vector<int>>& neighbours,
                                      const std::function<double(const Cycle&)>& loopsOf,
                                      std::size_t maxLoops, const JqShared::CancelCallback& cancel);

} // namespace JqAlgorithm::Gnss
