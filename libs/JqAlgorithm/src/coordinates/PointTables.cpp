#include "coordinates/PointTables.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/T47Transformer.h"
#include "coordinates/TableLayout.h"
#include "jobs/ParallelFor.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <ranges>

namespace JqAlgorithm {

using namespace JqDomain;
using namespace JqShared;

namespace {

void WriteNumber(std::string& cell, double value, int decimals = 4)
{
    cell.clear();
    AppendFixedNumber(cell, value, decimals);
}

void WriteAngle(std::string& cell, double degrees, AngleStyle style, char axis)
{
    if (style == AngleStyle::Decimal)
        WriteNumber(cell, degrees, 10);
    else if (style == AngleStyle::Symbols)
        cell = FormatAngle(degrees, AngleFormat::Symbols, '\0');
    else
        cell = FormatDmsAngle(degrees, style == AngleStyle::ColonsWithAxis ? axis : '\0');
}

void WritePoint(std::string* cells, const UCoordinatePoint& point, CoordinateKind kind,
                AngleStyle style)
{
    if (kind == CoordinateKind::Geodetic) {
        WriteAngle(cells[0], point.x, style, 'N');
        WriteAngle(cells[1], point.y, style, 'E');
    } else {
        WriteNumber(cells[0], point.x);
        WriteNumber(cells[1], point.y);
    }
    WriteNumber(cells[2], point.z);
}

/// Keeps the named rows that `accept`, which may change them, answers true for.
template <class Accept>
SelectedRows SelectRows(TextRows rows, Accept accept)
{
    rows.erase(rows.begin(), rows.begin() + long(CountCaptionRows(rows)));
    std::atomic<std::size_t> skipped = 0;
    ParallelForBlocks(rows.size(), [&](std::size_t first, std::size_t end) {
        for (auto& row : std::span(rows).subspan(first, end - first)) {
            if (row.empty() || IsNamelessCell(row[0]) || !accept(row)) {
                skipped += HoldsPoint(row);
                row.clear();
            }
        }
    });
    std::erase(rows, TextRow());
    return {std::move(rows), skipped};
}

bool LacksHeight(const TextRow& row)
{
    return row.size() < 4 || Trimmed(row[3]).empty();
}

/// Lists of boundary points have none.
bool LackHeights(std::span<const TextRow> points)
{
    return std::ranges::all_of(points, LacksHeight);
}

class RowConverter {
public:
    RowConverter(const PointTableRequest& request, bool lacksHeights)
        : m_request(request),
          m_lacksHeights(lacksHeights && request.targetKind != CoordinateKind::Geocentric)
    {
        (void)Attempt(&m_setupError, [&] {
            m_transformer.emplace(request.parameters, request.source.kind, request.targetKind,
                                  request.inverse);
        });
    }

    /// The faults' rows count from the first of these.
    std::vector<RowFault> Convert(std::span<TextRow> rows) const;

private:
    std::string WhyFailed(const UCoordinatePoint& point) const;

    const PointTableRequest& m_request;
    bool m_lacksHeights;
    std::optional<T47Transformer> m_transformer;
    std::string m_setupError;
};

std::vector<RowFault> RowConverter::Convert(std::span<TextRow> rows) const
{
    PointNotation notation = m_request.source;
    notation.heightOptional |= m_lacksHeights;
    std::vector<PointReading> inputs(rows.size());
    std::vector<double> x(rows.size()), y(rows.size()), z(rows.size());
    for (std::size_t i = 0; i < rows.size(); ++i) {
        inputs[i] = ReadPoint(rows[i], 1, notation);
        x[i] = inputs[i].point.x;
        y[i] = inputs[i].point.y;
        z[i] = inputs[i].point.z;
    }
    if (m_transformer)
        m_transformer->TransformColumns({x, y, z});

    std::vector<RowFault> faults;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        rows[i].resize(4);
        const UCoordinatePoint result{x[i], y[i], z[i]};
        if (inputs[i] && m_transformer && result.IsFinite()) {
            WritePoint(&rows[i][1], result, m_request.targetKind, m_request.angleStyle);
            if (m_lacksHeights)
                rows[i][3].clear();
            continue;
        }
        std::fill(rows[i].begin() + 1, rows[i].end(), "");
        faults.push_back(
            {i, !inputs[i],
             inputs[i] ? WhyFailed(inputs[i].point)
                       : UnreadableValueMessage(m_request.source.kind, inputs[i].unreadable)});
    }
    return faults;
}

/// The column call only says which points failed; the single call says why.
std::string RowConverter::WhyFailed(const UCoordinatePoint& point) const
{
    if (!m_transformer)
        return m_setupError;
    try {
        UCoordinatePoint unused;
        const char* fault = m_transformer->Transform(point, unused);
        return fault ? fault : "transform failed";
    } catch (...) {
        return CurrentErrorText();
    }
}

} // namespace

PointReading ReadPoint(const TextRow& row, std::size_t firstColumn, const PointNotation& notation)
{
    double values[3] = {};
    for (int i = 0; i < 3; ++i) {
        const auto cell =
            firstColumn + i < row.size() ? std::string_view(row[firstColumn + i]) : "";
        const bool isAngle = i < 2 && notation.kind == CoordinateKind::Geodetic;
        const bool mayLack =
            i == 2 && notation.heightOptional && notation.kind != CoordinateKind::Geocentric;
        const auto value =
            isAngle ? ReadAngleCell(cell, notation.strictAngles) : ReadNumberCell(cell);
        if (!value && !mayLack)
            return {.unreadable = i};
        values[i] = value.value_or(0);
    }
    return {{values[0], values[1], values[2]}};
}

std::string UnreadableValueMessage(CoordinateKind kind, int value)
{
    return "请输入有效的 " + CoordinateColumnHeaders(kind).at(value);
}

TextRow FormatPoint(const UCoordinatePoint& point, CoordinateKind kind, AngleStyle style)
{
    TextRow cells(3);
    WritePoint(cells.data(), point, kind, style);
    return cells;
}

SelectedRows SelectCalculationPoints(TextRows cells, PointNotation notation)
{
    PointNotation place = notation;
    place.heightOptional = true;
    const auto isNoteOrLacksHeight = [&](const TextRow& row) {
        return LacksHeight(row) || !ReadPoint(row, 1, place);
    };
    notation.heightOptional |=
        std::ranges::all_of(cells | std::views::drop(CountCaptionRows(cells)), isNoteOrLacksHeight);
    return SelectRows(std::move(cells), [&](TextRow& row) {
        if (!ReadPoint(row, 1, notation))
            return false;
        row.resize(4);
        return true;
    });
}

SelectedRows SelectControlPointPairs(TextRows cells, const PointNotation& source,
                                     const PointNotation& target)
{
    return SelectRows(std::move(cells), [&](const TextRow& row) {
        return row.size() >= 7 && ReadPoint(row, 1, source) && ReadPoint(row, 4, target);
    });
}

PointTableResult ConvertPointRows(const PointTableRequest& request, TextRows rows)
{
    const RowConverter converter(request, LackHeights(rows));
    PointTableResult result;
    std::mutex faultsLock;
    ParallelForBlocks(rows.size(), [&](std::size_t first, std::size_t end) {
        auto faults = converter.Convert(std::span(rows).subspan(first, end - first));
        const std::lock_guard lock(faultsLock);
        for (auto& fault : faults) {
            fault.row += first;
            result.faults.push_back(std::move(fault));
        }
    });
    std::ranges::sort(result.faults, {}, &RowFault::row);
    result.rows = std::move(rows);
    result.success = true;
    return result;
}

} // namespace JqAlgorithm
