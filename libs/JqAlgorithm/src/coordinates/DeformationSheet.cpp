#include "coordinates/DeformationSheet.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/DeformationCalculator.h"
#include "coordinates/PointTables.h"
#include "text/NaturalOrder.h"

#include <algorithm>
#include <numeric>

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::NaturalNameLess;

namespace {

constexpr std::string_view SegmentPrefix = "分段号:";
constexpr std::size_t StoredWidth = 8;

bool IsSegmentRow(const TextRow& row)
{
    return row.size() >= 3 && IsSegmentLabel(row[0]) && !row[1].empty() && !row[2].empty();
}

bool HasPosition(const TextRow& row, CoordinateKind kind)
{
    const auto read = ReadPoint(row, 1, {.kind = kind});
    return read || read.unreadable == 2;
}

/// Tables are also split at blanks, so a remark's name may fill several cells.
void ReadRemark(const TextRow& row, DeformationSheet& sheet)
{
    if (row.size() < 3 || row[0] != "#")
        return;
    std::string name;
    for (std::size_t i = 1; i + 1 < row.size(); ++i)
        name += (i > 1 ? " " : "") + row[i];
    const auto value = ReadAngleCell(row.back());
    for (const auto& [known, target] :
         {std::pair{DeformationRemark::CentralMeridian, &sheet.centralMeridian},
          {DeformationRemark::ProjectionHeight, &sheet.projectionHeight},
          {DeformationRemark::SourceMeridian, &sheet.sourceMeridian},
          {DeformationRemark::SourceHeight, &sheet.sourceHeight}}) {
        if (name == known && value)
            *target = value;
    }
}

} // namespace

std::string SegmentLabel(std::size_t number)
{
    return SegmentLabel(std::to_string(number));
}

std::string SegmentLabel(const std::string& number)
{
    return std::string(SegmentPrefix) + number;
}

bool IsSegmentLabel(std::string_view cell)
{
    return cell.starts_with(SegmentPrefix);
}

DeformationSheet ReadDeformationSheet(TextRows cells, CoordinateKind chosen)
{
    DeformationSheet sheet{.kind = chosen};
    if (const auto detected = KindOfFirstPoint(cells, chosen)) {
        sheet.kind = detected->kind;
        // A plane row has no position here, since no source meridian is given.
        const DeformationCalculator calculator({.sourceKind = sheet.kind});
        if (const auto position = calculator.GeodeticPoint(cells[detected->row]))
            sheet.centralMeridian = NearestThreeDegreeCentralMeridian(position->y);
    }
    const bool hasSegments = std::ranges::any_of(cells, IsSegmentRow);
    sheet.keepsOrder = hasSegments;
    for (auto& row : cells) {
        if (!row.empty() && row[0] == PointOrderMark)
            sheet.keepsOrder = true;
        ReadRemark(row, sheet);
        if (IsSegmentRow(row)) {
            row.resize(StoredWidth);
            sheet.segments.push_back(std::move(row));
        } else if (HasPosition(row, sheet.kind)) {
            row.resize(hasSegments && row.size() == StoredWidth ? StoredWidth : 4);
            sheet.points.push_back(std::move(row));
        } else {
            ++sheet.ignored;
        }
    }
    return sheet;
}

std::vector<int> SortedPointOrder(const TextRows& rows, int column, bool descending,
                                  CoordinateKind kind)
{
    std::vector<int> order(rows.size());
    std::iota(order.begin(), order.end(), 0);
    if (column == 0) {
        std::ranges::stable_sort(order, [&](int a, int b) {
            const auto& first = rows[a][0];
            const auto& second = rows[b][0];
            if (first.empty() != second.empty())
                return second.empty();
            return descending ? NaturalNameLess(second, first) : NaturalNameLess(first, second);
        });
        return order;
    }
    const bool isAngle = kind == CoordinateKind::Geodetic && column < 3;
    std::vector<std::optional<double>> values;
    for (const auto& row : rows)
        values.push_back(isAngle ? ReadAngleCell(row[column]) : ReadNumberCell(row[column]));
    std::ranges::stable_sort(order, [&](int a, int b) {
        if (values[a] == values[b])
            return NaturalNameLess(rows[a][0], rows[b][0]);
        if (!values[a] || !values[b])
            return values[a].has_value();
        return descending ? *values[a] > *values[b] : *values[a] < *values[b];
    });
    return order;
}

} // namespace JqAlgorithm
