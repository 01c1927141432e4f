#include "coordinates/TablePlaces.h"

#include "coordinates/ZoneNumber.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double HighestPoint = 1e4;

/// Whether two values can only be a latitude and a longitude of China.
bool AreDegreesOfChina(const CellValue& latitude, const CellValue& longitude)
{
    constexpr int LeastDecimals = 5; // a length has no hundredths of a millimetre
    return latitude.isAngle == longitude.isAngle &&
           (latitude.isAngle || std::min(latitude.decimals, longitude.decimals) >= LeastDecimals) &&
           latitude.number > 3 && latitude.number < 54 && longitude.number > 73 &&
           longitude.number < 136;
}

/// The same for a northing and an easting on the country's planes, without or with a zone number,
/// and also without the usual 500 km: no easting has 3,456,789 m. A city's or a site's own numbers
/// prove nothing.
bool AreMetresOfChina(const CellValue& north, const CellValue& east)
{
    const double inZone = std::abs(east.number - 1e6 * ZoneNumber(east.number));
    const double least = north.decimals > 0 ? HighestPoint : 1e5; // names are whole, too
    return !north.isAngle && !east.isAngle && (north.decimals > 0) == (east.decimals > 0) &&
           north.number > 1.5e6 && north.number < 6e6 && inZone > least && inZone < 9e5;
}

/// Whether three columns hold coordinates that count from the Earth's centre.
bool AreGeocentric(const TableColumns& columns, std::size_t first)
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

/// Whether a caption only says that a place goes on: "坐标" above several columns, or "坐标2".
bool MayBeCoordinate(const TableColumn& column)
{
    return column.caption.empty() || column.role == ColumnRole::Coordinate;
}

