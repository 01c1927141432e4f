#pragma once

#include <string>
#include <vector>

namespace JqShared {

/// The names for a sentence: "A、B". Of more than ten the first ones, then "等 23 站" with
/// `counter` "站".
std::string ListNames(const std::vector<std::string>& names, const std::string& counter);

} // namespace JqShared
