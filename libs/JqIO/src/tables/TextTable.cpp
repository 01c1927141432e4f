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
#include <mutex>
#include <numeric>
#include <ranges>

namespace JqIO {
namespace {

using JqDomain::TextRow;
using Rows = JqDomain::TextRows;

/// Without the blank ones.
std::vector<std::string_view> LinesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    const auto forEachPart = [](std::string_view rest, char separator, auto take) {
        while (!rest.empty()) {
            const auto part = rest.substr(0, rest.find(separator));
            take(part);
            rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        }
    };
    forEachPart(text, '\n', [&](std::string_view part) {
        forEachPart(part, '\r', [&](std::string_view line) {
            if (!std::ranges::all_of(line, JqShared::IsSpace))
                lines.push_back(line);
        });
    });
    return lines;
}

/// Whether a tab stands where the line or a cell would begin.
bool HasGap(std::string_view line)
{
    bool isCellEmpty = true;
    for (const char c : line.substr(0, line.find_last_not_of(" \t") + 1)) {
        if (c == '\t' && isCellEmpty)
            return true;
        isCellEmpty = c == '\t' || (isCellEmpty && c == ' ');
    }
    return false;
}

/// Spreadsheets save tables with one tab between cells, which may be empty. Where people align the
/// columns, with as many tabs as it takes, some line has more of them than the fullest without a
/// gap. Tables of two columns are split at any white space.
bool DoTabsPartCells(std::string_view text)
{
    std::ptrdiff_t most = 0, mostWithoutGap = 0;
    for (const std::string_view line : LinesOf(text)) {
        if (line.find(',') != line.npos)
            continue;
        const auto tabs = std::ranges::count(line, '\t');
        most = std::max(most, tabs);
        if (!HasGap(line))
            mostWithoutGap = std::max(mostWithoutGap, tabs);
    }
    return most >= 2 && most == mostWithoutGap;
}

/// Behind commas they only align.
bool MayTabsPart(std::string_view line)
{
    return line.find('\t') != line.npos && line.find(",\t") == line.npos &&
           line.find("，\t") == line.npos;
}

/// A comma, a tab, or a blank for any white space.
char SeparatorOf(std::string_view line, bool tabsPartCells)
{
    if (tabsPartCells && MayTabsPart(line))
        return '\t';
    return line.find(',') != line.npos ? ',' : ' ';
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

QStringList SplitTextLine(const QString& line, char separator)
{
    if (separator != ' ')
        return separator == ',' ? SplitCsvLine(line) : line.split('\t');
    QStringList words = line.simplified().split(' ');
    if (!line.contains(u'，'))
        return words;
    // A wide comma separates too, unless it only stands in a name between blanks.
    QStringList fields = SplitCsvLine(line);
    return fields.size() >= words.size() ? fields : words;
}

/// No cell for a line of nothing but white space, nor for tabs at a line's end.
TextRow SplitLine(std::string_view utf8Line, bool tabsPartCells)
{
    char separator = SeparatorOf(utf8Line, tabsPartCells);
    std::string aligned;
    if (separator == ' ' && MayTabsPart(utf8Line) && std::ranges::count(utf8Line, '\t') >= 2) {
        aligned = WithSingleTabs(utf8Line);
        if (std::ranges::count(aligned, '\t') >= 2) {
            utf8Line = aligned;
            separator = '\t';
        }
    }
    TextRow row;
    if (IsPlain(utf8Line))
        row = SplitPlainLine(utf8Line, separator);
    else
        std::ranges::transform(SplitTextLine(ToQString(utf8Line), separator),
                               std::back_inserter(row), CleanCell);
    while (separator != ',' && !row.empty() && row.back().empty())
        row.pop_back();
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

} // namespace

JqDomain::TextRows ReadTextTable(const QString& path)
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
