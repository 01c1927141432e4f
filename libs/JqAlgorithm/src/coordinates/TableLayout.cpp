#include "coordinates/TableLayout.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateNotation.h"
#include "coordinates/ZoneNumber.h"
#include "jobs/ParallelFor.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <set>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// A number or an angle.
struct Value {
    double number = 0;
    int decimals = 0;
    bool isAngle = false;
};

struct Cell {
    std::string_view text = {};
    std::optional<Value> value = {};
};

struct Column {
    std::string_view caption = {};
    std::vector<Cell> cells = {}; // of the first rows that may be points
};
using Columns = std::vector<Column>;

std::optional<Value> ReadValue(std::string text)
{
    MakePlain(text);
    if (const auto number = ReadNumberCell(text)) {
        const std::size_t point = text.find('.');
        return Value{*number, point == text.npos ? 0 : int(text.size() - point - 1)};
    }
    if (const auto degrees = ReadAngleCell(text, true))
        return Value{*degrees, 0, true};
    return {};
}

bool IsUnit(std::string_view text)
{
    constexpr std::array units{"m", "(m)", "（m）", "米", "(米)", "（米）"};
    return std::ranges::find(units, text) != units.end();
}

/// Takes over what stands below a caption that goes across two columns.
void PartMergedCaptions(Columns& columns, const std::vector<Cell>& below)
{
    for (std::size_t i = 1; i < std::min(columns.size(), below.size()); ++i) {
        Column &left = columns[i - 1], &right = columns[i];
        if (left.caption.empty() || !right.caption.empty() || below[i - 1].text.empty() ||
            below[i].text.empty())
            continue;
        left.caption = below[i - 1].text;
        right.caption = below[i].text;
    }
}

Columns TakeSample(const TextRows& rows)
{
    constexpr std::size_t Enough = 300;
    constexpr int FewestCaptions = 3; // less is a title or a note
    Columns columns;
    std::size_t count = 0;
    for (const TextRow& texts : rows) {
        std::vector<Cell> cells;
        for (const std::string& text : texts)
            cells.push_back({text, ReadValue(text)});
        const bool isPoint = std::ranges::adjacent_find(cells, [](const Cell& a, const Cell& b) {
                                 return a.value && b.value;
                             }) != cells.end();
        const auto isCaption = [](const Cell& cell) {
            return !cell.text.empty() && !IsUnit(cell.text);
        };
        if (!isPoint && (count > 0 || std::ranges::count_if(cells, isCaption) < FewestCaptions)) {
            if (count == 0)
                PartMergedCaptions(columns, cells);
            continue;
        }
        if (count == 0 && isPoint && columns.size() < cells.size())
            columns.clear(); // blanks don't part the captions as they part the points
        columns.resize(std::max(columns.size(), cells.size()));
        for (std::size_t i = 0; i < columns.size(); ++i) {
            columns[i].cells.resize(count);
            if (isPoint)
                columns[i].cells.push_back(i < cells.size() ? cells[i] : Cell());
            else
                columns[i].caption = i < cells.size() ? cells[i].text : "";
        }
        count += isPoint;
        if (count == Enough)
            break;
    }
    return columns;
}

bool HasDecimals(const Column& column)
{
    return std::ranges::any_of(column.cells,
                               [](const Cell& c) { return c.value && c.value->decimals > 0; });
}

/// 1, 2, 3: a list's own numbers, unless they are the names.
bool HoldsRunningNumbers(const Column& column)
{
    constexpr double HighestFirst = 1000;
    std::optional<double> last;
    for (const auto& [text, value] : column.cells) {
        if (!value || value->decimals > 0 ||
            (last ? value->number <= *last : value->number > HighestFirst))
            return false;
        last = value->number;
    }
    const std::string caption = JqShared::AsciiUpper(column.caption);
    return std::ranges::none_of(std::array{"点", "名", "NAME", "POINT"}, [&](const char* word) {
        return caption.find(word) != caption.npos;
    });
}

/// 2024-05-01 or 2024/5/1 10:02.
bool IsDate(std::string_view text)
{
    constexpr std::size_t Year = 4;
    return text.starts_with("20") && text.find_first_not_of("0123456789") == Year &&
           (text[Year] == '-' || text[Year] == '/') && text.find(text[Year], Year + 1) != text.npos;
}

/// Codes and grades are the same for many points, and dates are no names.
bool TellsPointsApart(const Column& column)
{
    std::set<std::string_view> texts;
    for (const Cell& cell : column.cells)
        if (!cell.text.empty() && !IsDate(cell.text))
            texts.insert(cell.text);
    return 4 * texts.size() > 3 * column.cells.size();
}

bool IsInChina(double latitude, double longitude)
{
    return latitude > 3 && latitude < 54 && longitude > 73 && longitude < 136;
}

