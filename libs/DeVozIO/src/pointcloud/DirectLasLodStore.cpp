#include "pointcloud/DirectLasLodStore.h"

#include "GuardInPlace.h"
#include "LasReader.h"
#include "app/SystemResources.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCellGrid.h"
#include "pointcloud/ProfileBand.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace DeVozIO {

using namespace JqDomain;
using JqAlgorithm::DirectLasStoredPoint;
using JqAlgorithm::PointCellGrid;

namespace {

constexpr char NotLoadedText[] = "点云内存索引尚未建立。";
constexpr char LoadCanceledText[] = "直接点云加载已取消。";

/// What the headers of all sources say together.
struct LasHeaderSummary {
    std::vector<MapExtent> extents; // one a source
    MapExtent extent = PointCloudBounds::Empty().Range();
    std::uint64_t pointCount = 0;
    bool allHaveColour = true;
};

LasHeaderSummary ReadLasHeaderSummary(const std::vector<std::string>& paths,
                                      const JqShared::CancelCallback& canceled)
{
    Require(!paths.empty(), "请先设置至少一个 LAS/LAZ 文件。");
    Require(paths.size() <= UINT16_MAX + 1, "直接加载的源文件数量不能超过 65536 个。");
    LasHeaderSummary all;
    for (const std::string& path : paths) {
        JqShared::ThrowIfCanceled(canceled, LoadCanceledText);
        Require(IsLasPath(path), "只能直接加载 LAS/LAZ：" + path);
        Require(QFileInfo(ToQString(path)).isFile(), "点云文件不存在：" + path);
        const Las::Reader reader(path); // also notices a cut file
        const Las::Header& header = reader.GetHeader();
        Require(header.pointCount > 0, "点云没有点记录：" + path);
        all.extents.push_back(ExtentOf(header).Range());
        all.extent = all.extent.United(all.extents.back());
        all.pointCount += std::min(header.pointCount, UINT64_MAX - all.pointCount);
        all.allHaveColour &= header.layout.format.HasColor();
    }
    return all;
}

/// Linux ends a program that takes too much memory instead of refusing it.
void RequireMemoryFor(std::uint64_t pointCount)
{
    // The grid's and those of the view that shows it, its graphics memory included.
    constexpr double bytesPerPoint = PointCellGrid::BytesPerPoint + 56;
    const double needed = bytesPerPoint * double(pointCount);
    const auto available = double(JqShared::QuerySystemResourceSnapshot().availablePhysicalBytes);
    Require(pointCount <= PointCellGrid::MostPoints && (available == 0 || needed <= available),
            QString("内存不足：直接加载 %1 个点约需 %2 GiB，可用 %3 GiB。"
                    "请先用“点云分层转换”打包成 .jlas，再打开它。")
                .arg(pointCount)
                .arg(needed / 0x1p30, 0, 'f', 1)
                .arg(available / 0x1p30, 0, 'f', 1));
}

PointCloudPackagePoint Decoded(const DirectLasStoredPoint& point, bool hasRgb)
{
    return {
        .x = point.x,
        .y = point.y,
        .z = point.z,
        .red = point.red,
        .green = point.green,
        .blue = point.blue,
        .intensity = point.intensity,
        .sourceIndex = point.sourceIndex,
        .classification = point.classification,
        .returnNumber = point.returnNumber,
        .hasRgb = hasRgb,
    };
}

constexpr std::size_t BatchSize = 65'536;

/// Halves too many points along their longest side.
void VisitInBatches(const PointCellGrid& grid, std::span<std::uint32_t> indices,
                    const std::function<void(std::span<const std::uint32_t>)>& visit)
{
    if (indices.size() <= BatchSize)
        return visit(indices);
    PointCloudBounds box = PointCloudBounds::Empty();
    for (const std::uint32_t index : indices)
        box.Include(grid.Point(index).x, grid.Point(index).y, grid.Point(index).z);
    const double width = box.maxX - box.minX, height = box.maxY - box.minY;
    const auto axis = box.maxZ - box.minZ > std::max(width, height) ? &DirectLasStoredPoint::z
                      : width > height                              ? &DirectLasStoredPoint::x
                                                                    : &DirectLasStoredPoint::y;
    const std::size_t half = indices.size() / 2;
    std::ranges::nth_element(indices, indices.begin() + half, {},
                             [&](std::uint32_t index) { return grid.Point(index).*axis; });
    VisitInBatches(grid, indices.first(half), visit);
    VisitInBatches(grid, indices.subspan(half), visit);
}

} // namespace

