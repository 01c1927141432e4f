#pragma once

#include <algorithm>
#include <iterator>
#include <random>
#include <vector>

namespace JqAlgorithm {

/// By chance, but each time the same: at regular intervals all may lie at the same place of their
/// strips.
template <class Value>
std::vector<Value> SomeOf(const std::vector<Value>& values, std::size_t count)
{
    std::vector<Value> some;
    std::ranges::sample(values, std::back_inserter(some), std::ptrdiff_t(count),
                        std::minstd_rand());
    return some;
}

} // namespace JqAlgorithm
