#pragma once

#include "tables/TableRecords.h"

#include <QString>

namespace JqIO {

struct TextTable {
    JqDomain::TextRows rows{};
    bool isPartedByBlanks = false; ///< so that each word of a caption has a cell of its own
};

/// UTF-8, UTF-16 or GBK, split at the tabs that a spreadsheet sets; else a line with commas, also
/// wide ones, as CSV, and any other at white space. Throws the user's text.
TextTable ReadTextTable(const QString& path);

/// Trimmed, and without enclosing quotes.
std::string CleanCell(const QString& cell);

} // namespace JqIO
