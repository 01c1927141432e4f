#pragma once

#include <cstddef>

namespace JqShared {

/// Asks for memory that is about to be filled to come in pages of 2 MB. Filling a hundred megabytes
/// otherwise costs more in page faults than in work. Only a hint, and none for small blocks.
void PreferHugePages(const void* start, std::size_t bytes);

/// For the reserved room of a vector or a string.
template <class List>
void PreferHugePages(const List& list)
{
    PreferHugePages(list.data(), list.capacity() * sizeof(*list.data()));
}

} // namespace JqShared
