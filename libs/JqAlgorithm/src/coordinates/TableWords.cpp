#include "coordinates/TableWords.h"

#include "coordinates/TableColumns.h"
#include "jobs/ParallelFor.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

bool IsAxis(ColumnRole role)
{
    return role >= ColumnRole::Latitude && role <= ColumnRole::East;
}

/// Whether a caption goes on with the next word. Blanks may part its signs: in pairs, "点 名", and
/// where it `mayBeLong` in longer words, "控 制 点".
bool BelongTogether(const std::string& word, const std::string& next, bool mayBeLong)
{
    using enum ColumnRole;
    constexpr std::string_view endings = "号 称 度 程 值 方 向 型 ′ ″"; // seldom begin one
    const std::string sign = next.substr(0, std::min(next.find_first_of("()"), next.find("（")));
    const auto isSign = [](const std::string& text) { return text.size() == 3 && text >= "一"; };
    const ColumnRole first = RoleOf(word), second = RoleOf(next);
    if (endings.find(sign) != endings.npos) // or a unit, "X (m)"
        return true;
    if (first > Other) // "X 坐标", "纬度 B", "Ellipsoid Height"; but not "X Y"
        return second == Coordinate || next == "坐" || word.ends_with("坐") ||
               (next[0] > 0 && (std::min(first, Height) == std::min(second, Height) ||
                                (first == Coordinate && IsAxis(second))));
    if (word[0] > 0 || next[0] > 0) // "Point ID"
        return (first == Name || first == AnyName) && second >= Number && second <= Name;
    if (second >= Height) // "标 高", "大地 高"; but not "材质 高 程"
        return std::string_view("大地 正常 椭球").find(word) != word.npos ||
               (first == Unclear && (isSign(word) || mayBeLong));
    return isSign(sign) && !IsAxis(second) && word != "序" &&
           (isSign(word) ||
            (mayBeLong && (first == Unclear || word == "里程" || (first == Name && next == "名"))));
}

void JoinCaptions(TextRow& row, bool tooMany)
{
    for (std::size_t i = 0; i < row.size(); ++i) {
        const bool mayBeLong = tooMany && row[i].size() == 3; // whole words stay apart
        while (i + 1 < row.size() && BelongTogether(row[i], row[i + 1], mayBeLong)) {
            row[i] += (row[i + 1][0] > 0 ? " " : "") + row[i + 1];
            row.erase(row.begin() + long(i) + 1);
        }
        if (RoleOf(row[i]) == ColumnRole::Coordinate)
            row.insert(row.begin() + long(++i), ""); // it stands above two columns
    }
}

bool IsMeasured(const std::string& text)
{
    return text.find('.') != text.npos && IsValue(text);
}

/// Neighbouring cells: a point's values from its coordinates on, or their captions.
struct Run {
    long begin = 0;
    long end = 0;
};

/// Without an end when the coordinates aren't plain to see. Codes and numbers are whole.
Run FindValues(const TextRow& row)
{
    const auto north =
        std::ranges::adjacent_find(row | std::views::drop(1), std::logical_and(), IsMeasured);
    if (north == row.end())
        return {std::ssize(row)};
    return {north - row.begin(), std::find_if_not(north, row.end(), IsValue) - row.begin()};
}

bool HasDigit(const std::string& text)
{
    return text.find_first_of("0123456789") != text.npos;
}

/// Of the cells before the coordinates one is too many: the 1 of "GPS 1", or a code behind "GPS1".
void JoinName(TextRow& row, long coordinates)
{
    long i = 0;
    while (i + 2 < coordinates && HasDigit(row[i]))
        ++i;
    if (!HasDigit(row[i]))
        row[i] += ' ' + row[i + 1];
    row.erase(row.begin() + i + 1);
}

/// Whether blanks part a name from its number, and not the number of a line or a long code.
bool IsParted(const TextRow& row)
{
    const auto end = row.begin() + FindValues(row).begin;
    const auto word = std::find_if_not(row.begin(), end, HasDigit);
    const auto number = std::find_if(word, end, HasDigit);
    return number != end && number->size() < 5 && IsValue(*number);
}

/// Puts the coordinates of all points below each other and below their captions. Blanks in names
/// and codes that not all points have move both ends of the values; whole numbers, missing heights
/// and remarks only one.
void AlignPoints(std::span<const TextRow> above, std::span<TextRow> rows)
{
    auto points = rows | std::views::filter(MayBePoint) | std::views::take(EnoughPoints);
    auto runs = points | std::views::transform(FindValues);
    const Run usual =
        std::ranges::min(runs, {}, [](const Run& run) { return std::pair(run.begin, -run.end); });
    if (usual.end == 0)
        return;
    const auto beginOf = [&](const Run& run) { // as far as both ends have moved
        return std::max(usual.begin, std::min(run.begin, usual.begin + run.end - usual.end));
    };
    const TextRow captions = ReadCaptions(above).first;
    const auto north = std::ranges::find_if(captions, NamesValue);
    const auto behind = std::find_if_not(north, captions.end(), NamesValue);
    const Run named{north - captions.begin(), behind - captions.begin()};
    long column = named.begin;
    const long before = usual.begin - column;
    const bool isNear = before > 0 && before < 4; // no angle's minutes stand between
    if (isNear && named.end < usual.end && (usual.end - usual.begin > 2 || !captions.empty()) &&
        std::ranges::all_of(points, IsParted))
        column = usual.begin - 1;
    else if (std::ranges::find(runs, column, beginOf) == runs.end())
        column = beginOf(named);
    JqShared::ParallelForBlocks(rows.size(), [&](std::size_t from, std::size_t to) {
        for (TextRow& row : rows.subspan(from, to - from)) {
            long found = beginOf(FindValues(row));
            if (found >= std::ssize(row)) // a note
                continue;
            for (; found > column; --found)
                JoinName(row, found);
            row.insert(row.begin() + found, column - found, "");
        }
    });
}

} // namespace

void JoinWords(TextRows& rows)
{
    for (TextRow& row : rows)
        if (row.size() > 2)
            row.erase(std::remove(row.begin() + 1, row.end(), "m"), row.end());
    const auto firstPoint = std::ranges::find_if(rows, MayBePoint);
    if (firstPoint == rows.end())
        return;
    const std::span above(rows.begin(), firstPoint);
    const std::size_t columns = ReadColumns(rows).columns.size();
    for (TextRow& row : above)
        if (HoldsCaptions(row)) {
            const TextRow words = row;
            JoinCaptions(row, false);
            if (row.size() > columns)
                JoinCaptions(row = words, true);
            if ((words.back() == "表" || words.back() == "果") &&
                std::ranges::count_if(words, IsAxis, RoleOf) < 2)
                row.resize(1); // a title; captions that end in "水 表" mostly name two axes
        }
    AlignPoints(above, {firstPoint, rows.end()});
    const std::size_t width =
        std::ranges::find_if(*firstPoint | std::views::reverse, IsValue).base() -
        firstPoint->begin();
    for (TextRow& row : above)
        if (row.size() < width && HoldsCaptions(row))
            row.resize(1); // nobody can tell what stands above what
}

} // namespace JqAlgorithm
