#pragma once

#include <string_view>

namespace JqShared {

/// Orders UTF-8 names as people count: "P2" before "P10". Names that differ only in leading
/// zeros keep their byte order, so no two different names are equivalent.
bool NaturalNameLess(std::string_view first, std::string_view second);

} // namespace JqShared
