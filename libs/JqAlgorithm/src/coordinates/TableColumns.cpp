#include "coordinates/TableColumns.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateNotation.h"
#include "jobs/ParallelFor.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr std::size_t EnoughPoints = 300; // to tell what the columns hold

/// Short words stand alone: E(m), X(E), but not the E of "Level".
bool Holds(std::string_view caption, std::string_view word)
{
    const bool isShort = word.size() <= 2 && word[0] > 0;
    const auto isLetter = [&](std::size_t i) {
        return i < caption.size() && caption[i] >= 'A' && caption[i] <= 'Z';
    };
    for (auto i = caption.find(word); i != caption.npos; i = caption.find(word, i + 1))
        if (!isShort || (!isLetter(i - 1) && !isLetter(i + word.size())))
            return true;
    return false;
}

/// The first line with a word that the caption holds tells.
ColumnRole RoleOf(std::string_view caption)
{
    using enum ColumnRole;
    constexpr std::pair<ColumnRole, std::string_view> roles[] = {
        {Unknown, "Δ 分段"}, // saved projection deformations are read back as they stand
        {Name, "点号 点名 桩号"},
        {Group, "断面"}, // even 横断面
        {North, "纵"},
        {East, "横"},
        {Height, "高差"}, // from a site's own zero
        {Other,
         "σ 增量 改正 图幅 图号 地块 宗地 圈 长 方位 径 距 深 差 异常 精度 级 码 类 仪 镜 觇 天线 量 注 说明 日期 时间 中央 "
         "基站 基准站 后视 连接 描述 边桩 BASE HZ RMS DOP CLASS CODE DATE TIME ANT"},
        {Latitude, "纬 LAT"},
        {Longitude, "经 LON LNG"},
        {North, "北坐标 北向 (北 （北 NORTH N"},
        {East, "东 EAST E"},
        {North, "X A"}, // a drawing's X(E) is east
        {East, "Y"},
        {Latitude, "B"},
        {Longitude, "L"},
        {EllipsoidalHeight, "大地高 椭球高 椭球面 ELL"},
        {Height, "高 拔 ELEV HEIGHT ALT HGT HT H Z U"},
        {North, "北"}, // but not in "北京54Y"
        {Unknown, "坐标系"},
        {Coordinate, "坐标"},
        {Group,
         "项目 工程 工点 段 路 里程 桥 墩 承台 村 乡 镇 区 楼 栋 幢 塔 杆 剖面 勘探线 测线 线号 线编 线名 管道 测站 设站"},
        {Name, "点 桩 孔 井 POINT LABEL"},
        {AnyName, "站 名 STATION NAME"},
        {Number, "号 序 ID NO #"},
    };
    const std::string text = JqShared::AsciiUpper(caption);
    for (const auto& [role, words] : roles)
        for (const auto word : std::views::split(words, ' '))
            if (Holds(text, std::string_view(word.begin(), word.end())))
                return role;
    return text.empty() ? Unknown : Unclear;
}

std::optional<CellValue> ReadValue(std::string text)
{
    MakePlain(text);
    if (const auto number = ReadNumberCell(text)) {
        const std::size_t point = text.find('.');
        return CellValue{*number, point == text.npos ? 0 : int(text.size() - point - 1)};
    }
    const bool isName = text.find_first_not_of("0123456789") + 1 == text.size(); // N1
    if (const auto degrees = ReadAngleCell(text, true); degrees && !isName)
        return CellValue{*degrees, 0, true};
    return {};
}

bool IsValue(const std::string& text)
{
    return ReadValue(text).has_value();
}

bool NamesValue(const std::string& caption)
{
    return RoleOf(caption) > ColumnRole::Other;
}

/// A title or a note has fewer words, or names no coordinate.
bool HoldsCaptions(const TextRow& row)
{
    constexpr int FewestCaptions = 3;
    const auto isWord = [](const std::string& text) {
        return !text.empty() && text.find("：") == text.npos && !IsValue(text);
    };
    return std::ranges::count_if(row, isWord) >= FewestCaptions &&
           std::ranges::any_of(row, NamesValue);
}

/// The rows above the first point hold captions in one line, or in more below those that go across
/// several columns. Tells also the first of these rows.
std::pair<TextRow, std::size_t> ReadCaptions(std::span<const TextRow> above)
{
    TextRow captions;
    std::size_t firstRow = above.size();
    for (std::size_t i = 0; i < above.size(); ++i) {
        const TextRow& row = above[i];
        if (!captions.empty() && row[0].empty()) {
            captions.resize(std::max(captions.size(), row.size()));
            for (std::size_t k = 0; k < row.size(); ++k)
                captions[k] += (captions[k].empty() ? "" : " ") + row[k];
        } else if (HoldsCaptions(row)) {
            captions = row;
            firstRow = i;
        }
    }
    return {captions, firstRow};
}

/// Whether three columns hold degrees, minutes and seconds.
bool HoldAngles(std::span<const TableColumn> columns)
{
    const auto isBelow = [&](std::size_t part, double limit) {
        return columns[part].HasValues() &&
               std::ranges::all_of(columns[part].values, [=](const auto& value) {
                   return !value || (value->number >= 0 && value->number < limit);
               });
    };
    return isBelow(0, 180) && isBelow(1, 60) && isBelow(2, 60) && !columns[0].HasDecimals() &&
           !columns[1].HasDecimals() && columns[2].HasDecimals();
}

