#include "coordinates/TableLayout.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateNotation.h"
#include "coordinates/TableColumns.h"
#include "coordinates/ZoneNumber.h"
#include "jobs/ParallelFor.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <set>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

using Columns = std::vector<TableColumn>;

/// A point's coordinates, as columns.
struct Place {
    std::size_t north = 0, east = 0; ///< or latitude and longitude
    std::optional<std::size_t> height{};
    std::optional<CoordinateKind> kind{}; ///< where captions or values tell

    std::size_t first() const { return std::min(north, east); }
    std::size_t behind() const { return std::max(north, east) + 1; }
};

/// Whether two values can only be a latitude and a longitude of China.
bool AreDegreesOfChina(const CellValue& latitude, const CellValue& longitude)
{
    constexpr int LeastDecimals = 5; // a length has no hundredths of a millimetre
    return latitude.isAngle == longitude.isAngle &&
           (latitude.isAngle || std::min(latitude.decimals, longitude.decimals) >= LeastDecimals) &&
           latitude.number > 3 && latitude.number < 54 && longitude.number > 73 &&
           longitude.number < 136;
}

/// The same for a northing and an easting on the country's planes, without or with a zone number:
/// no easting has 3,456,789 m. A city's or a site's own numbers prove nothing.
bool AreMetresOfChina(const CellValue& north, const CellValue& east)
{
    const double inZone = east.number - 1e6 * ZoneNumber(east.number);
    return !north.isAngle && !east.isAngle && (north.decimals > 0) == (east.decimals > 0) &&
           north.number > 1.5e6 && north.number < 6e6 && inZone > 1e5 && inZone < 9e5;
}

/// Whether three columns hold coordinates that count from the Earth's centre.
bool AreGeocentric(const Columns& columns, std::size_t first)
{
    constexpr double ShortestRadius = 6.3e6, LongestRadius = 6.4e6;
    if (first + 2 >= columns.size())
        return false;
    for (std::size_t row = 0; row < columns[first].values.size(); ++row) {
        const auto length = [&](std::size_t i) {
            return columns[first + i].values[row].value_or(CellValue()).number;
        };
        const double radius = std::hypot(length(0), length(1), length(2));
        if (radius > ShortestRadius && radius < LongestRadius)
            return true;
    }
    return false;
}

enum class Proof { None, NorthFirst, EastFirst };

/// What the values of two columns prove: lengths where one point does, as a list may mix a site's
/// grid with the country's, but numbers that look like degrees only where nearly all do.
Proof ProofOf(const Columns& columns, std::size_t first, std::size_t second)
{
    if (std::max(first, second) >= columns.size() || AreGeocentric(columns, first))
        return Proof::None;
    int balance = 0, points = 0, degrees = 0;
    for (std::size_t row = 0; row < columns[first].values.size(); ++row) {
        const auto &a = columns[first].values[row], &b = columns[second].values[row];
        if (!a || !b)
            continue;
        ++points;
        degrees += AreDegreesOfChina(*a, *b) - AreDegreesOfChina(*b, *a);
        balance += AreMetresOfChina(*a, *b) - AreMetresOfChina(*b, *a);
    }
    if (10 * std::abs(degrees) >= 9 * points)
        balance += degrees;
    return balance > 0 ? Proof::NorthFirst : balance < 0 ? Proof::EastFirst : Proof::None;
}

Proof ProofOf(const Columns& columns, std::size_t first)
{
    return ProofOf(columns, first, first + 1);
}

/// Whether a caption only says that a place goes on here: "坐标" above several columns, or "坐标
/// 2".
bool MayBeCoordinate(const TableColumn& column)
{
    return column.caption.empty() || column.role == ColumnRole::Coordinate;
}

