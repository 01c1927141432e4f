#include "tables/TextTable.h"

#include "Errors.h"
#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "jobs/ParallelFor.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QBuffer>
#include <QFile>

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <numeric>
#include <ranges>

namespace JqIO {
namespace {

using JqDomain::TextRow;
using Rows = JqDomain::TextRows;

/// Without the blank ones, and the mark that ends files of old programs.
std::vector<std::string_view> LinesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    for (const auto part : std::views::split(text, '\n'))
        for (const auto line : std::views::split(part, '\r'))
            if (std::ranges::any_of(line, [](unsigned char c) { return c > ' '; }))
                lines.emplace_back(line.begin(), line.end());
    return lines;
}

/// Also "N31°15′" and wide digits.
bool LooksLikeNumber(std::string_view cell)
{
    constexpr char wideDigitLead = '\xEF';
    return cell.find_first_of("0123456789") < 2 || cell.starts_with(wideDigitLead);
}

/// What stands between the tabs: n for a number, c for any other text, a dot for a gap.
std::string CellsAndGaps(std::string_view line)
{
    std::string pattern;
    for (const auto part : std::views::split(line, '\t')) {
        const auto cell = JqShared::Trimmed(std::string_view(part.begin(), part.end()));
        pattern += cell.empty() ? '.' : LooksLikeNumber(cell) ? 'n' : 'c';
    }
    return pattern;
}

/// Whether tabs part the line, though some texts hold commas, too. Beside commas that part it, tabs
/// only align, or keep a spreadsheet from rounding long numbers.
bool IsTabbed(std::string_view line)
{
    const auto has = [line](std::string_view separator) {
        return line.find(separator) != line.npos;
    };
    if (!has("\t") || (!has(",") && !has("，")))
        return has("\t");
    const auto holdsTab = [](QStringView text) { return text.trimmed().contains('\t'); };
    const QString text = ToQString(line).remove('"').replace(u'，', u',');
    return !holdsTab(text) || std::ranges::any_of(qTokenize(text, u','), holdsTab);
}

enum class Tabs { AreBlanks, PartCells, AlignColumns };

/// Spreadsheets save tables with one tab between cells, which may be empty. Where people align the
/// columns, with as many tabs as it takes, some line has more of them than the fullest without a
/// gap; and where all lines have gaps, few have as many as the fullest. In tables of two columns
/// tabs are as good as blanks, and so are those at the lines' ends.
Tabs RoleOfTabs(std::string_view text)
{
    std::size_t mostUsed = 0, mostWithoutGap = 0, lines = 0;
    std::map<std::size_t, std::size_t> linesOfSize;
    for (const std::string_view line : LinesOf(text) | std::views::filter(IsTabbed)) {
        const std::string pattern = CellsAndGaps(line);
        const std::size_t first = pattern.find_first_not_of('.');
        const std::size_t last = pattern.find_last_not_of('.');
        const bool isTitle = first == last && first != 0;
        const bool isNote = pattern.find('n') != pattern.npos && pattern.find("nn") == pattern.npos;
        if (isTitle || isNote)
            continue;
        mostUsed = std::max(mostUsed, last + 1);
        if (pattern.find('.') >= last)
            mostWithoutGap = std::max(mostWithoutGap, pattern.size());
        ++linesOfSize[pattern.size()];
        ++lines;
    }
    if (mostUsed < 3)
        return Tabs::AreBlanks;
    const auto [most, fullLines] = *linesOfSize.rbegin();
    const bool partCells = mostWithoutGap > 0 ? most == mostWithoutGap : 2 * fullLines > lines;
    return partCells ? Tabs::PartCells : Tabs::AlignColumns;
}

/// One for each gap between aligned columns; a single blank is part of a name.
std::string WithSingleTabs(std::string_view line)
{
    std::string text;
    for (const char c : JqShared::Trimmed(line)) {
        if (JqShared::IsSpace(c) && JqShared::IsSpace(text.back()))
            text.back() = '\t';
        else
            text += c;
    }
    return text;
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
        if (separator == ' ')
            line = JqShared::Trimmed(line);
        const std::size_t end = separator == ' '
                                    ? std::ranges::find_if(line, JqShared::IsSpace) - line.begin()
                                    : line.find(separator);
        row.emplace_back(JqShared::Trimmed(line.substr(0, end)));
        if (end >= line.size())
            return row;
        line.remove_prefix(end + 1);
    }
}

/// Three in the angle "45 29 02.3", which is one value: all but the last are whole. But not in
/// "3456 5678 2号楼".
int CountNumbers(std::string_view cell)
{
    const std::size_t last = cell.rfind(' ');
    const bool isOneValue = cell.find('.') > last &&
                            cell.find_first_not_of("0123456789.°′″'\"NSEW", last + 1) == cell.npos;
    return !LooksLikeNumber(cell) ? 0 : isOneValue ? 1 + int(std::ranges::count(cell, ' ')) : 1;
}

