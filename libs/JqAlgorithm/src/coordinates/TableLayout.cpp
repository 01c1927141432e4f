#include "coordinates/TableLayout.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateNotation.h"
#include "coordinates/TablePlaces.h"
#include "jobs/ParallelFor.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <set>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// 1, 2, 4: a list's own numbers.
bool HoldsRunningNumbers(const TableColumn& column)
{
    const auto number = [](const auto& value) { return value ? value->number : 0; };
    return column.texts[0] == "1" &&
           std::ranges::is_sorted(column.values, std::less_equal(), number);
}

/// Codes and grades are the same for many points, and dates and times are no names.
bool TellsPointsApart(const TableColumn& column)
{
    std::set<std::string_view> texts(column.texts.begin(), column.texts.end());
    std::erase_if(texts, [](std::string_view text) {
        const std::size_t end = text.find_first_of("-/"); // of the year
        return text.empty() || text.find(':') != text.npos ||
               (end == 4 && text.find(text[end], end + 1) != text.npos);
    });
    return 4 * texts.size() > 3 * column.texts.size();
}

/// A caption tells, or else the first column that tells the points apart. One that counts them has
/// the numbers of the list, or behind a road or a pier those of the points.
std::size_t FindName(const TableColumns& columns, const TablePlace& place, bool isFromMapping)
{
    using enum ColumnRole;
    const long first = long(place.first());
    const long name = std::ranges::find_if(columns, &TableColumn::HasNames) - columns.begin();
    const long group = std::ranges::find(columns, Group, &TableColumn::role) - columns.begin();
    if (name < std::ssize(columns) && std::min(name, group) >= first)
        return name;
    JqShared::Require(first > 0, "表格没有点名：第一列就是坐标，请在前面加一列点名");
    // Mapping programs write codes before the east. One point alone doesn't tell them from names.
    const bool hasCodes =
        columns[0].caption.empty() && first == 2 &&
        (isFromMapping || (columns[0].texts.size() == 1 && place.first() == place.east &&
                           place.kind != CoordinateKind::Geodetic));
    return std::ranges::min(std::views::iota(0L, first), {}, [&](long i) {
        const TableColumn& column = columns[i];
        if (column.role == Unclear && TellsPointsApart(column) && columns[i + 1].HasNames() &&
            std::ranges::all_of(columns[i + 1].texts, IsGap))
            return -3; // above the names stands the first word of "控制 点号"
        if (column.HasNames())
            return column.role == Name || TellsPointsApart(column) ? -3 : -1;
        if (column.role == Group && name < first && TellsPointsApart(column))
            return -2; // the poles before the names of their devices
        if (column.role < Other && HoldsRunningNumbers(column) && !hasCodes)
            return i == 0 ? 3 : 1;
        if (column.role < Other && TellsPointsApart(column))
            return 0;
        return i == 0 ? 2 : 4;
    });
}

/// Whether nothing tells which coordinate is north: a code stands before them, as in the files of
/// mapping programs, which begin with east, and in those of instruments, which begin with north.
bool IsOrderOpen(const TableColumns& columns, std::size_t name,
                 const std::vector<TablePlace>& places)
{
    const TablePlace& place = places[0];
    return columns[0].caption.empty() && name == 0 && place.first() == 2 && place.height &&
           place.kind == CoordinateKind::Plane &&
           std::ranges::count(places, CoordinateKind::Plane, &TablePlace::kind) == 1 &&
           ProofOf(columns, 2, 3) == Proof::None;
}

/// Whether other points stand beside the first ones, under the same captions.
bool HasPointsBeside(const TableColumns& columns, std::size_t name)
{
    const TableColumn& first = columns[name];
    return first.HasNames() &&
           std::ranges::any_of(columns | std::views::drop(name + 1), [&](const auto& column) {
               return column.caption == first.caption && column.texts != first.texts;
           });
}

/// Where each cell of an arranged row comes from; nothing for a missing height.
using Arrangement = std::vector<const TableColumn*>;