/// The pairs of columns whose captions belong together, in the order of the table.
std::vector<TablePlace> NamedPlaces(const TableColumns& columns)
{
    using enum ColumnRole;
    std::vector<TablePlace> places;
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
bool MayBeHeight(const TableColumns& columns, std::size_t i)
{
    if (i >= columns.size())
        return false;
    const auto isHeight = [](const auto& value) {
        return value && !value->isAngle && std::abs(value->number) < HighestPoint;
    };
    return std::ranges::any_of(columns[i].values, isHeight) ||
           (i > 2 && AreGeocentric(columns, i - 2)) || std::ranges::all_of(columns[i].texts, IsGap);
}

/// How many columns from this one on hold measured lengths.
std::size_t CountLengths(const TableColumns& columns, std::size_t from)
{
    constexpr int Centimetres = 2; // as measured coordinates have, and no pile's length
    const auto isMeasured = [](const auto& value) {
        return value && value->decimals >= Centimetres;
    };
    std::size_t i = from;
    while (i < columns.size() && std::ranges::any_of(columns[i].values, isMeasured))
        ++i;
    return i - from;
}

/// Whether a column's numbers are nearer in size to those behind it than these are to the last
/// ones: a northing is to its easting, before a height.
bool IsLikeTheNext(const TableColumns& columns, std::size_t i)
{
    const auto size = [&](std::size_t column) {
        double largest = 0;
        for (const auto& value : columns[column].values)
            largest = std::max(largest, std::abs(value.value_or(CellValue()).number));
        return std::log(largest);
    };
    return std::abs(size(i) - size(i + 1)) < std::abs(size(i + 1) - size(i + 2));
}

/// Behind the names stand north, east and height, but codes and a ring's numbers may come between.
std::size_t FirstByPosition(const TableColumns& columns)
{
    const auto isRing = [&](std::size_t i) {
        constexpr int FewestCorners = 3;
        return MayBeCode(columns, i) &&
               std::ranges::count(columns[i].texts | std::views::take(FewestCorners), "1") ==
                   FewestCorners;
    };
    const auto isCode = [&](std::size_t i) {
        if (!columns[i].IsNumeric() || !columns[i + 1].IsNumeric())
            return true;
        if (ProofOf(columns, i, i + 1) != Proof::None || AreGeocentric(columns, i))
            return false;
        const bool hasHeight = MayBeHeight(columns, i + 2);
        if (ProofOf(columns, i + 1, i + 2) != Proof::None &&
            ProofOf(columns, i + 2, i + 3) == Proof::None) // an easting and its height may seem so
            return !columns[i].HasDecimals() || !hasHeight;
        const bool isTooSmall = MayBeHeight(columns, i) && !MayBeHeight(columns, i + 1);
        const std::size_t lengths = CountLengths(columns, i + 1);
        return lengths > 1 && ((isTooSmall && !hasHeight) || isRing(i) ||
                               (!columns[i].HasDecimals() && lengths % 3 == 0));
    };
    if (ProofOf(columns, 0, 1) != Proof::None && ProofOf(columns, 1, 2) == Proof::None &&
        (columns.size() == 2 || MayBeHeight(columns, 2)))
        return 0;
    std::size_t i = 1;
    while (i + 1 < columns.size() && isCode(i))
        ++i;
    return i;
}

bool HasValues(const TableColumns& columns, const TablePlace& place)
{
    return columns[place.north].HasValues() || columns[place.east].HasValues() ||
           (place.height && columns[*place.height].HasValues());
}

std::vector<TablePlace> PlacesByPosition(const TableColumns& columns)
{
    std::vector<TablePlace> places;
    for (std::size_t i = FirstByPosition(columns); i + 1 < columns.size() && places.size() < 2;) {
        places.push_back({i, i + 1});
        i += 2;
        if (MayBeHeight(columns, i))
            places.back().height = i++;
    }
    if (places.size() > 1 && !HasValues(columns, places[1])) // spreadsheets save empty columns, too
        places.pop_back();
    return places;
}

/// The first between two columns; of two neighbours a geodetic place has the ellipsoidal height.
std::optional<std::size_t> NamedHeight(const TableColumns& columns, std::size_t from,
                                       std::size_t to, std::optional<CoordinateKind> kind)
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
void FindHeights(const TableColumns& columns, std::vector<TablePlace>& places)
{
    std::size_t begin = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        TablePlace& place = places[i];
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

/// Whether captions only hint at a place: "CGCS2000" above three columns, or "Bg", "Lg", "Hg".
bool MayBePlace(std::span<const TableColumn> columns)
{
    std::string letters;
    for (const TableColumn& column : columns) {
        if (column.role > ColumnRole::Unclear || !column.IsNumeric())
            return false;
        letters += column.caption.substr(0, 1);
    }
    return letters.size() == 1 || letters == "BLH" || letters == "XYH";
}

/// Lets the values of two coordinates say what they prove.
void Settle(const TableColumns& columns, TablePlace& place)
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

} // namespace

Proof ProofOf(const TableColumns& columns, std::size_t first, std::size_t second)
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

bool MayBeCode(const TableColumns& columns, std::size_t i)
{
    constexpr double Steep = 0.1;        // long plots vary no more from west to east
    constexpr double LeastNorthing = 10; // a ring's number is less, whatever follows
    const auto extent = [&](std::size_t column) {
        const auto hasNumber = [](const auto& value) { return value.has_value(); };
        const auto number = [](const auto& value) { return value->number; };
        const auto [least, most] =
            std::ranges::minmax(columns[column].values | std::views::filter(hasNumber), {}, number);
        return most->number - least->number;
    };
    const double first = columns[i].values[0].value_or(CellValue()).number;
    return columns[i].caption.empty() && !columns[i].HasDecimals() && first >= 1 &&
           CountLengths(columns, i + 1) == 2 && extent(i + 2) >= Steep * extent(i + 1) &&
           (first < LeastNorthing || !IsLikeTheNext(columns, i));
}

std::vector<TablePlace> FindPlaces(const TableColumns& columns)
{
    auto places = NamedPlaces(columns);
    FindHeights(columns, places);
    std::erase_if(places, [&](const TablePlace& place) { return !HasValues(columns, place); });
    if (places.empty())
        places = PlacesByPosition(columns);
    else if (places.size() == 1 && places[0].first() == 4 && MayBePlace({&columns[1], 3}))
        places.insert(places.begin(), {1, 2, 3});
    std::ranges::for_each(places, [&](TablePlace& place) { Settle(columns, place); });
    return places;
}

} // namespace JqAlgorithm