void JoinAngles(TableColumns& columns)
{
    const auto beginAt = [&](std::size_t i) {
        return HoldAngles(std::span(columns).subspan(i)) &&
               HoldAngles(std::span(columns).subspan(i + 3));
    };
    std::size_t first = 1;
    while (first + 6 <= columns.size() && !beginAt(first))
        ++first;
    if (first + 6 > columns.size())
        return;
    for (const std::size_t i : {first, first + 1}) {
        TableColumn& degrees = columns[i];
        degrees.cellCount = 3;
        for (std::size_t row = 0; row < degrees.values.size(); ++row)
            if (auto& value = degrees.values[row])
                value = CellValue{value->number, 0, true};
        columns.erase(columns.begin() + long(i) + 1, columns.begin() + long(i) + 3);
    }
}

/// Whether a caption goes on with the next word. Where there are `tooMany`, longer ones do, too.
bool BelongTogether(const std::string& word, const std::string& next, bool tooMany)
{
    using enum ColumnRole;
    constexpr std::string_view endings = "号 称 度 程 值 方 向 型 ′ ″"; // few begin so
    const std::string sign = next.substr(0, std::min(next.find_first_of("()"), next.find("（")));
    const auto isSign = [](const std::string& text) { return text.size() == 3 && text >= "一"; };
    const ColumnRole first = RoleOf(word), second = RoleOf(next);
    const bool isAxis = second >= Latitude && second <= East;
    if (endings.find(sign) != endings.npos) // or a unit, "X (m)"
        return true;
    if (first > Other) // "X 坐标", "纬度 B", "Ellipsoid Height"; but not "X Y"
        return second == Coordinate || next == "坐" || word.ends_with("坐") ||
               (next[0] > 0 && (std::min(first, Height) == std::min(second, Height) ||
                                (first == Coordinate && isAxis)));
    if (word[0] > 0 || next[0] > 0) // "Point ID"
        return (first == Name || first == AnyName) && second >= Number && second <= Name;
    if (second >= Height) // "标 高", "大地 高"; but not "材质 高 程"
        return std::string_view("大地 正常 椭球").find(word) != word.npos ||
               (first == Unclear && (isSign(word) || tooMany));
    return isSign(sign) && !isAxis && word != "序" &&
           (isSign(word) ||
            (tooMany && (first == Unclear || word == "里程" || (first == Name && next == "名"))));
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

bool MayBePoint(const TextRow& row)
{
    const bool isSetting =
        !row.empty() && (row[0].find('=') != std::string::npos || row.back() == "@");
    bool follows = false;
    for (const std::string& text : row) {
        const bool isValue = IsValue(text);
        if (isValue && follows)
            return !isSetting;
        follows = isValue || (follows && text.empty());
    }
    return false;
}

bool IsGap(std::string_view cell)
{
    constexpr std::string_view signs[] = {"", "/", "-", "--", "—", "——", "无"};
    return std::ranges::find(signs, cell) != std::end(signs);
}

bool TableColumn::HasValues() const
{
    return std::ranges::any_of(values, [](const auto& value) { return value.has_value(); });
}

bool TableColumn::IsNumeric() const
{
    std::ptrdiff_t balance = 0;
    for (std::size_t row = 0; row < texts.size(); ++row)
        balance += values[row] ? 1 : -!IsGap(texts[row]);
    return HasValues() && balance >= 0;
}

bool TableColumn::HasDecimals() const
{
    return std::ranges::any_of(values, [](const auto& value) { return value && value->decimals; });
}

TableSample ReadColumns(const TextRows& rows)
{
    const std::size_t firstPoint = std::ranges::find_if(rows, MayBePoint) - rows.begin();
    const auto [captions, firstRow] = ReadCaptions(std::span(rows).first(firstPoint));
    TableColumns columns;
    auto points = rows | std::views::drop(firstPoint) | std::views::filter(MayBePoint);
    for (std::size_t count = 0; const TextRow& row : points | std::views::take(EnoughPoints)) {
        while (columns.size() < row.size())
            columns.push_back({.cell = columns.size()});
        for (TableColumn& column : columns) {
            column.texts.resize(count);
            column.values.resize(count);
            column.texts.emplace_back();
            if (column.cell < row.size())
                column.texts.back() = row[column.cell];
            column.values.push_back(ReadValue(std::string(column.texts.back())));
        }
        ++count;
    }
    JoinAngles(columns);
    for (TableColumn& column : columns)
        if (column.cell < captions.size()) {
            column.caption = captions[column.cell];
            column.role = RoleOf(column.caption);
            if (column.IsNumeric() || std::ranges::all_of(column.texts, IsGap))
                continue;
            if (column.role == ColumnRole::Number)
                column.role = ColumnRole::AnyName;
            else if (column.role > ColumnRole::Other) // the name of an ellipsoid
                column.role = ColumnRole::Other;
        }
    if (!captions.empty()) // else any value may lack
        std::erase_if(columns, [](const TableColumn& column) {
            return column.caption.empty() &&
                   std::ranges::all_of(column.texts, &std::string_view::empty);
        });
    return {std::move(columns), firstRow};
}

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
