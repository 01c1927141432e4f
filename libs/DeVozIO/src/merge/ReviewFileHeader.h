#pragma once

#include "LasHeader.h"

namespace DeVozIO {

/// The first source's header, with a format, scale, offset and extra bytes that hold the points of
/// all. Where the sources count GPS time in two ways, it states seconds of the week, into which the
/// other way converts. The sources agree in their standard fields. Throws.
Las::Header NormalizeLasOutputFormat(const std::vector<Las::Header>& sources);

/// Whether a merge wrote the file, and so it is no flight. False for a damaged one.
bool IsReviewFile(const std::string& path);

} // namespace DeVozIO