bool IsOnGridOfChina(double north, double east)
{
    constexpr double LowestNorthing = 1.5e6, HighestNorthing = 6e6; // a city's are lower
    constexpr double LeastEasting = 1e5, LargestEasting = 9e5;
    const double inZone = ZoneNumber(east) == 0 ? east : east - 1e6 * ZoneNumber(east);
    return north > LowestNorthing && north < HighestNorthing && inZone > LeastEasting &&
           inZone < LargestEasting && north > inZone;
}

bool AreDegrees(const Value& a, const Value& b)
{
    constexpr int LeastDecimals = 5; // a length has no hundredths of a millimetre
    return (a.isAngle && b.isAngle) || (std::min(a.decimals, b.decimals) >= LeastDecimals &&
                                        std::max(std::abs(a.number), std::abs(b.number)) <= 180);
}

/// X, Y and Z from the Earth's centre. In the west of China X and Y look like a grid's.
bool IsGeocentric(double x, double y, double z)
{
    const double radius = std::hypot(x, y, z);
    return radius > 6.34e6 && radius < 6.4e6;
}

/// How many points have values in two columns that can only be coordinates, by their size. A site's
/// own numbers can be anything.
struct Pairs {
    int northFirst = 0;
    int eastFirst = 0;

    int all() const { return northFirst + eastFirst; }
};

Pairs CountPairs(const Columns& columns, std::size_t column)
{
    const Column &first = columns[column], &second = columns[column + 1];
    const auto isGeocentric = [&](std::size_t point, double x, double y) {
        return column + 2 < columns.size() && columns[column + 2].cells[point].value &&
               IsGeocentric(x, y, columns[column + 2].cells[point].value->number);
    };
    Pairs pairs;
    const bool areAlike = HasDecimals(first) == HasDecimals(second);
    for (std::size_t i = 0; i < first.cells.size(); ++i) {
        const auto &a = first.cells[i].value, &b = second.cells[i].value;
        if (!a || !b)
            continue;
        if (AreDegrees(*a, *b))
            ++(IsInChina(b->number, a->number) ? pairs.eastFirst : pairs.northFirst);
        else if (!a->isAngle && !b->isAngle && areAlike) {
            pairs.northFirst += IsOnGridOfChina(a->number, b->number);
            pairs.eastFirst +=
                IsOnGridOfChina(b->number, a->number) && !isGeocentric(i, a->number, b->number);
        }
    }
    return pairs;
}

/// The letter may stand beside other signs: E(m), X(E).
bool IsNamed(const Column& column, char letter, auto... words)
{
    const std::string caption = JqShared::AsciiUpper(column.caption);
    const auto isLetter = [&](std::size_t i) {
        return i < caption.size() && caption[i] >= 'A' && caption[i] <= 'Z';
    };
    for (std::size_t i = 0; i < caption.size(); ++i)
        if (caption[i] == letter && !isLetter(i - 1) && !isLetter(i + 1))
            return true;
    return (... || (caption.find(words) != caption.npos));
}

bool NamesNorth(const Column& column)
{
    return IsNamed(column, 'N', "X", "北", "NORTH", "纬", "LAT");
}

bool NamesEast(const Column& column)
{
    return IsNamed(column, 'E', "Y", "东", "EAST", "经", "LON");
}

bool NamesHeight(const Column& column)
{
    return IsNamed(column, 'Z', "高程", "标高", "ELEV");
}

bool HasValues(const Column& column)
{
    const auto hasValue = [](const Cell& cell) { return cell.value.has_value(); };
    return 2 * std::ranges::count_if(column.cells, hasValue) > std::ssize(column.cells);
}

bool HasNoValue(const Column& column)
{
    return std::ranges::none_of(column.cells,
                                [](const Cell& cell) { return cell.value.has_value(); });
}

/// Where the coordinates begin.
std::size_t FindCoordinates(const Columns& columns)
{
    const auto areLengths = [&](std::size_t i) {
        return i + 1 < columns.size() && HasDecimals(columns[i]) && HasDecimals(columns[i + 1]);
    };
    std::vector<int> pairs;
    for (std::size_t i = 0; i + 1 < columns.size(); ++i)
        pairs.push_back(CountPairs(columns, i).all());
    const auto most = std::ranges::max_element(pairs);
    if (most != pairs.end() && *most > 0) {
        std::size_t first = most - pairs.begin();
        // a site's own numbers, then the country's
        while (first >= 4 && HasValues(columns[first - 3]) && HasValues(columns[first - 2]))
            first -= 3;
        return first;
    }
    if (columns.empty() || columns[0].cells.empty())
        return 1;
    // A site's own. Behind a list's numbers, names may be numbers, too: 101, or a station, 20.000.
    const auto later = std::views::iota(std::size_t(2), columns.size());
    const bool hasNumbers =
        HoldsRunningNumbers(columns[0]) && std::ranges::any_of(later, areLengths);
    const bool hasStations =
        hasNumbers && NamesNorth(columns[2]) && !NamesNorth(columns[1]) && !NamesEast(columns[1]);
    std::size_t first = hasStations ? 2 : 1;
    while (first + 2 < columns.size() &&
           (HasNoValue(columns[first]) || NamesHeight(columns[first]) ||
            (hasNumbers && !areLengths(first))))
        ++first;
    return first;
}