Arrangement Arrange(const TableColumns& columns, std::size_t name,
                    const std::vector<TablePlace>& places)
{
    Arrangement arrangement{&columns[name]};
    std::size_t behind = 0;
    for (const TablePlace& place : places) {
        arrangement.insert(arrangement.end(), {&columns[place.north], &columns[place.east],
                                               place.height ? &columns[*place.height] : nullptr});
        behind = std::max({behind, place.behind(), place.height.value_or(0) + 1});
    }
    // What is no target mustn't stand where one would.
    const auto mayFollow = [&](const TableColumn& column) {
        return places.size() > 1 || (column.role == ColumnRole::Unknown &&
                                     (column.IsNumeric() || !column.caption.empty()));
    };
    while (behind < columns.size() && arrangement.back() && mayFollow(columns[behind]))
        arrangement.push_back(&columns[behind++]);
    if (!arrangement.back())
        arrangement.pop_back();
    return arrangement;
}

void Rearrange(TextRow& row, const Arrangement& arrangement)
{
    if (row.size() < 2) // a title or a note
        return;
    TextRow arranged(arrangement.size());
    for (std::size_t i = 0; i < arrangement.size(); ++i) {
        const TableColumn* column = arrangement[i];
        if (!column || column->cell + column->cellCount > row.size())
            continue;
        arranged[i] = row[column->cell];
        for (std::size_t part = 1; part < column->cellCount; ++part)
            if (const std::string& text = row[column->cell + part]; ReadNumberCell(text))
                arranged[i] += ':' + text;
    }
    row = std::move(arranged);
}

/// For the user, who may not expect another order.
std::string Description(const Arrangement& arrangement, const std::vector<TablePlace>& places)
{
    std::string text = "各列的读法：点名＝第 ";
    const auto add = [&](std::size_t i) {
        text += std::to_string(arrangement[i]->cell + 1) + " 列";
    };
    add(0);
    for (std::size_t i = 1; i < std::min(arrangement.size(), 3 * places.size() + 1); ++i) {
        const bool isGeodetic = places[(i - 1) / 3].kind == CoordinateKind::Geodetic;
        const char* parts[] = {isGeodetic ? "纬度" : "北", isGeodetic ? "经度" : "东", "高"};
        if (arrangement[i]) {
            text.append("，").append(parts[(i - 1) % 3]).append("＝第 ");
            add(i);
        }
    }
    return text;
}

/// Whether degrees may be packed ones, d.mmss: the two digits of all minutes and seconds lie below
/// 60, and that by no chance.
bool MayBePacked(const TableColumns& columns, const TablePlace& place)
{
    constexpr double NoChance = 0.015;
    const auto hasNumber = [](const auto& value) { return value.has_value(); };
    double chance = 1;
    for (const std::size_t i : {place.north, place.east}) {
        const auto names = [&](const char* unit) {
            return columns[i].caption.find(unit) != std::string::npos;
        };
        if (names("′") || names("分"))
            chance /= 10;
        else if (names("°"))
            return false;
        for (const double unit : {1e2, 1e4}) {
            std::set<int> tens;
            for (const auto& value : columns[i].values | std::views::filter(hasNumber)) {
                if (value->isAngle || std::abs(value->number) > 180)
                    return false;
                const int part = int(std::abs(value->number) * unit + 1e-6) % 100;
                if (part >= 60)
                    return false;
                if (tens.insert(part / 10).second) // the next of six digits out of ten
                    chance *= (7. - double(tens.size())) / (11. - double(tens.size()));
            }
        }
    }
    return chance < NoChance;
}