std::string NormalizeDirectLasSourcePath(const std::string& path)
{
    return AbsoluteCloudPath(path);
}

DirectLasLodStore::DirectLasLodStore(std::vector<std::string> sources)
{
    SetSources(std::move(sources));
}

DirectLasLodStore::~DirectLasLodStore() = default;

void DirectLasLodStore::SetSources(std::vector<std::string> sources)
{
    Reset();
    for (std::string& path : sources)
        path = NormalizeDirectLasSourcePath(path);
    m_sources = std::move(sources);
}

void DirectLasLodStore::Reset()
{
    m_grid.reset();
    m_bounds = {};
    m_outsideHeaders = 0;
    m_colour = Colour::None;
    m_message.clear();
}

bool DirectLasLodStore::Build(JqShared::ProgressCallback progress,
                              JqShared::CancelCallback canceled, std::string* message)
{
    Reset();
    if (JqShared::Attempt(message, [&] { Load(progress, canceled); }))
        return true;
    Reset();
    return false;
}

void DirectLasLodStore::Load(const JqShared::ProgressCallback& progress,
                             const JqShared::CancelCallback& canceled)
{
    const LasHeaderSummary all = ReadLasHeaderSummary(m_sources, canceled);
    m_cellSize = PointCellGrid::CellSizeFor(all.extent);
    RequireMemoryFor(all.pointCount);
    auto grid = std::make_unique<PointCellGrid>(all.extent, all.pointCount);

    std::uint64_t read = 0;
    std::uint64_t outside = 0;
    std::uint16_t colourBits = 0;
    const auto report = [&] {
        JqShared::ReportProgress(progress, int(1 + 89 * read / all.pointCount),
                                 "正在直接读取 LAS/LAZ 并建立内存网格索引...");
    };
    report();
    for (std::size_t source = 0; source < m_sources.size(); ++source) {
        StreamLasBlocks(m_sources[source], [&](const Las::PointBlock& block) {
            JqShared::ThrowIfCanceled(canceled, LoadCanceledText);
            for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
                if (const JlasPointRecord p = RecordOf(block, i, source); IsFinite(p)) {
                    grid->Add({p.x, p.y, p.z, p.red, p.green, p.blue, p.intensity, p.sourceIndex,
                               p.classification, p.returnNumber});
                    outside += !all.extents[source].Contains(p.x, p.y);
                    colourBits |= p.red | p.green | p.blue;
                }
                if (++read % 250'000 == 0)
                    report();
            }
        });
    }
    Require(grid->PointCount() > 0, "点云源中没有有限坐标点可以显示。");
    grid->Finish(canceled);

    m_bounds = grid->Bounds();
    m_outsideHeaders = outside;
    if (all.allHaveColour)
        m_colour = colourBits ? Colour::Filled : Colour::Empty;
    m_message = QString("已直接加载 %1 个 LAS/LAZ，共 %2 个有效点。")
                    .arg(m_sources.size())
                    .arg(grid->PointCount())
                    .toStdString() +
                OutsideHeadersText(outside);
    m_grid = std::move(grid);
    JqShared::ReportProgress(progress, 100, m_message);
}

std::uint64_t DirectLasLodStore::PointCount() const
{
    return IsLoaded() ? m_grid->PointCount() : 0;
}

DirectLasQueryResult DirectLasLodStore::QueryRange(const DirectLasQueryRequest& request) const
{
    return Guarded<DirectLasQueryResult>([&]() -> DirectLasQueryResult {
        Require(IsLoaded(), NotLoadedText);
        Require(request.maxPoints > 0, "查询点数上限必须大于 0。");
        const MapExtent range = request.Range();
        if (!range.IsFinite() || !range.HasArea())
            return {.success = true, .message = "查询范围无效。"};
        if (range.Misses(m_bounds.Range()))
            return {.success = true};

        const auto sample = m_grid->SampleOf(range.Intersected(m_bounds.Range()), request);
        if (sample.matched == 0)
            return {.success = true, .message = "查询范围内没有点。"};
        DirectLasQueryResult result{.success = true, .matched = sample.matched};
        result.points.reserve(sample.indices.size());
        for (const std::uint32_t index : sample.indices)
            result.points.push_back(Decoded(m_grid->Point(index), AllHaveColour()));
        return result;
    });
}