/// The one of the columns before the coordinates that names the points.
std::size_t FindNames(std::span<const Column> columns)
{
    const auto next = [&](std::size_t from) {
        return std::size_t(
            std::find_if(columns.begin() + long(from), columns.end(), TellsPointsApart) -
            columns.begin());
    };
    const std::size_t first = next(0);
    if (first == columns.size())
        return 0;
    const std::size_t second = next(first + 1);
    return second < columns.size() && HoldsRunningNumbers(columns[first]) ? second : first;
}

/// On a site's own grid only captions tell.
bool HasEastFirst(const Columns& columns, std::size_t first)
{
    if (first + 1 >= columns.size())
        return false;
    const auto [northFirst, eastFirst] = CountPairs(columns, first);
    if (northFirst + eastFirst > 0)
        return northFirst == 0;
    const auto isNorth = [&](std::size_t i) { return NamesNorth(columns[i]); };
    const auto isEast = [&](std::size_t i) { return NamesEast(columns[i]); };
    // Blanks in a caption may have moved those behind it by one.
    const std::size_t caption = first + !(isNorth(first) || isEast(first));
    return caption + 1 < columns.size() && isEast(caption) && isNorth(caption + 1);
}

/// The right halves of merged cells, and units that blanks part from their numbers.
void DropGaps(TextRows& rows)
{
    const Columns columns = TakeSample(rows);
    const bool hasCaptions = std::ranges::any_of(columns, [](const Column& column) {
        return !column.caption.empty(); // else any value may lack
    });
    std::vector<std::size_t> gaps;
    for (std::size_t i = columns.size(); i-- > 0;) {
        const auto holdsOnly = [&](const char* word) {
            return std::ranges::all_of(columns[i].cells,
                                       [=](const Cell& cell) { return cell.text == word; });
        };
        if ((hasCaptions && columns[i].caption.empty() && holdsOnly("")) || holdsOnly("m"))
            gaps.push_back(i);
    }
    for (TextRow& row : rows)
        for (const std::size_t i : gaps)
            if (i < row.size() && (row[i].empty() || row[i] == "m")) // a note may stand across
                row.erase(row.begin() + long(i));
}

/// How many of a point's three values a row seems to have, though they may not read. None when its
/// second or third cell is a word.
int CountValues(const TextRow& row)
{
    int count = 0;
    for (std::size_t i = 1; i < std::min<std::size_t>(row.size(), 4); ++i) {
        constexpr unsigned char chineseLead = 0xE4; // 2024年5月
        const bool isNumeric =
            row[i].find_first_of("0123456789") == row[i].find_first_not_of("+-.") &&
            !row[i].empty() &&
            std::ranges::none_of(row[i], [](unsigned char c) { return c >= chineseLead; });
        if (i < 3 && !isNumeric && !row[i].empty())
            return 0;
        count += isNumeric;
    }
    return count;
}

/// Brings heights behind the eastings where a pile's length or an azimuth stands there, or where
/// they come first. Only captions tell.
void MoveHeights(TextRows& rows)
{
    const Columns columns = TakeSample(rows);
    const std::size_t first = FindCoordinates(columns), behind = first + 2;
    const auto holdsOther = [&](const char* word) {
        return columns[behind].caption.find(word) != std::string_view::npos;
    };
    // Other captions may stand beside their columns: blanks part "Ellipsoid Height", too.
    if (behind < columns.size() &&
        std::ranges::none_of(std::array{"长", "角", "径", "距", "深"}, holdsOther))
        return;
    const auto heights = std::ranges::find_if(
        columns, [](const Column& column) { return NamesHeight(column) && HasValues(column); });
    const std::size_t from = heights - columns.begin();
    if (heights == columns.end() || from == 0 || from == first || from == first + 1)
        return;
    for (TextRow& row : rows | std::views::filter([&](auto& r) { return r.size() > first + 1; })) {
        row.resize(std::max({row.size(), from + 1, behind}));
        std::string height = std::move(row[from]);
        row.erase(row.begin() + long(from));
        row.insert(row.begin() + long(from < first ? behind - 1 : behind), std::move(height));
    }
}

