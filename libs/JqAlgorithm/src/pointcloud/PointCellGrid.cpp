#include "pointcloud/PointCellGrid.h"

#include "Errors.h"
#include "pointcloud/PointViewVolume.h"

#include <cmath>
#include <map>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

using GridPosition = std::pair<std::int64_t, std::int64_t>;

GridPosition PositionOf(const PointCellGrid::Cell& cell)
{
    return {cell.column, cell.row};
}

std::uint64_t CellKey(std::int32_t column, std::int32_t row)
{
    return std::uint64_t(std::uint32_t(column)) << 32 | std::uint32_t(row);
}

/// By the squares of 2^`level` grid positions in which they lie.
std::vector<PointCellGrid::CellBlock> InSquares(const auto& cells, int level)
{
    std::map<GridPosition, PointCellGrid::CellBlock> byPosition;
    for (const PointCellGrid::Cell* cell : cells)
        byPosition[{cell->column >> level, cell->row >> level}].push_back(cell);
    std::vector<PointCellGrid::CellBlock> squares;
    for (auto& [position, square] : byPosition)
        squares.push_back(std::move(square));
    return squares;
}

/// No two indices have the same hash.
std::uint32_t DirectLasSampleHash(std::uint32_t i)
{
    i = (i ^ (i >> 16)) * 2146121005u;
    i = (i ^ (i >> 15)) * 2221713035u;
    return i ^ (i >> 16);
}

} // namespace

double PointCellGrid::CellSizeFor(const MapExtent& extent)
{
    const double side = std::max(extent.maxX - extent.minX, extent.maxY - extent.minY);
    return std::clamp(side / 2048, 2.0, 200.0);
}

PointCellGrid::PointCellGrid(const MapExtent& extent, std::uint64_t expectedPoints)
    : m_cellSize(CellSizeFor(extent)), m_firstColumn(std::floor(extent.minX / m_cellSize)),
      m_firstRow(std::floor(extent.minY / m_cellSize))
{
    m_points.reserve(expectedPoints);
    const double columns = std::floor(extent.maxX / m_cellSize) - m_firstColumn + 1;
    const double rows = std::floor(extent.maxY / m_cellSize) - m_firstRow + 1;
    if (columns > 0 && rows > 0 &&
        columns * rows <= double(std::min<std::uint64_t>(expectedPoints, 5'000'000))) {
        m_columns = columns;
        m_rows = rows;
        m_slotTable.resize(std::size_t(columns * rows));
    }
}

std::uint32_t& PointCellGrid::SlotOf(std::int32_t column, std::int32_t row)
{
    const double x = column - m_firstColumn;
    const double y = row - m_firstRow;
    if (x >= 0 && x < m_columns && y >= 0 && y < m_rows)
        return m_slotTable[std::size_t(y * m_columns + x)];
    return m_slotByKey[CellKey(column, row)];
}

void PointCellGrid::Add(const DirectLasStoredPoint& point)
{
    const auto indexOf = [&](double coordinate) {
        const double index = std::floor(coordinate / m_cellSize);
        Require(index >= INT32_MIN && index <= INT32_MAX, "点云坐标超出显示网格索引范围。");
        return std::int32_t(index);
    };
    const std::int32_t column = indexOf(point.x);
    const std::int32_t row = indexOf(point.y);

    std::uint32_t& slot = SlotOf(column, row);
    if (slot == 0) {
        m_cells.push_back({column, row});
        slot = m_cells.size();
    }
    m_points.emplace_back(point).cell = slot - 1;
}

void PointCellGrid::Finish(const JqShared::CancelCallback& canceled)
{
    const auto askNowAndThen = [&](std::size_t index) {
        if (index % 1'000'000 == 0)
            JqShared::ThrowIfCanceled(canceled);
    };
    m_slotTable = decltype(m_slotTable)();
    m_slotByKey = decltype(m_slotByKey)();
    for (std::size_t index = 0; index < m_points.size(); ++index) {
        askNowAndThen(index);
        const DirectLasStoredPoint& point = m_points[index];
        ++m_cells[point.cell].count;
        m_cells[point.cell].bounds.Include(point.x, point.y, point.z);
    }

    std::vector<std::uint32_t> next;
    std::uint32_t total = 0;
    for (Cell& cell : m_cells) {
        next.push_back(cell.first = total);
        total += cell.count;
    }
    m_indices.resize(total);
    for (std::uint32_t index = 0; index < total; ++index) {
        askNowAndThen(index);
        m_indices[next[m_points[index].cell]++] = index;
    }
    std::ranges::sort(m_cells, {}, PositionOf);
    m_cells.shrink_to_fit();
}