DirectLasQueryResult DirectLasLodStore::QueryOverview(std::uint64_t maxPoints) const
{
    if (IsLoaded() && maxPoints == 0)
        return {.message = "总览点数上限必须大于 0。"};
    constexpr double margin = 0.001; // gives even a single point a range
    return QueryRange({m_bounds.minX - margin, m_bounds.maxX + margin, m_bounds.minY - margin,
                       m_bounds.maxY + margin, maxPoints});
}

void DirectLasLodStore::VisitPointsInRange(const MapExtent& range, const PointCloudVisitor& visitor,
                                           const PointCloudBoxFilter& mayMatter) const
{
    if (!visitor || !IsLoaded() || !range.IsFinite())
        return;
    const MapExtent inside = range.Intersected(m_bounds.Range());
    for (const PointCellGrid::Cell* cell : m_grid->CellsIn(inside)) {
        if (mayMatter && !mayMatter(cell->bounds))
            continue;
        for (const std::uint32_t index : m_grid->IndicesOf(*cell))
            if (const auto& point = m_grid->Point(index); inside.Contains(point.x, point.y))
                visitor(Decoded(point, AllHaveColour()));
    }
}

void DirectLasLodStore::VisitPointBlocks(const BlockCallback& callback) const
{
    if (!callback || !IsLoaded())
        return;
    std::vector<PointCloudPackagePoint> batch;
    const auto handOver = [&](std::span<const std::uint32_t> indices) {
        batch.clear();
        for (const std::uint32_t index : indices)
            batch.push_back(Decoded(m_grid->Point(index), AllHaveColour()));
        callback(batch);
    };
    std::vector<std::uint32_t> indices;
    for (const auto& block : m_grid->CellBlocks(BatchSize)) {
        indices.clear();
        for (const PointCellGrid::Cell* cell : block)
            indices.insert(indices.end(), m_grid->IndicesOf(*cell).begin(),
                           m_grid->IndicesOf(*cell).end());
        VisitInBatches(*m_grid, indices, handOver);
    }
}

PointCloudProfileResult
DirectLasLodStore::ExtractProfile(const PointCloudProfileRequest& request,
                                  PointCloudPackageProgressCallback progress,
                                  JqShared::CancelCallback canceled) const
{
    PointCloudProfileResult result = JqAlgorithm::StartProfileResult(request);
    GuardInPlace(result, [&] {
        const JqAlgorithm::ProfileBand band = JqAlgorithm::NormalizeProfileRequest(request);
        Require(IsLoaded(), "点云索引尚未建立。");
        JqShared::ThrowIfCanceled(canceled, ProfileCanceledText);
        if (band.box.Misses(m_bounds.Range())) {
            result.skippedSources = SourceCount();
            result.message = "剖面范围内没有点。";
            return;
        }

        std::vector<PointCloudProfilePoint> points;
        for (const auto* cell : m_grid->CellsIn(band.box.Intersected(m_bounds.Range()))) {
            if (!band.MayTouch(cell->bounds.Range())) {
                ++result.skippedBlocks;
                continue;
            }
            for (const std::uint32_t index : m_grid->IndicesOf(*cell)) {
                if (result.inspectedPoints++ % 4096 == 0)
                    JqShared::ThrowIfCanceled(canceled, ProfileCanceledText);
                AppendProfilePoint(band, m_grid->Point(index), points);
            }
        }
        result.keptPoints = points.size();
        result.points = std::move(points);
        result.message = "已从内存索引提取剖面，保留全部原始精度点，未进行抽稀。";
        ReportProgress(progress, PointCloudPackageProgress::Profiling, 100, result.message);
    });
    return result;
}

} // namespace DeVozIO
