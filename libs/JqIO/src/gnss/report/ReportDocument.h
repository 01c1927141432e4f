#pragma once

#include <string>
#include <string_view>

namespace JqIO::Gnss {

/// A whole page that needs no other file: styles, the numbered directory of the body's headings
/// (<h2> to <h6> without attributes), and each table in a block that scrolls sideways.
/// The title is plain text.
std::string WrapReportDocument(std::string_view title, std::string_view body);

} // namespace JqIO::Gnss
