#pragma once

#include "FileWriteResult.h"
#include "tables/TableRecords.h"

namespace JqIO {

/// Whether the path ends in ".xlsx", in any case.
bool IsWorkbookPath(const std::string& path);

/// Saves rows so that `LocalTableFileRepository` reads them back: as a workbook of texts when the
/// path names one, else as UTF-8 CSV without a byte-order mark, where a line break inside a cell
/// becomes a blank. After a failure the old file is as it was.
JqDomain::FileWriteResult WriteTableFile(const std::string& path, const JqDomain::TextRows& rows);

} // namespace JqIO
