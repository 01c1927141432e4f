#include "coordinates/CoordinateCells.h"

#include "text/AngleText.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <initializer_list>

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::Trimmed;

namespace {

char LowerAscii(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
}

std::string LowerCase(std::string text)
{
    std::ranges::transform(text, text.begin(), LowerAscii);
    return text;
}

bool IsWord(std::string_view cell, std::string_view lowerCaseWord)
{
    return std::ranges::equal(Trimmed(cell), lowerCaseWord, {}, LowerAscii);
}

bool ContainsAny(std::string_view text, std::initializer_list<std::string_view> words)
{
    return std::ranges::any_of(words, [text](auto word) { return text.find(word) != text.npos; });
}

bool HasAngleNotation(std::string_view cell)
{
    cell = Trimmed(cell);
    return ContainsAny(cell, {"°", "º", "′", "″", "'", "\"", ":", "："}) ||
           (!cell.empty() && std::string_view("NSEWnsew").find(cell.back()) != cell.npos);
}

bool IsOnGlobe(std::optional<double> latitude, std::optional<double> longitude, double slack = 0)
{
    return latitude && longitude && std::abs(*latitude) <= 90 + slack &&
           std::abs(*longitude) <= 180 + slack;
}

using Triple = std::array<std::string_view, 3>;

std::optional<CoordinateKind> KindOfCaptions(const Triple& cells)
{
    const auto first = LowerCase(std::string(cells[0]));
    const auto all = first + LowerCase(std::string(cells[1]).append(cells[2]));
    if (ContainsAny(all, {"空间", "地心", "ecef"}))
        return CoordinateKind::Geocentric;
    if (ContainsAny(first, {"纬度"}) || first == "b" || first.starts_with("lat"))
        return CoordinateKind::Geodetic;
    if (ContainsAny(all, {"北坐标", "东坐标", "northing", "easting"}))
        return CoordinateKind::Plane;
    return {};
}

/// The kind that three plain numbers can be; with a hint, only that kind is tried.
std::optional<CoordinateKind> KindOfNumbers(double x, double y, double z,
                                            std::optional<CoordinateKind> hint)
{
    const double radius = std::hypot(x, y, z);
    const bool nearSurface = radius >= 6e6 && radius <= 7e6;
    const bool isHeight = std::abs(z) <= 12000;
    if (hint)
        return (hint == CoordinateKind::Geocentric ? nearSurface : isHeight) ? hint : std::nullopt;
    if (isHeight && IsOnGlobe(x, y))
        return CoordinateKind::Geodetic;
    if (nearSurface == isHeight) // both: near the equator, or far north on a plane
        return {};
    return nearSurface ? CoordinateKind::Geocentric : CoordinateKind::Plane;
}

bool ReadsAs(const std::string* cells, CoordinatePairKind kind)
{
    if (!ReadNumberCell(cells[2]))
        return false;
    if (kind == CoordinatePairKind::Plane)
        return ReadNumberCell(cells[0]) && ReadNumberCell(cells[1]);
    const auto found = DetectCoordinatePairKind(cells[0], cells[1]);
    return found != CoordinatePairKind::Undecided &&
           (kind == CoordinatePairKind::Undecided || kind == found);
}

} // namespace

std::array<std::string, 3> CoordinateColumnHeaders(CoordinateKind kind)
{
    if (kind == CoordinateKind::Plane)
        return {"北坐标X", "东坐标Y", "高程Z"};
    if (kind == CoordinateKind::Geocentric)
        return {"空间X", "空间Y", "空间Z"};
    return {"纬度B", "经度L", "椭球高H"};
}

std::optional<double> ReadNumberCell(std::string_view cell)
{
    return JqShared::FieldAs<double>(Trimmed(cell));
}

std::optional<double> ReadAngleCell(std::string_view cell, bool strict)
{
    if (const auto plain = ReadNumberCell(cell))
        return plain;
    double degrees = 0;
    if (strict ? JqShared::ParseDmsAngle(cell, degrees) : JqShared::ParseAngleText(cell, degrees))
        return degrees;
    return {};
}

bool IsNamelessCell(std::string_view cell)
{
    return Trimmed(cell).empty() || IsWord(cell, "name");
}