/// Where each cell of a point comes from; nothing without points. Says what the user should know.
Arrangement Decide(const TableColumns& columns, std::optional<CoordinateKind> wanted,
                   bool isFromMapping, TableNotes& notes)
{
    std::vector<TablePlace> places = FindPlaces(columns);
    if (places.empty())
        return {};
    const std::size_t name = FindName(columns, places[0], isFromMapping);
    JqShared::Require(!HasPointsBeside(columns, name),
                      "表格一行有两个点：请把右边的点移到左边各列的下面");
    if (IsOrderOpen(columns, name, places)) {
        const bool hasCodes = !std::ranges::all_of(columns[1].texts, &std::string_view::empty);
        if (isFromMapping || !hasCodes) { // mapping programs mostly leave them
            std::swap(places[0].north, places[0].east);
            if (!isFromMapping || hasCodes)
                notes.doubt = "已按成图软件的格式读取：第 3 列是东坐标 Y，第 4 列是北坐标 X。"
                              "如果不是，请在第一行写上列名再导入";
        } else {
            notes.doubt = "看不出哪一列是北坐标：表格没有列名，数值也无法判断。已把第 3 列"
                          "当作北坐标 X，请核对；如果不是，请在第一行写上列名再导入";
        }
    } else if (places[0].north == 1 && MayBeCode(columns, 1)) {
        notes.doubt = "表格没有列名，第 2 列已读作北坐标。如果它不是坐标，请在第一行写上列名再导入";
    }
    const auto chosen = std::ranges::find(places, wanted, &TablePlace::kind);
    if (wanted && places[0].kind && chosen != places.end())
        std::rotate(places.begin(), chosen, chosen + 1);
    places.resize(std::min<std::size_t>(places.size(), 2)); // a point and what it corresponds to
    const auto kind = places[0].kind ? places[0].kind : wanted;
    if (kind == CoordinateKind::Geodetic && MayBePacked(columns, places[0]))
        notes.doubt =
            "经纬度是按十进制度读取的。如果 31.1540 表示 31°15′40″，请改写成 31:15:40 再导入";

    Arrangement arrangement = Arrange(columns, name, places);
    for (std::size_t i = 0; i < arrangement.size(); ++i)
        if (arrangement[i] && arrangement[i]->cell != i)
            notes.columns = Description(arrangement, places);
    return arrangement;
}

} // namespace

TableNotes ArrangePointTable(TextRows& rows, std::optional<CoordinateKind> wanted,
                             bool isFromMapping)
{
    const auto [columns, firstRow] = ReadColumns(rows);
    TableNotes notes;
    const Arrangement arrangement = Decide(columns, wanted, isFromMapping, notes);
    const bool isAsItStands =
        arrangement.empty() || (notes.columns.empty() && arrangement.size() == columns.size());
    JqShared::ParallelForBlocks(rows.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            if (!isAsItStands && i >= firstRow)
                Rearrange(rows[i], arrangement);
            std::ranges::for_each(rows[i] | std::views::drop(1), MakePlain);
        }
    });
    if (!notes.columns.empty())
        std::erase_if(
            rows, [](const TextRow& row) { return std::ranges::all_of(row, &std::string::empty); });
    return notes;
}

bool HasEastFirst(const TextRows& rows, std::size_t column)
{
    return ProofOf(ReadColumns(rows).columns, column, column + 1) == Proof::EastFirst;
}

bool HoldsDegrees(const TextRows& rows)
{
    const auto places = FindPlaces(ReadColumns(rows).columns);
    return !places.empty() && places[0].kind == CoordinateKind::Geodetic;
}

bool HoldsPoint(const TextRow& row)
{
    const auto isWord = [](const std::string& text) {
        constexpr unsigned char chineseLead = 0xE4; // 2024年5月
        return text.find_first_of("0123456789") != text.find_first_not_of("+-.") ||
               std::ranges::any_of(text, [](unsigned char c) { return c >= chineseLead; });
    };
    auto cells = row | std::views::drop(1) | std::views::take(3);
    return MayBePoint(row) || (std::ranges::none_of(cells, isWord) &&
                               !std::ranges::all_of(cells, &std::string::empty));
}

std::size_t CountCaptionRows(const TextRows& rows)
{
    return std::ranges::find_if(rows, MayBePoint) - rows.begin();
}

} // namespace JqAlgorithm
