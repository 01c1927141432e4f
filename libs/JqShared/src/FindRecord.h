#pragma once

#include <algorithm>

namespace JqShared {

/// The first record whose member has this value, or null. Searches linearly; points into the list.
auto* FindRecord(auto& records, auto member, const auto& value)
{
    const auto found = std::ranges::find(records, value, member);
    return found == std::ranges::end(records) ? nullptr : &*found;
}

} // namespace JqShared
