#include "files/CsvFields.h"

#include "Errors.h"

#include <algorithm>
#include <utility>

namespace JqIO {
namespace {

bool IsComma(QChar c)
{
    return c == u',' || c == u'，';
}

bool IsBlank(QStringView text)
{
    return text.trimmed().isEmpty();
}

/// Reads from the opening quote at `position` and leaves that on the closing one; at the line's
/// size when there is none.
QString TakeQuoted(QStringView line, qsizetype& position)
{
    QString text;
    while (++position < line.size()) {
        if (line.sliced(position).startsWith(u"\"\""))
            ++position;
        else if (line[position] == '"')
            break;
        text += line[position];
    }
    return text;
}

} // namespace

QStringList SplitCsvLine(QStringView line)
{
    QStringList fields;
    QString field;
    for (qsizetype i = 0; i < line.size(); ++i) {
        if (IsComma(line[i]))
            fields << std::exchange(field, {});
        else if (line[i] == '"' && IsBlank(field))
            field = TakeQuoted(line, i);
        else
            field += line[i];
    }
    return fields << field;
}

QStringList SplitImportCsvLine(QStringView line)
{
    QStringList fields;
    QString field;
    bool closed = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        if (line[i] == ',') {
            fields << std::exchange(field, {}).trimmed();
            closed = false;
        } else if (closed) {
            Require(line[i].isSpace(), "CSV 引号后存在多余字符");
        } else if (line[i] == '"') {
            Require(IsBlank(field), "CSV 引号位置无效");
            field = TakeQuoted(line, i);
            Require(i < line.size(), "CSV 引号未闭合，首版不支持跨行字段");
            closed = true;
        } else {
            field += line[i];
        }
    }
    return fields << field.trimmed();
}

QString EscapeCsvField(const QString& text)
{
    const bool needsQuotes = std::ranges::any_of(
        text, [](QChar c) { return IsComma(c) || c == '"' || c == '\n' || c == '\r'; });
    return needsQuotes ? QuoteCsvField(text) : text;
}

QString QuoteCsvField(const QString& text)
{
    return '"' + QString(text).replace('"', "\"\"") + '"';
}

QString JoinCsvLine(const QStringList& fields)
{
    QStringList escaped;
    for (const QString& field : fields)
        escaped << EscapeCsvField(field);
    return escaped.join(',');
}

} // namespace JqIO
