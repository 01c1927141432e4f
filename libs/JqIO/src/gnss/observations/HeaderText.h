#pragma once

#include <string>
#include <string_view>

namespace JqIO::Gnss {

/// Header text has no declared encoding; Latin-1 keeps every byte.
std::string Latin1ToUtf8(std::string_view bytes);

/// A station name in UTF-8 or, failing that, in GB18030; trimmed.
std::string DecodeStationName(std::string_view bytes);

} // namespace JqIO::Gnss