/// Whether other points stand beside the first ones, under the same captions.
bool HasPointsBeside(const Columns& columns, std::size_t name, std::size_t first)
{
    const auto isSame = [&](std::size_t a, std::size_t b) {
        return !columns[a].caption.empty() && columns[a].caption == columns[b].caption;
    };
    for (std::size_t i = first + 2; i + 2 < columns.size(); ++i)
        if (isSame(name, i) && isSame(first, i + 1) && isSame(first + 1, i + 2) &&
            !std::ranges::equal(columns[name].cells, columns[i].cells, {}, &Cell::text,
                                &Cell::text))
            return true;
    return false;
}

/// Whether three columns hold degrees, minutes and seconds.
bool HoldAngles(std::span<const Column> columns)
{
    constexpr double Most[] = {180, 60, 60};
    for (std::size_t part = 0; part < 3; ++part)
        for (const auto& [text, value] : columns[part].cells)
            if (value && (value->number < 0 || value->number >= Most[part]))
                return false;
    return !HasDecimals(columns[0]) && !HasDecimals(columns[1]) && HasDecimals(columns[2]) &&
           std::ranges::none_of(columns.first(3), HasNoValue);
}

/// Puts degrees, minutes and seconds into one cell where each has its own.
void JoinAngles(TextRows& rows)
{
    const Columns columns = TakeSample(rows);
    const auto beginAt = [&](std::size_t i) {
        return HoldAngles(std::span(columns).subspan(i)) &&
               HoldAngles(std::span(columns).subspan(i + 3));
    };
    std::size_t first = 1;
    while (first + 6 <= columns.size() && !beginAt(first))
        ++first;
    if (first + 6 > columns.size())
        return;
    for (TextRow& row : rows | std::views::filter([&](auto& r) { return r.size() >= first + 6; }))
        for (const std::size_t i : {first, first + 1}) {
            if (ReadNumberCell(row[i]))
                row[i] += ':' + row[i + 1] + ':' + row[i + 2];
            row.erase(row.begin() + long(i) + 1, row.begin() + long(i) + 3);
        }
}

} // namespace

void ArrangePointTable(TextRows& rows)
{
    DropGaps(rows);
    JoinAngles(rows);
    MoveHeights(rows);
    const Columns columns = TakeSample(rows);
    const std::size_t first = FindCoordinates(columns);
    JqShared::Require(first > 0, "表格没有点名：第一列就是坐标，请在前面加一列点名");
    const std::size_t name = first > 1 ? FindNames(std::span(columns).first(first)) : 0;
    JqShared::Require(!HasPointsBeside(columns, name, first),
                      "表格一行有两个点：请把右边的点移到左边各列的下面");
    const bool hasEastFirst[] = {HasEastFirst(columns, first), HasEastFirst(columns, first + 3)};
    JqShared::ParallelForBlocks(rows.size(), [&](std::size_t begin, std::size_t end) {
        for (TextRow& row : std::span(rows).subspan(begin, end - begin)) {
            if (row.size() <= first) // a title or a note
                continue;
            if (first > 1) {
                row[0] = std::string(row[name]);
                row.erase(row.begin() + 1, row.begin() + long(first));
            }
            for (const std::size_t side : {0, 1})
                if (hasEastFirst[side] && row.size() > 3 * side + 2)
                    row[3 * side + 1].swap(row[3 * side + 2]);
            std::ranges::for_each(row | std::views::drop(1), MakePlain);
        }
    });
    if (first > 1)
        std::erase_if(
            rows, [](const TextRow& row) { return std::ranges::all_of(row, &std::string::empty); });
}

bool HasEastFirst(const TextRows& rows, std::size_t column)
{
    return HasEastFirst(TakeSample(rows), column);
}

bool HoldsDegrees(const TextRows& rows)
{
    const Columns columns = TakeSample(rows);
    if (columns.size() < 3)
        return false;
    const std::string caption = JqShared::AsciiUpper(columns[1].caption);
    const auto &latitudes = columns[1].cells, &longitudes = columns[2].cells;
    for (std::size_t i = 0; i < latitudes.size(); ++i)
        if (latitudes[i].value && longitudes[i].value &&
            AreDegrees(*latitudes[i].value, *longitudes[i].value))
            return true;
    return caption.starts_with("B") || caption.starts_with("LAT") ||
           caption.find("纬") != caption.npos;
}

bool HoldsPoint(const TextRow& row)
{
    return CountValues(row) > 0;
}

std::size_t CountCaptionRows(const TextRows& rows)
{
    const auto isPoint = [](const TextRow& row) { return CountValues(row) > 1; };
    return std::ranges::find_if(rows, isPoint) - rows.begin();
}

} // namespace JqAlgorithm
