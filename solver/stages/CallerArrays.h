#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

// The caller's counts are not trusted: its arrays are read only through these.

namespace mostrane {

/// Empty for a null array or a negative count.
template <class Record>
std::span<const Record> Records(const Record* records, int count)
{
    return {records, records && count > 0 ? std::size_t(count) : 0};
}

/// The first `count` elements, as far as the array has them.
template <class Record, std::size_t Size>
std::span<const Record> Filled(const Record (&records)[Size], std::int64_t count)
{
    return {records, std::size_t(std::clamp<std::int64_t>(count, 0, Size))};
}

} // namespace mostrane