/// The pairs of columns whose captions belong together, in the order of the table.
std::vector<Place> NamedPlaces(const Columns& columns)
{
    using enum ColumnRole;
    std::vector<Place> places;
    std::optional<std::size_t> other; // the coordinate that has no partner yet
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const ColumnRole role = columns[i].role, first = other ? columns[*other].role : Unknown;
        const auto are = [&](ColumnRole a, ColumnRole b) {
            return (role == a && first == b) || (role == b && first == a);
        };
        const bool isSiteAxis = first == North && role == Latitude; // the B behind an A
        if (role == Coordinate && i + 1 < columns.size() && MayBeCoordinate(columns[i + 1])) {
            places.push_back({i, i + 1});
            ++i;
        } else if (are(Latitude, Longitude) || are(North, East) || isSiteAxis) {
            const bool isNorthFirst = first < role || isSiteAxis;
            places.push_back(
                {isNorthFirst ? *other : i,
                 isNorthFirst ? i : *other,
                 {},
                 std::max(role, first) < North ? CoordinateKind::Geodetic : CoordinateKind::Plane});
            other.reset();
        } else if (role >= Latitude && role <= East) {
            other = i;
        }
    }
    return places;
}

/// Words and what is farther than any mountain are no heights, but all may lack.
bool MayBeHeight(const Columns& columns, std::size_t i)
{
    constexpr double Highest = 1e4;
    if (i >= columns.size())
        return false;
    const auto isHeight = [](const auto& value) {
        return value && !value->isAngle && std::abs(value->number) < Highest;
    };
    return std::ranges::any_of(columns[i].values, isHeight) ||
           (i > 2 && AreGeocentric(columns, i - 2)) || std::ranges::all_of(columns[i].texts, IsGap);
}

/// Behind the names stand north, east and height, but codes and a ring's numbers may come between.
std::size_t FirstByPosition(const Columns& columns)
{
    constexpr int Centimetres = 2; // as measured coordinates have, and no pile's length
    const auto isMeasured = [&](std::size_t i) {
        return i < columns.size() && std::ranges::any_of(columns[i].values, [](const auto& value) {
                   return value && value->decimals >= Centimetres;
               });
    };
    const auto isCode = [&](std::size_t i) {
        if (!columns[i].IsNumeric() || !columns[i + 1].IsNumeric())
            return true;
        if (ProofOf(columns, i) != Proof::None || AreGeocentric(columns, i))
            return false;
        std::size_t lengths = 0;
        while (isMeasured(i + lengths + 1))
            ++lengths;
        const bool hasHeight = MayBeHeight(columns, i + 2);
        const bool isNoCoordinate = MayBeHeight(columns, i) && !MayBeHeight(columns, i + 1);
        return (ProofOf(columns, i + 1) != Proof::None &&
                !(columns[i].HasDecimals() && hasHeight)) ||
               (isNoCoordinate && !hasHeight && lengths > 1) ||
               (!columns[i].HasDecimals() && lengths > 1 && lengths % 3 == 0);
    };
    if (ProofOf(columns, 0) != Proof::None && ProofOf(columns, 1) == Proof::None &&
        (columns.size() == 2 || MayBeHeight(columns, 2)))
        return 0;
    std::size_t i = 1;
    while (i + 1 < columns.size() && isCode(i))
        ++i;
    return i;
}

std::vector<Place> PlacesByPosition(const Columns& columns)
{
    std::vector<Place> places;
    for (std::size_t i = FirstByPosition(columns); i + 1 < columns.size() && places.size() < 2;) {
        places.push_back({i, i + 1});
        i += 2;
        if (MayBeHeight(columns, i))
            places.back().height = i++;
        else if (const std::size_t first = places[0].first();
                 first > 1 && columns[first - 1].HasDecimals() && MayBeHeight(columns, first - 1))
            places[0].height = first - 1;
    }
    return places;
}

/// The first between two columns; of two neighbours a geodetic place has the ellipsoidal height.
std::optional<std::size_t> NamedHeight(const Columns& columns, std::size_t from, std::size_t to,
                                       std::optional<CoordinateKind> kind)
{
    using enum ColumnRole;
    while (from < to && columns[from].role < Height)
        ++from;
    if (from >= to)
        return {};
    const ColumnRole wanted = kind == CoordinateKind::Geodetic ? EllipsoidalHeight : Height;
    const bool isNext =
        from + 1 < to && columns[from].role != wanted && columns[from + 1].role == wanted;
    return from + isNext;
}

/// Behind its coordinates, or else before them.
void FindHeights(const Columns& columns, std::vector<Place>& places)
{
    std::size_t begin = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        Place& place = places[i];
        const std::size_t behind = place.behind();
        const std::size_t end = i + 1 < places.size() ? places[i + 1].first() : columns.size();
        place.height = NamedHeight(columns, behind, end, place.kind);
        if (!place.height)
            place.height = NamedHeight(columns, begin, place.first(), place.kind);
        if (!place.height && behind < end && MayBeCoordinate(columns[behind]))
            place.height = behind;
        begin = std::max(behind, place.height.value_or(0) + 1);
    }
}