PointCloudBounds PointCellGrid::Bounds() const
{
    PointCloudBounds all = PointCloudBounds::Empty();
    for (const Cell& cell : m_cells)
        all.Include(cell.bounds);
    return all;
}

std::vector<const PointCellGrid::Cell*> PointCellGrid::CellsIn(const MapExtent& range) const
{
    const auto indexOf = [&](double coordinate) {
        return std::int64_t(std::clamp(std::floor(coordinate / m_cellSize), -0x1p32, 0x1p32));
    };
    const std::int64_t lastColumn = indexOf(range.maxX);
    const std::int64_t firstRow = indexOf(range.minY);
    const std::int64_t lastRow = indexOf(range.maxY);
    const auto startOf = [&](std::int64_t column) {
        return std::ranges::lower_bound(m_cells, GridPosition(column, firstRow), {}, PositionOf);
    };

    std::vector<const Cell*> found;
    auto cell = startOf(indexOf(range.minX));
    while (cell != m_cells.end() && cell->column <= lastColumn) {
        if (cell->row < firstRow)
            cell = startOf(cell->column);
        else if (cell->row > lastRow)
            cell = startOf(std::int64_t(cell->column) + 1);
        else
            found.push_back(&*cell++);
    }
    return found;
}

std::vector<PointCellGrid::CellBlock> PointCellGrid::CellBlocks(std::uint64_t mostPoints) const
{
    std::vector<CellBlock> blocks;
    const auto add = [&](const auto& addSquares, const auto& cells, int level) -> void {
        for (CellBlock& square : InSquares(cells, level)) {
            std::uint64_t count = 0;
            for (const Cell* cell : square)
                count += cell->count;
            if (level > 0 && count > mostPoints)
                addSquares(addSquares, square, level - 1);
            else
                blocks.push_back(std::move(square));
        }
    };
    CellBlock all;
    for (const Cell& cell : m_cells)
        all.push_back(&cell);
    add(add, all, 4);
    return blocks;
}

PointCellGrid::Sample PointCellGrid::SampleOf(const MapExtent& walked,
                                              const DirectLasQueryRequest& request) const
{
    const auto volume = PointViewVolume::Of(request);
    const auto matches = [&](std::uint32_t index) {
        const DirectLasStoredPoint& point = m_points[index];
        return volume.Contains(point.x, point.y, point.z);
    };
    std::vector<const Cell*> cells = CellsIn(walked);
    std::erase_if(cells, [&](const Cell* cell) { return !volume.MayTouch(cell->bounds); });

    // Only the points of cells on the edge need be looked at.
    Sample sample;
    for (const Cell* cell : cells)
        sample.matched += volume.Contains(cell->bounds)
                              ? cell->count
                              : std::ranges::count_if(IndicesOf(*cell), matches);
    if (sample.matched == 0)
        return sample;

    const std::uint64_t keep = std::min(request.maxPoints, sample.matched);
    const double threshold = double(keep) * 0x1p32 / double(sample.matched);
    auto& chosen = sample.indices;
    for (const Cell* cell : cells) {
        const bool isWhole = volume.Contains(cell->bounds);
        for (const std::uint32_t index : IndicesOf(*cell))
            if (DirectLasSampleHash(index) < threshold && (isWhole || matches(index)))
                chosen.push_back(index);
    }
    if (chosen.size() > keep) {
        std::ranges::nth_element(chosen, chosen.begin() + keep, {}, DirectLasSampleHash);
        chosen.resize(keep);
    }
    return sample;
}

} // namespace JqAlgorithm
