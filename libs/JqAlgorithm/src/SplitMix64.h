#pragma once

#include <cstdint>

namespace JqAlgorithm {

/// One step of that generator: neighbouring numbers give unrelated ones.
constexpr std::uint64_t SplitMix64(std::uint64_t state)
{
    state += 0x9E3779B97F4A7C15;
    state = (state ^ (state >> 30)) * 0xBF58476D1CE4E5B9;
    state = (state ^ (state >> 27)) * 0x94D049BB133111EB;
    return state ^ (state >> 31);
}

} // namespace JqAlgorithm
