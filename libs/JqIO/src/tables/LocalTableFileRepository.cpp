#include "tables/LocalTableFileRepository.h"

#include "Errors.h"
#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "jobs/ParallelFor.h"
#include "tables/Workbook.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QBuffer>
#include <QFileInfo>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <numeric>
#include <ranges>

namespace JqIO {
namespace {

using JqDomain::TableReadResult;
using JqDomain::TextRow;
using Rows = JqDomain::TextRows;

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

/// Trimmed, and without the blank ones.
std::vector<std::string_view> LinesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    const auto forEachPart = [](std::string_view rest, char separator, auto take) {
        while (!rest.empty()) {
            const auto part = rest.substr(0, rest.find(separator));
            take(JqShared::Trimmed(part));
            rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        }
    };
    forEachPart(text, '\n', [&](std::string_view part) {
        forEachPart(part, '\r', [&](std::string_view line) {
            if (!line.empty())
                lines.push_back(line);
        });
    });
    return lines;
}

std::size_t CellsBetweenTabs(std::string_view line)
{
    return std::ranges::count(line, '\t') + 1;
}

bool HasEmptyCell(std::string_view trimmedLine)
{
    for (auto tab = trimmedLine.find('\t'); tab != trimmedLine.npos;
         tab = trimmedLine.find('\t', tab + 1)) {
        if (trimmedLine[trimmedLine.find_first_not_of(' ', tab + 1)] == '\t')
            return true;
    }
    return false;
}

/// Spreadsheets save tables with one tab between cells, which may be empty or hold blanks. Where
/// tabs align the columns instead, some line has more of them than the fullest without a gap.
bool DoTabsPartCells(std::string_view text)
{
    std::size_t most = 0, mostWithoutGap = 0;
    for (const auto part : std::views::split(text, '\n')) {
        const std::string_view line(part.begin(), part.end());
        if (line.find(',') != line.npos)
            continue;
        most = std::max(most, CellsBetweenTabs(line));
        if (!HasEmptyCell(JqShared::Trimmed(line)))
            mostWithoutGap = std::max(mostWithoutGap, CellsBetweenTabs(line));
    }
    return most == mostWithoutGap;
}

/// A comma, a tab, or a blank for any white space.
char SeparatorOf(std::string_view line, bool tabsPartCells)
{
    if (line.find(',') != line.npos)
        return ',';
    return tabsPartCells && CellsBetweenTabs(line) > 2 ? '\t' : ' ';
}

/// Most lines are ASCII without quotes, and need no decoding.
bool IsPlain(std::string_view line)
{
    return std::ranges::none_of(line, [](unsigned char c) { return c >= 0x80 || c == '"'; });
}

TextRow SplitPlainLine(std::string_view line, char separator)
{
    TextRow row;
    row.reserve(4);
    while (true) {
        const std::size_t end = separator == ' '
                                    ? std::ranges::find_if(line, JqShared::IsSpace) - line.begin()
                                    : line.find(separator);
        row.emplace_back(JqShared::Trimmed(line.substr(0, end)));
        if (end >= line.size())
            return row;
        line.remove_prefix(end + 1);
        if (separator == ' ')
            line = JqShared::Trimmed(line);
    }
}

QStringList SplitTextLine(const QString& line, char separator)
{
    if (separator == ',')
        return SplitCsvLine(line);
    QStringList words = separator == '\t' ? line.split('\t') : line.simplified().split(' ');
    if (!line.contains(u'，'))
        return words;
    // A wide comma separates too, unless it only stands in a name between blanks.
    QStringList fields = SplitCsvLine(line);
    return fields.size() >= words.size() ? fields : words;
}

/// No cell for a line of nothing but white space.
TextRow SplitLine(std::string_view utf8Line, bool tabsPartCells)
{
    const char separator = SeparatorOf(utf8Line, tabsPartCells);
    TextRow row;
    if (IsPlain(utf8Line))
        row = SplitPlainLine(utf8Line, separator);
    else if (const QString line = ToQString(utf8Line).trimmed(); !line.isEmpty())
        std::ranges::transform(SplitTextLine(line, separator), std::back_inserter(row), CleanCell);
    // Short names take a second tab also where no line shows that tabs align.
    if (separator == '\t' && row.size() > 2 && row[1].empty() && !row[2].empty())
        row.erase(row.begin() + 1);
    return row;
}

Rows SplitRows(const QByteArray& utf8Lines, bool tabsPartCells)
{
    const auto lines = LinesOf({utf8Lines.constData(), std::size_t(utf8Lines.size())});
    Rows rows(lines.size());
    std::ranges::transform(lines, rows.begin(),
                           [=](std::string_view line) { return SplitLine(line, tabsPartCells); });
    std::erase(rows, TextRow());
    return rows;
}

/// All threads take pieces of whole lines in turn. Nothing when the text is not UTF-8.
std::optional<Rows> ReadUtf8Rows(QIODevice& text)
{
    constexpr qint64 pieceSize = 100'000;
    const bool tabsPartCells = DoTabsPartCells(text.peek(pieceSize).toStdString());
    std::vector<Rows> pieces(text.size() / pieceSize + 1);
    auto nextPiece = pieces.begin();
    std::mutex reading;
    std::atomic<bool> isUtf8 = true;
    JqShared::ParallelFor(pieces.size(), JqShared::HardwareThreads(), [&](std::size_t, unsigned) {
        std::unique_lock lock(reading);
        Rows& piece = *nextPiece++;
        QByteArray bytes = text.read(pieceSize);
        bytes += text.readLine();
        lock.unlock();
        if (isUtf8 && bytes.isValidUtf8())
            piece = SplitRows(bytes, tabsPartCells);
        else
            isUtf8 = false;
    });
    Require(text.atEnd(), "表格文件无法打开");
    if (!isUtf8)
        return {};

    Rows rows;
    rows.reserve(std::transform_reduce(pieces.begin(), pieces.end(), std::size_t(0), std::plus(),
                                       std::ranges::size));
    for (Rows& piece : pieces)
        std::ranges::move(piece, std::back_inserter(rows));
    return rows;
}

Rows ReadTextRows(const QString& path)
{
    QFile file(path);
    Require(file.open(QIODevice::ReadOnly), "表格文件无法打开");
    if (file.peek(3) == "\xEF\xBB\xBF")
        file.skip(3);
    if (auto rows = ReadUtf8Rows(file))
        return std::move(*rows);

    const auto bytes = ReadFileBytes(path);
    Require(bytes, "表格文件无法打开");
    QBuffer decoded;
    decoded.setData(DecodeText(*bytes).toUtf8());
    decoded.open(QIODevice::ReadOnly);
    return ReadUtf8Rows(decoded).value();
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