bool HasValues(const Columns& columns, const Place& place)
{
    return columns[place.north].HasValues() || columns[place.east].HasValues() ||
           (place.height && columns[*place.height].HasValues());
}

/// Lets the values of two coordinates say what they prove.
void Settle(const Columns& columns, Place& place)
{
    if (ProofOf(columns, place.north, place.east) == Proof::EastFirst)
        std::swap(place.north, place.east);
    const auto &norths = columns[place.north].values, &easts = columns[place.east].values;
    for (std::size_t row = 0; row < norths.size() && !place.kind; ++row) {
        const CellValue north = norths[row].value_or(CellValue());
        const CellValue east = easts[row].value_or(CellValue());
        if (north.isAngle || AreDegreesOfChina(north, east))
            place.kind = CoordinateKind::Geodetic;
        else if (std::max(std::abs(north.number), std::abs(east.number)) > 180)
            place.kind = CoordinateKind::Plane;
    }
}

/// Captions tell, unless the values prove them wrong; without captions it is the usual order.
std::vector<Place> FindPlaces(const Columns& columns)
{
    auto places = NamedPlaces(columns);
    FindHeights(columns, places);
    std::erase_if(places, [&](const Place& place) { return !HasValues(columns, place); });
    if (places.empty())
        places = PlacesByPosition(columns);
    std::ranges::for_each(places, [&](Place& place) { Settle(columns, place); });
    const auto isUnknown = [](const TableColumn& column) {
        return column.role == ColumnRole::Unknown && column.IsNumeric();
    };
    if (!places.empty() && places[0].first() == 4 &&
        std::ranges::all_of(std::span(columns).subspan(1, 3), isUnknown)) {
        Place usual{1, 2, 3}; // the captions may name only the second place
        Settle(columns, usual);
        if (usual.kind)
            places.insert(places.begin(), usual);
    }
    return places;
}

/// 1, 2, 4: a list's own numbers.
bool HoldsRunningNumbers(const TableColumn& column)
{
    const auto number = [](const auto& value) { return value ? value->number : 0; };
    return column.texts[0] == "1" &&
           std::ranges::is_sorted(column.values, std::less_equal(), number);
}

/// Codes and grades are the same for many points, and dates are no names.
bool TellsPointsApart(const TableColumn& column)
{
    std::set<std::string_view> texts(column.texts.begin(), column.texts.end());
    std::erase_if(texts, [](std::string_view text) {
        const std::size_t end = text.find_first_of("-/"); // of the year
        return text.empty() || (end == 4 && text.find(text[end], end + 1) != text.npos);
    });
    return 4 * texts.size() > 3 * column.texts.size();
}

std::size_t FindName(const Columns& columns, const Place& place)
{
    const auto named = std::ranges::find_if(columns, [](const TableColumn& column) {
        return column.role == ColumnRole::Name ||
               (column.role == ColumnRole::Number && !column.IsNumeric());
    });
    if (named != columns.end())
        return named - columns.begin();
    JqShared::Require(place.first() > 0, "表格没有点名：第一列就是坐标，请在前面加一列点名");
    // One point alone doesn't tell a name from a code, which mapping programs write before the
    // east.
    const bool hasCode = columns[0].texts.size() == 1 && columns[0].caption.empty() &&
                         place.north > place.east && place.kind != CoordinateKind::Geodetic;
    return place.first() > 1 && !hasCode && columns[1].role < ColumnRole::Other &&
           TellsPointsApart(columns[1]) &&
           (HoldsRunningNumbers(columns[0]) || !TellsPointsApart(columns[0]));
}

/// Whether nothing tells which coordinate is north: a code stands before them, as in the files of
/// mapping programs, which begin with east, and in those of instruments, which begin with north.
bool IsOrderOpen(const Columns& columns, std::size_t name, const std::vector<Place>& places)
{
    const Place& place = places[0];
    return columns[0].caption.empty() && name == 0 && place.first() == 2 && place.height &&
           place.kind == CoordinateKind::Plane &&
           std::ranges::count(places, CoordinateKind::Plane, &Place::kind) == 1 &&
           ProofOf(columns, place.first()) == Proof::None;
}

