#pragma once

#include <QMap>
#include <QString>
#include <QStringList>

#include <map>
#include <string>

// What the network's table imports and exports share with the project file. Failures are thrown.
// Lines are split by SplitImportCsvLine in files/CsvFields.h.
namespace JqIO::Gnss {

inline constexpr qint64 NetworkFileSizeLimit = 128 << 20;

/// The bytes of a network file within that limit.
QByteArray ReadNetworkFileBytes(const QString& path);
/// The same as text, which must be valid UTF-8; a byte-order mark is dropped.
QString ReadUtf8TextFile(const QString& path);

double ParseFiniteDouble(const QString& text, const QString& fieldName);
/// Exactly "1" or "0".
bool ParseBinaryFlag(const QString& text, const QString& fieldName);

/// "CGCS2000" for every spelling of it and for an empty text; any other name, trimmed.
std::string NormalizeFrameName(const QString& frame);

/// "A-B", then "A-B#2", "A-B#3". `counts` lives for one import.
std::string MakeUniqueBaselineId(std::map<std::string, int>& counts, const std::string& from,
                                 const std::string& to);

/// Empty when the header has no such column or the row is too short.
QString ColumnValue(const QStringList& fields, const QMap<QString, int>& columns,
                    const QString& name);

/// Appends "name,value" and a line feed, with 17 significant digits.
void AppendNameValueLine(std::string& text, const std::string& name, double value);

} // namespace JqIO::Gnss
