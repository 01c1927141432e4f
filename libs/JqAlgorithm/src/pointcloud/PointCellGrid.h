#pragma once

#include "jobs/Progress.h"
#include "pointcloud/DirectLasRecords.h"

#include <span>
#include <unordered_map>

namespace JqAlgorithm {

struct DirectLasStoredPoint {
    double x, y, z;
    std::uint16_t red, green, blue, intensity, sourceIndex;
    std::uint8_t classification, returnNumber;
    std::uint32_t cell = 0; // only while the grid is filled; the room would else be padding
};

/// Points under a grid of square cells: Add them all, Finish, then read from any thread. Only
/// cells with points exist, so no walk depends on how far apart the points lie.
class PointCellGrid {
public:
    static constexpr std::uint64_t BytesPerPoint = sizeof(DirectLasStoredPoint) + 4;
    static constexpr std::uint64_t MostPoints = UINT32_MAX;

    struct Cell {
        std::int32_t column = 0;
        std::int32_t row = 0;
        std::uint32_t first = 0;
        std::uint32_t count = 0;
        JqDomain::PointCloudBounds bounds = JqDomain::PointCloudBounds::Empty(); // of its points
    };

    struct Sample {
        std::uint64_t matched = 0;
        std::vector<std::uint32_t> indices;
    };

    /// About 2048 cells along the longer side, each between 2 and 200 wide.
    static double CellSizeFor(const JqDomain::MapExtent& extent);

    /// The extent chooses the cell size; points may lie outside it.
    PointCellGrid(const JqDomain::MapExtent& extent, std::uint64_t expectedPoints);

    /// The point must be finite. Throws when its column or row needs more than 32 bits.
    void Add(const DirectLasStoredPoint& point);
    /// Throws when it is cancelled.
    void Finish(const JqShared::CancelCallback& canceled = {});

    std::uint64_t PointCount() const { return m_points.size(); }
    /// Of all points, once they are finished.
    JqDomain::PointCloudBounds Bounds() const;
    const DirectLasStoredPoint& Point(std::uint32_t index) const { return m_points[index]; }
    /// In the order in which they were added.
    std::span<const std::uint32_t> IndicesOf(const Cell& cell) const
    {
        return {m_indices.data() + cell.first, cell.count};
    }

    /// Column by column, and in each row by row.
    std::vector<const Cell*> CellsIn(const JqDomain::MapExtent& range) const;
    using CellBlock = std::vector<const Cell*>;
    /// All cells, in squares of up to 16 × 16 grid positions. Only a single cell may hold more
    /// than `mostPoints`.
    std::vector<CellBlock> CellBlocks(std::uint64_t mostPoints) const;

    /// Of the points in the cells of `walked` that the request asks for, at most its `maxPoints`,
    /// chosen by a hash of their index.
    Sample SampleOf(const JqDomain::MapExtent& walked,
                    const JqDomain::DirectLasQueryRequest& request) const;

private:
    /// The cell's place in m_cells plus one, or 0 while it has no point.
    std::uint32_t& SlotOf(std::int32_t column, std::int32_t row);

    double m_cellSize;
    std::vector<DirectLasStoredPoint> m_points;
    std::vector<std::uint32_t> m_indices; // cell after cell
    std::vector<Cell> m_cells;            // sorted by Finish

    // Until Finish: a table for the positions of the extent, and a slower map for all others.
    double m_firstColumn, m_firstRow, m_columns = 0, m_rows = 0;
    std::vector<std::uint32_t> m_slotTable;
    std::unordered_map<std::uint64_t, std::uint32_t> m_slotByKey;
};

} // namespace JqAlgorithm
