#include "merge/PointOwnership.h"

#include "OrderStatistics.h"
#include "pointcloud/LasSources.h"
#include "trajectory/GpsWeekTime.h"

#include <numeric>

namespace DeVozIO {
namespace {

using Seam = RuntimeSeamModel::Seam;

constexpr double UsualCellWidth = 2, WidestCellWidth = 16;

std::uint32_t CellIndex(double coordinate, double width)
{
    const double cells = coordinate / width;
    Require(cells >= INT32_MIN && cells < INT32_MAX + 1.0, "点云坐标超出重叠分析栅格范围。");
    const auto truncated = std::int32_t(cells);
    return truncated - (cells < truncated);
}

std::uint64_t OverlapCellKey(EastNorth point, double width)
{
    return std::uint64_t(CellIndex(point.east, width)) << 32 | CellIndex(point.north, width);
}

EastNorth CellCentre(std::uint64_t key, double width)
{
    return {(std::int32_t(key >> 32) + 0.5) * width, (std::int32_t(key) + 0.5) * width};
}

void SortDistinct(CoverageCells& cells)
{
    std::ranges::sort(cells);
    cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
}

CoverageCells CellsOfTwiceTheWidth(CoverageCells cells)
{
    for (std::uint64_t& key : cells)
        key = std::uint64_t(std::uint32_t(std::int32_t(key >> 32) >> 1)) << 32 |
              std::uint32_t(std::int32_t(key) >> 1);
    SortDistinct(cells);
    return cells;
}

/// A cloud that fills its cells has four in each of twice the width, but for its edges.
bool LeavesCellsEmpty(const CoverageCells& cells)
{
    return cells.size() < 3.5 * CellsOfTwiceTheWidth(cells).size();
}

/// Without those that join what nearer and wider ones have joined already.
std::vector<Seam> SpanningForest(std::vector<Seam> borders, std::size_t sourceCount)
{
    std::ranges::stable_sort(borders, {}, [](const Seam& seam) {
        return std::pair(seam.distance, -double(seam.sharedCells));
    });
    std::vector<int> group(sourceCount);
    std::iota(group.begin(), group.end(), 0);
    std::vector<Seam> forest;
    for (const Seam& seam : borders) {
        if (const int joined = group[seam.b], into = group[seam.a]; joined != into) {
            std::ranges::replace(group, joined, into);
            forest.push_back(seam);
        }
    }
    return forest;
}

} // namespace

CoverageCells ReadCoverageCells(const std::string& cloudPath, Las::Header& header, MergePass& pass)
{
    CoverageCells cells;
    auto extent = JqDomain::PointCloudBounds::Empty();
    double latest = 0;
    std::size_t compactAt = 1 << 20;
    // The last cell seen at each place of a tile of 256 × 256: a scanner returns to it thousands of
    // times.
    std::vector<std::optional<std::uint64_t>> recent(1 << 16);
    StreamLasBlocks(cloudPath, [&](const Las::PointBlock& block) {
        latest = std::max(latest, block.GpsTime(0));
        for (std::size_t i = 0; i < block.Size(); ++i) {
            const double x = block.X(i), y = block.Y(i);
            extent.Include(x, y, block.Z(i));
            const std::uint64_t key = OverlapCellKey({x, y}, UsualCellWidth);
            if (auto& seen = recent[(key >> 24 & 0xff00) | (key & 0xff)]; seen != key)
                cells.push_back(seen.emplace(key));
        }
        if (cells.size() >= compactAt) {
            SortDistinct(cells);
            compactAt = std::max(compactAt, 2 * cells.size());
        }
        pass.Advance(block.Size());
    });
    header.minimum = {extent.minX, extent.minY, extent.minZ};
    header.maximum = {extent.maxX, extent.maxY, extent.maxZ};
    if (JqAlgorithm::IsAdjustedTime(latest))
        header.globalEncoding |= Las::Header::AdjustedGpsTimeBit;
    else if (latest > 0)
        header.globalEncoding &= ~Las::Header::AdjustedGpsTimeBit;
    SortDistinct(cells);
    cells.shrink_to_fit();
    return cells;
}

RuntimeSeamModel::RuntimeSeamModel(const std::vector<Shape>& polygons,
                                   std::vector<CoverageCells> cells,
                                   const JqShared::CancelCallback& canceled)
    : m_cellWidth(UsualCellWidth), m_parity(polygons.size(), Nobody)
{
    for (; m_cellWidth < WidestCellWidth && std::ranges::any_of(cells, LeavesCellsEmpty);
         m_cellWidth *= 2)
        std::ranges::transform(cells, cells.begin(), CellsOfTwiceTheWidth);
    for (const Shape& polygon : polygons) {
        Require(polygon, "无法建立航迹外围多边形。");
        m_polygons.emplace_back(polygon);
    }
    const int count = polygons.size();
    std::vector<Seam> borders;
    for (int a = 0; a < count; ++a) {
        for (int b = a + 1; b < count; ++b) {
            JqShared::ThrowIfCanceled(canceled);
            CoverageCells shared;
            std::ranges::set_intersection(cells[a], cells[b], std::back_inserter(shared));
            if (!shared.empty())
                borders.push_back({a, b, CellCentre(shared.front(), m_cellWidth), shared.size(),
                                   polygons[a].DistanceTo(polygons[b])});
            for (const std::uint64_t cell : shared)
                m_contested.insert(m_contested.end(), {{cell, a}, {cell, b}});
        }
    }
    const auto key = [](const Claim& claim) { return std::pair(claim.cell, claim.source); };
    std::ranges::sort(m_contested, {}, key);
    m_contested.erase(std::ranges::unique(m_contested, {}, key).begin(), m_contested.end());
    m_seams = SpanningForest(std::move(borders), count);
    for (int source = 0; source < count; ++source)
        Walk(source, 0);
}

void RuntimeSeamModel::Walk(int source, int parity)
{
    if (m_parity[source] != Nobody)
        return;
    m_parity[source] = parity;
    for (const Seam& seam : m_seams)
        if (seam.a == source || seam.b == source)
            Walk(seam.a + seam.b - source, 1 - parity);
}

int RuntimeSeamModel::NearestClaimant(const Shape& place) const
{
    return std::ranges::min(
               m_lastClaims, {},
               [&](const Claim& claim) { return m_polygons[claim.source].DistanceTo(place); })
        .source;
}

int RuntimeSeamModel::OwnerOfWholeCell()
{
    const EastNorth centre = CellCentre(*m_lastCell, m_cellWidth);
    const double half = m_cellWidth / 2;
    const Shape cell =
        Shape::Polygon({centre + EastNorth{-half, -half}, centre + EastNorth{half, -half},
                        centre + EastNorth{half, half}, centre + EastNorth{-half, half}});
    for (const Claim& claim : m_lastClaims)
        if (m_polygons[claim.source].Intersects(cell))
            return m_polygons[claim.source].Encloses(cell) ? claim.source : Mixed;
    return NearestClaimant(cell);
}

int RuntimeSeamModel::FindOwningSource(int source, EastNorth point)
{
    if (const std::uint64_t cell = OverlapCellKey(point, m_cellWidth); cell != m_lastCell) {
        m_lastCell = cell;
        m_lastClaims = std::span(std::ranges::equal_range(m_contested, cell, {}, &Claim::cell));
    }
    if (m_lastClaims.empty())
        return source;
    int& owner = m_lastClaims.front().cellOwner;
    if (owner == Nobody)
        owner = OwnerOfWholeCell();
    if (owner != Mixed)
        return owner;
    const Shape at = Shape::Point(point);
    for (const auto holds : {&PreparedShape::Encloses, &PreparedShape::Intersects})
        for (const Claim& claim : m_lastClaims)
            if ((m_polygons[claim.source].*holds)(at))
                return claim.source;
    return NearestClaimant(at);
}

void RuntimeSeamModel::NoteHeight(int source, double height)
{
    for (Claim& claim : m_lastClaims)
        if (claim.source == source)
            claim.meanHeight += (float(height) - claim.meanHeight) / ++claim.pointCount;
}

double RuntimeSeamModel::StepAt(const Seam& seam) const
{
    constexpr std::size_t FewestCells = 100;
    std::vector<double> steps;
    const Claim* first = nullptr;
    for (const Claim& claim : m_contested) {
        if (claim.source == seam.a)
            first = &claim;
        else if (claim.source == seam.b && first && first->cell == claim.cell)
            steps.push_back(claim.meanHeight - first->meanHeight);
    }
    return steps.size() < FewestCells ? 0 : JqAlgorithm::MedianOf(std::move(steps));
}

} // namespace DeVozIO
