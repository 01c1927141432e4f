#include "tables/TableFileWriter.h"

#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "tables/Workbook.h"
#include "text/Utf8.h"

#include <algorithm>

namespace JqIO {

using namespace JqDomain;

namespace {

void AppendField(std::string& text, const std::string& cell)
{
    constexpr char wideCommaLead = '\xEF';
    const bool plain = std::ranges::none_of(cell, [](char c) {
        return c == ',' || c == '"' || c == '\n' || c == '\r' || c == wideCommaLead;
    });
    if (plain)
        text += cell;
    else
        text +=
            ToUtf8StdString(EscapeCsvField(ToQString(cell).replace('\r', ' ').replace('\n', ' ')));
}

bool SaveCsv(const QString& path, const TextRows& rows)
{
    constexpr std::size_t bufferSize = 1 << 20;
    AtomicFile file(path);
    if (!file.isOpen())
        return false;
    std::string text;
    for (const auto& row : rows) {
        for (const auto& cell : row) {
            if (&cell != &row.front())
                text += ',';
            AppendField(text, cell);
        }
        text += '\n';
        if (text.size() >= bufferSize || &row == &rows.back()) {
            file.write(text.data(), qint64(text.size()));
            text.clear();
        }
    }
    return file.Commit();
}

bool SaveWorkbook(const QString& path, const TextRows& rows)
{
    QList<QStringList> texts;
    for (const auto& row : rows)
        std::ranges::transform(row, std::back_inserter(texts.emplace_back()), ToQString);
    return SaveTextWorkbook(path, texts);
}

} // namespace

bool IsWorkbookPath(const std::string& path)
{
    return ToQString(path).endsWith(".xlsx", Qt::CaseInsensitive);
}

FileWriteResult WriteTableFile(const std::string& path, const TextRows& rows)
{
    const bool saved = (IsWorkbookPath(path) ? SaveWorkbook : SaveCsv)(ToQString(path), rows);
    return {saved, path, saved ? "" : "表格文件无法写入"};
}

SaveOutcome SaveCsvText(const QString& path, const QByteArray& text)
{
    if (!IsWorkbookPath(ToUtf8StdString(path)))
        return SaveFile(path, text);
    QList<QStringList> rows;
    for (const QString& line : SplitLines(DecodeText(text)))
        rows << SplitCsvLine(line);
    return SaveTextWorkbook(path, rows) ? SaveOutcome::Saved : SaveOutcome::NotWritten;
}

} // namespace JqIO