bool IsPairEnabled(const TextRow& row)
{
    return row.size() < 8 || !(IsWord(row[7], "0") || IsWord(row[7], "false"));
}

CoordinatePairKind DetectCoordinatePairKind(std::string_view first, std::string_view second)
{
    if (IsOnGlobe(ReadAngleCell(first), ReadAngleCell(second), 1e-9))
        return CoordinatePairKind::Geodetic;
    if (ReadNumberCell(first) && ReadNumberCell(second))
        return CoordinatePairKind::Plane;
    return CoordinatePairKind::Undecided;
}

std::optional<CoordinateKind> KindOfPair(std::string_view first, std::string_view second,
                                         CoordinateKind chosen)
{
    switch (DetectCoordinatePairKind(first, second)) {
    case CoordinatePairKind::Geodetic:
        return CoordinateKind::Geodetic;
    case CoordinatePairKind::Plane:
        return chosen == CoordinateKind::Geocentric ? chosen : CoordinateKind::Plane;
    default:
        return {};
    }
}

std::optional<DetectedKind> KindOfFirstPoint(const TextRows& rows, CoordinateKind chosen)
{
    for (std::size_t row = 0; row < rows.size(); ++row) {
        if (rows[row].size() < 3)
            continue;
        if (const auto kind = KindOfPair(rows[row][1], rows[row][2], chosen))
            return DetectedKind{*kind, row};
    }
    return {};
}

std::optional<CoordinateKind> DetectTableCoordinateKind(const TextRows& rows,
                                                        std::size_t firstColumn)
{
    std::optional<CoordinateKind> hint;
    std::optional<CoordinateKind> found;
    for (const auto& row : rows) {
        if (row.size() < firstColumn + 3)
            continue;
        const Triple cells{Trimmed(row[firstColumn]), Trimmed(row[firstColumn + 1]),
                           Trimmed(row[firstColumn + 2])};
        if (const auto captions = found ? std::nullopt : KindOfCaptions(cells)) {
            hint = captions;
            continue;
        }
        const auto x = ReadNumberCell(cells[0]);
        const auto y = ReadNumberCell(cells[1]);
        const auto z = ReadNumberCell(cells[2]);
        if (!z)
            continue;
        std::optional<CoordinateKind> kind;
        if (hint == CoordinateKind::Geodetic || (!x && HasAngleNotation(cells[0])) ||
            (!y && HasAngleNotation(cells[1]))) {
            if (IsOnGlobe(ReadAngleCell(cells[0], true), ReadAngleCell(cells[1], true)))
                kind = CoordinateKind::Geodetic;
        } else if (x && y) {
            kind = KindOfNumbers(*x, *y, *z, hint);
        } else {
            continue;
        }
        if (!kind || (hint && hint != kind) || (found && found != kind))
            return {};
        found = kind;
    }
    return found;
}

PointPairRows ParsePointPairRows(const TextRows& cells, CoordinatePairKind sourceKind,
                                 CoordinatePairKind targetKind)
{
    PointPairRows pairs;
    for (TextRow row : cells) {
        for (auto& cell : row)
            cell = std::string(Trimmed(cell));
        if (row.empty() || IsNamelessCell(row[0]) || row[0] == "点号")
            continue;
        if (row.size() < 7) {
            ++pairs.counts.tooShort;
        } else if (row[4].empty() || row[5].empty() || row[6].empty()) {
            ++pairs.counts.emptyTarget;
        } else if (!ReadsAs(&row[1], sourceKind) || !ReadsAs(&row[4], targetKind)) {
            ++pairs.counts.unparsable;
        } else {
            ++pairs.counts.accepted;
            const bool enabled = IsPairEnabled(row);
            row.resize(8);
            row[7] = enabled ? "1" : "0";
            pairs.rows.push_back(std::move(row));
        }
    }
    return pairs;
}

std::string PointPairSummaryText(const PointPairCounts& counts)
{
    return "有效 " + std::to_string(counts.accepted) + " 行，目标列为空 " +
           std::to_string(counts.emptyTarget) + " 行，解析失败 " +
           std::to_string(counts.unparsable) + " 行，列数不足 " + std::to_string(counts.tooShort) +
           " 行";
}

} // namespace JqAlgorithm
