#include "tables/LocalTableFileRepository.h"

#include "Errors.h"
#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "tables/Workbook.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>

namespace JqIO {
namespace {

using JqDomain::TableReadResult;
using Rows = decltype(TableReadResult::cells);

std::string CleanCell(const QString& cell)
{
    QString text = cell.trimmed();
    const bool quoted = text.size() >= 2 && ((text.front() == '"' && text.back() == '"') ||
                                             (text.front() == u'“' && text.back() == u'”'));
    if (quoted)
        text = text.sliced(1, text.size() - 2).replace("\"\"", "\"").trimmed();
    return ToUtf8StdString(text);
}

Rows ReadWorkbookRows(const QString& path)
{
    const auto workbook = Workbook::Load(path);
    Require(workbook && !workbook->Sheets().empty(), "xlsx 文件无法打开");
    const Worksheet& sheet = workbook->Sheets().front();
    const CellRange used = sheet.UsedRange();
    // Colouring whole rows can stretch the used range over thousands of empty columns.
    constexpr int widestPadding = 256;
    const size_t width = std::min(used.lastColumn - used.firstColumn + 1, widestPadding);

    Rows rows;
    int currentRow = 0;
    for (const auto& [position, cell] : sheet.Cells()) {
        std::string text = CleanCell(cell.Text());
        if (text.empty())
            continue;
        if (std::exchange(currentRow, position.row) != position.row)
            rows.emplace_back(width);
        const size_t column = position.column - used.firstColumn;
        rows.back().resize(std::max(rows.back().size(), column + 1));
        rows.back()[column] = std::move(text);
    }
    return rows;
}

Rows ReadTextRows(const QString& path)
{
    const auto bytes = ReadFileBytes(path);
    Require(bytes, "表格文件无法打开");
    Rows rows;
    for (const QString& rawLine : SplitLines(DecodeText(*bytes))) {
        const QString line = rawLine.trimmed();
        if (line.isEmpty())
            continue;
        const QStringList fields =
            line.contains(',') ? SplitCsvLine(line) : line.simplified().split(' ');
        std::ranges::transform(fields, std::back_inserter(rows.emplace_back()), CleanCell);
    }
    return rows;
}

} // namespace

TableReadResult LocalTableFileRepository::Read(const std::string& path) const
{
    auto read = Guarded<TableReadResult>([&] {
        Require(!path.empty(), "表格文件路径为空");
        const QFileInfo file(ToQString(path));
        Require(file.isFile(), "表格文件不存在");
        const bool isWorkbook = file.suffix().toLower() == "xlsx";

        TableReadResult result;
        result.cells =
            isWorkbook ? ReadWorkbookRows(file.filePath()) : ReadTextRows(file.filePath());
        result.rows = int(result.cells.size());
        for (const auto& row : result.cells)
            result.columns = std::max(result.columns, int(row.size()));
        if (isWorkbook && result.cells.empty())
            result.message = "xlsx 文件已读取 空表";
        else
            result.message = (isWorkbook ? "xlsx 文件已读取 " : "文本表格文件已读取 ") + path +
                             ", rows=" + std::to_string(result.rows);
        result.success = true;
        return result;
    });
    read.path = path;
    return read;
}

} // namespace JqIO
