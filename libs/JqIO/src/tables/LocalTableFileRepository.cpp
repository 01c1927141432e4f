#include "tables/LocalTableFileRepository.h"

#include "Errors.h"
#include "coordinates/TableLayout.h"
#include "coordinates/TableWords.h"
#include "tables/TextTable.h"
#include "tables/Workbook.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>
#include <ranges>

namespace JqIO {
namespace {

using JqDomain::CoordinateKind;
using JqDomain::TableReadResult;
using Rows = JqDomain::TextRows;

Rows ReadWorkbookRows(const QString& path)
{
    const auto workbook = Workbook::Load(path);
    Require(workbook && !workbook->Sheets().empty(),
            "xlsx 文件无法打开，请在表格软件中打开后另存为 xlsx 或 csv");
    const Worksheet& sheet = workbook->Sheets().front();
    // No table is wider. What stands further right has strayed there, or ends a coloured row.
    constexpr int widestTable = 256;
    const int firstColumn = sheet.UsedRange().firstColumn;
    const auto belongs = [&](const auto& entry) {
        return entry.first.column - firstColumn < widestTable;
    };
    std::size_t width = 0;
    for (const auto& [position, cell] : sheet.Cells() | std::views::filter(belongs))
        width = std::max<std::size_t>(width, position.column - firstColumn + 1);

    Rows rows;
    int currentRow = 0;
    for (const auto& [position, cell] : sheet.Cells() | std::views::filter(belongs)) {
        std::string text = CleanCell(cell.Text());
        if (text.empty())
            continue;
        if (std::exchange(currentRow, position.row) != position.row)
            rows.emplace_back(width);
        rows.back()[position.column - firstColumn] = std::move(text);
    }
    Require(!rows.empty() || workbook->Sheets().size() == 1,
            "第一个工作表是空的，请把要读的工作表移到最前面");
    return rows;
}

} // namespace

TableReadResult LocalTableFileRepository::Read(const std::string& path)
{
    auto read = Guarded<TableReadResult>([&] {
        Require(!path.empty(), "表格文件路径为空");
        const QFileInfo file(ToQString(path));
        Require(file.isFile(), "表格文件不存在");
        const bool isWorkbook = file.suffix().toLower() == "xlsx";

        TableReadResult result;
        if (isWorkbook) {
            result.cells = ReadWorkbookRows(file.filePath());
        } else {
            TextTable table = ReadTextTable(file.filePath());
            result.cells = std::move(table.rows);
            result.isPartedByBlanks = table.isPartedByBlanks;
        }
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

TableReadResult LocalTableFileRepository::ReadPoints(const std::string& path,
                                                     std::optional<CoordinateKind> kind)
{
    auto read = Read(path);
    read.success = read.success && JqShared::Attempt(&read.message, [&] {
                       if (read.isPartedByBlanks)
                           JqAlgorithm::JoinWords(read.cells);
                       const bool isFromMapping =
                           QFileInfo(ToQString(path)).suffix().toLower() == "dat";
                       read.notes = JqAlgorithm::ArrangePointTable(read.cells, kind, isFromMapping);
                   });
    read.rows = int(read.cells.size());
    return read;
}

} // namespace JqIO
