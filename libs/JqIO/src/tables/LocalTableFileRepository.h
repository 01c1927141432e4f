#pragma once

#include "tables/TableRecords.h"

#include <string>

namespace JqIO {

/// Reads the first worksheet of an .xlsx file, up to 256 columns, or any other file as UTF-8 or GBK
/// text: a line with commas, also wide ones, as CSV, any other split at the tabs that a spreadsheet
/// sets, else at white space. Cells come trimmed and without enclosing quotes. Blank rows are left
/// out; a header is a row like any other. Never throws.
class LocalTableFileRepository {
public:
    static JqDomain::TableReadResult Read(const std::string& path);
};

} // namespace JqIO
