#pragma once

#include <QString>
#include <QStringList>

namespace JqIO {

/// Splits at "," and "，", forgiving what people type. A double quote at the start of a field
/// groups it, and a doubled one inside stands for one. Anywhere else it is an ordinary character,
/// such as the seconds mark of 30°15'20". Fields are not trimmed.
QStringList SplitCsvLine(QStringView line);

/// Splits at "," only and trims each field. Throws std::runtime_error for a misplaced quote.
QStringList SplitImportCsvLine(QStringView line);

/// Quoted only when SplitCsvLine or a spreadsheet would otherwise break the field up.
QString EscapeCsvField(const QString& text);
/// Always quoted.
QString QuoteCsvField(const QString& text);
/// The escaped fields with commas between them, without a line end.
QString JoinCsvLine(const QStringList& fields);

} // namespace JqIO
