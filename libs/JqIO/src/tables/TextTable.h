#pragma once

#include "tables/TableRecords.h"

#include <QString>

namespace JqIO {

/// UTF-8, UTF-16 or GBK, split at the tabs that a spreadsheet sets; else a line with commas, also
/// wide ones, as CSV, and any other at white space. Throws the user's text.
JqDomain::TextRows ReadTextTable(const QString& path);

/// Trimmed, and without enclosing quotes.
std::string CleanCell(const QString& cell);

} // namespace JqIO