/// Whether commas part a line that has blanks, too. Then more of its cells are numbers: the others
/// stand in a remark, "路口,东侧", or in a name.
bool HasCommas(std::string_view line)
{
    const auto has = [line](std::string_view text) { return line.find(text) != line.npos; };
    const bool hasWide = has("，");
    if (!hasWide && !has(","))
        return false;
    if (!has(" ") && !has("\t"))
        return true;
    const std::string text =
        hasWide ? ToUtf8StdString(ToQString(line).replace(u'，', u',')) : std::string(line);
    const auto countNumbers = [&text](const char* separators) {
        int count = 0;
        for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
            end = std::min(text.find_first_of(separators, start), text.size());
            const auto cell = JqShared::Trimmed(std::string_view(text).substr(start, end - start));
            count += cell.find(',') == cell.npos ? CountNumbers(cell) : 0;
        }
        return count;
    };
    return countNumbers(",") >= countNumbers(" \t");
}

QStringList SplitTextLine(const QString& line, char separator)
{
    if (separator == ' ')
        return line.simplified().split(' ');
    return separator == ',' ? SplitCsvLine(line) : line.split('\t');
}

/// Tabs at a line's end make no cells.
TextRow SplitLine(std::string_view line, Tabs tabs, char& separator)
{
    const bool isTabbed = tabs != Tabs::AreBlanks && IsTabbed(line);
    std::string aligned;
    if (isTabbed && tabs == Tabs::AlignColumns)
        line = aligned = WithSingleTabs(line);
    const bool hasCells =
        isTabbed && (tabs == Tabs::PartCells || std::ranges::count(line, '\t') >= 2);
    separator = hasCells ? '\t' : HasCommas(line) ? ',' : ' ';

    TextRow row;
    if (IsPlain(line))
        row = SplitPlainLine(line, separator);
    else
        std::ranges::transform(SplitTextLine(ToQString(line), separator), std::back_inserter(row),
                               CleanCell);
    while (separator != ',' && !row.empty() && row.back().empty())
        row.pop_back();
    return row;
}

struct Piece {
    Rows rows{};
    int pointsAtBlanks = 0; // less those that tabs or commas part
};

Piece SplitRows(const QByteArray& utf8Lines, Tabs tabs)
{
    const auto lines = LinesOf({utf8Lines.constData(), std::size_t(utf8Lines.size())});
    Piece piece{.rows = Rows(lines.size())};
    std::ranges::transform(lines, piece.rows.begin(), [&](std::string_view line) {
        char separator = ' ';
        TextRow row = SplitLine(line, tabs, separator);
        if (std::ranges::count_if(row, LooksLikeNumber) > 1)
            piece.pointsAtBlanks += separator == ' ' ? 1 : -1;
        return row;
    });
    std::erase_if(piece.rows,
                  [](const TextRow& row) { return std::ranges::all_of(row, &std::string::empty); });
    return piece;
}

/// All threads take pieces of whole lines in turn. Nothing when one isn't `accept`ed.
std::optional<TextTable> ReadRows(QIODevice& text, bool (*accept)(QByteArrayView))
{
    constexpr qint64 pieceSize = 100'000;
    const auto readPiece = [&text] {
        QByteArray bytes = text.read(pieceSize);
        bytes += text.readLine();
        return bytes;
    };
    const qint64 start = text.pos();
    const Tabs tabs = RoleOfTabs(readPiece().toStdString());
    text.seek(start);
    std::vector<Piece> pieces(text.size() / pieceSize + 1);
    auto nextPiece = pieces.begin();
    std::mutex reading;
    std::atomic<bool> isAccepted = true;
    JqShared::ParallelFor(pieces.size(), JqShared::HardwareThreads(), [&](std::size_t, unsigned) {
        std::unique_lock lock(reading);
        Piece& piece = *nextPiece++;
        const QByteArray bytes = readPiece();
        lock.unlock();
        if (isAccepted && accept(bytes))
            piece = SplitRows(bytes, tabs);
        else
            isAccepted = false;
    });
    Require(text.atEnd(), "表格文件无法打开");
    if (!isAccepted)
        return {};

    TextTable table;
    std::size_t size = 0;
    int pointsAtBlanks = 0;
    for (const Piece& piece : pieces) {
        size += piece.rows.size();
        pointsAtBlanks += piece.pointsAtBlanks;
    }
    table.isPartedByBlanks = pointsAtBlanks > 0;
    table.rows.reserve(size);
    for (Piece& piece : pieces)
        std::ranges::move(piece.rows, std::back_inserter(table.rows));
    return table;
}

} // namespace

TextTable ReadTextTable(const QString& path)
{
    QFile file(path);
    Require(file.open(QIODevice::ReadOnly), "表格文件无法打开");
    if (file.peek(3) == "\xEF\xBB\xBF")
        file.skip(3);
    if (auto table = ReadRows(file, IsUtf8))
        return std::move(*table);

    const auto bytes = ReadFileBytes(path);
    Require(bytes, "表格文件无法打开");
    QBuffer decoded;
    decoded.setData(DecodeText(*bytes).toUtf8());
    decoded.open(QIODevice::ReadOnly);
    return ReadRows(decoded, [](QByteArrayView) { return true; }).value();
}

std::string CleanCell(const QString& cell)
{
    QString text = cell.trimmed();
    const bool quoted = text.size() >= 2 && ((text.front() == '"' && text.back() == '"') ||
                                             (text.front() == u'“' && text.back() == u'”'));
    if (quoted)
        text = text.sliced(1, text.size() - 2).replace("\"\"", "\"").trimmed();
    return ToUtf8StdString(text);
}

} // namespace JqIO
