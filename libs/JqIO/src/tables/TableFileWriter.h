#pragma once

#include "FileWriteResult.h"
#include "files/AtomicFile.h"
#include "tables/TableRecords.h"

namespace JqIO {

/// Whether the path ends in ".xlsx", in any case.
bool IsWorkbookPath(const std::string& path);

/// Saves rows so that `LocalTableFileRepository` reads them back: as a workbook of texts when the
/// path names one, else as UTF-8 CSV without a byte-order mark, where a line break inside a cell
/// becomes a blank. After a failure the old file is as it was.
JqDomain::FileWriteResult WriteTableFile(const std::string& path, const JqDomain::TextRows& rows);

/// Saves finished CSV in UTF-8 through `SaveFile`; as a workbook of texts when the path names one,
/// since spreadsheets refuse any other content under that name.
[[nodiscard]] SaveOutcome SaveCsvText(const QString& path, const QByteArray& text);

} // namespace JqIO