/// Whether other points stand beside the first ones, under the same captions.
bool HasPointsBeside(const Columns& columns, std::size_t name)
{
    const TableColumn& first = columns[name];
    return first.role == ColumnRole::Name &&
           std::ranges::any_of(columns | std::views::drop(name + 1), [&](const auto& column) {
               return column.caption == first.caption && column.texts != first.texts;
           });
}

/// Where each cell of an arranged row comes from; nothing for a missing height.
using Arrangement = std::vector<const TableColumn*>;

Arrangement Arrange(const Columns& columns, std::size_t name, const std::vector<Place>& places)
{
    Arrangement arrangement{&columns[name]};
    std::size_t behind = 0;
    for (const Place& place : places | std::views::take(2)) {
        arrangement.insert(arrangement.end(), {&columns[place.north], &columns[place.east],
                                               place.height ? &columns[*place.height] : nullptr});
        behind = std::max({behind, place.behind(), place.height.value_or(0) + 1});
    }
    // What is no target mustn't stand where one would.
    const bool isPair = places.size() > 1;
    for (; behind < columns.size() && arrangement.back(); ++behind) {
        if (!isPair && columns[behind].role != ColumnRole::Unknown)
            break;
        arrangement.push_back(&columns[behind]);
    }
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

/// How many of a point's three values a row seems to have, though they may not read. None when its
/// second or third cell is a word.
int CountValues(const TextRow& row)
{
    int count = 0;
    if (IsSetting(row))
        return 0;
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

/// For the user, who may not expect another order.
std::string Description(const Arrangement& arrangement, const std::vector<Place>& places)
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
bool MayBePacked(const Columns& columns, const Place& place)
{
    constexpr double NoChance = 0.015;
    const auto hasNumber = [](const auto& value) { return value.has_value(); };
    double chance = 1;
    for (const std::size_t i : {place.north, place.east}) {
        if (columns[i].caption.find("°") != std::string::npos)
            return false;
        for (const double unit : {1e2, 1e4}) {
            std::set<int> tens;
            for (const auto& value : columns[i].values | std::views::filter(hasNumber)) {
                const int part = int(std::abs(value->number) * unit + 1e-6) % 100;
                if (value->isAngle || std::abs(value->number) > 180 || part >= 60)
                    return false;
                if (tens.insert(part / 10).second) // the next of six digits out of ten
                    chance *= (7. - double(tens.size())) / (11. - double(tens.size()));
            }
        }
    }
    return chance < NoChance;
}

/// Where each cell of a point comes from; nothing without points. Says what the user should know.
Arrangement Decide(const Columns& columns, std::optional<CoordinateKind> wanted, TableNotes& notes)
{
    std::vector<Place> places = FindPlaces(columns);
    if (places.empty())
        return {};
    const std::size_t name = FindName(columns, places[0]);
    JqShared::Require(!HasPointsBeside(columns, name),
                      "表格一行有两个点：请把右边的点移到左边各列的下面");
    if (IsOrderOpen(columns, name, places)) {
        const bool isEastFirst = std::ranges::all_of(columns[1].texts, &std::string_view::empty);
        if (isEastFirst) // as mapping programs mostly leave the codes
            std::swap(places[0].north, places[0].east);
        notes.doubt =
            isEastFirst
                ? "表格没有列名，已按先东坐标、后北坐标读取。如果北坐标在前，请在第一行写上列名再导入"
                : "表格没有列名，已按先北坐标、后东坐标读取。如果东坐标在前，请在第一行写上列名再导入";
    }
    if (wanted && places[0].kind && places[0].kind != wanted)
        std::ranges::stable_partition(places,
                                      [&](const Place& place) { return place.kind == wanted; });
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

TableNotes ArrangePointTable(TextRows& rows, std::optional<CoordinateKind> wanted)
{
    const auto [columns, firstRow] = ReadColumns(rows);
    TableNotes notes;
    const Arrangement arrangement = Decide(columns, wanted, notes);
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
    return ProofOf(ReadColumns(rows).columns, column) == Proof::EastFirst;
}

bool HoldsDegrees(const TextRows& rows)
{
    const auto places = FindPlaces(ReadColumns(rows).columns);
    return !places.empty() && places[0].kind == CoordinateKind::Geodetic;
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
