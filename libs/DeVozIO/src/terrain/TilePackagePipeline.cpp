#include "jobs/ParallelInOrder.h"
#include "terrain/ConversionReport.h"
#include "terrain/TemporaryTileFile.h"
#include "terrain/TerrainPackageWriter.h"
#include "terrain/TerrainProfiles.h"
#include "terrain/TerrainSourceSampler.h"
#include "terrain/TerrainTileGrid.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace DeVozIO {

using namespace JqAlgorithm;
using namespace JqDomain;
using Stage = TerrainConversionStage;

namespace {

constexpr std::size_t TilesInRun = 512;
constexpr int FootprintPointsPerEdge = 17;

std::size_t CountRuns(std::size_t tiles)
{
    return (tiles + TilesInRun - 1) / TilesInRun;
}

/// Returns how long the work took, and adds that to the text of its failure.
std::string Timed(auto work)
{
    const Stopwatch clock;
    if (std::string error; !JqShared::Attempt(&error, work))
        ThrowRuntimeError(error + clock.Suffix());
    return clock.Text();
}

/// How far a stage that makes tiles has come.
struct TileProgress {
    Stage stage;
    int firstPercent;
    int percentSpan;
    int total;
    int done = 0;

    int Percent() const { return firstPercent + int(100ll * done / total) * percentSpan / 100; }
};

class TilePackagePipeline {
public:
    explicit TilePackagePipeline(TerrainConversionRun& run)
        : m_run(run), m_request(run.request), m_result(run.result),
          m_source(run.result.sourceInspection)
    {
    }

    void Convert()
    {
        LocateSource();
        PlanLevels();
        BuildFinestLevel();
        m_samplers.clear();
        BuildParentLevels();
        WritePackage();
        Finish();
    }

private:
    void LocateSource()
    {
        m_run.BeginStage(Stage::SpatialReference);
        m_run.Report(15, Stage::SpatialReference, WorkingText);
        m_run.ThrowIfCanceled();
        const std::string opening = Timed([&] { m_samplers.emplace_back(m_request, m_source); });
        m_run.Report(16, Stage::SpatialReference, "前置耗时 | 采样器初始化: " + opening);

        const std::string locating = Timed([&] {
            m_extent = m_samplers.front().Projection().ComputeGeographicExtent(m_source.extent);
        });
        const std::string extent = ExtentText(m_extent);
        const std::string message =
            JoinText("已完成坐标系识别与目标地理范围统一: geographicExtent=", extent,
                     ", mode=", ProjectionTransformModeName(m_request.projectionTransformMode),
                     ", 耗时[采样器初始化]=", opening, ", 耗时[目标地理范围计算]=", locating);
        m_run.CompleteStage(message);
        m_run.Report(18, Stage::SpatialReference,
                     "前置耗时 | 目标地理范围计算: " + locating + " | geographicExtent=" + extent);
        m_run.Report(20, Stage::SpatialReference, message);
        m_run.ThrowIfCanceled();
    }

    void PlanLevels()
    {
        const Stopwatch clock;
        int& recommended = m_source.recommendedMaxLod;
        if (recommended < 0)
            recommended = RecommendMaxLodForExtent(
                m_extent, m_source.rasterWidth, m_source.rasterHeight, m_request.tileSampleCount);
        m_result.minLod = std::max(0, m_request.minLod);
        m_result.maxLod =
            std::max(m_result.minLod, m_request.maxLod < 0 ? recommended : m_request.maxLod);
        const std::string message =
            JoinText("层级范围已确定: minLod=", m_result.minLod, ", maxLod=", m_result.maxLod,
                     ", recommendedMaxLod=", recommended, clock.Suffix());
        m_run.BeginStage(Stage::LevelPlanning);
        m_run.CompleteStage(message);
        m_run.Report(25, Stage::LevelPlanning, message);
        m_run.ThrowIfCanceled();
    }

    /// Row by row, without the tiles that miss the source's outline.
    std::vector<TileKey> ListCandidates(const TileRange& range) const
    {
        const auto ring = m_samplers.front().Projection().BuildFootprintRing(
            m_source.extent, FootprintPointsPerEdge);
        std::vector<TileKey> candidates;
        for (std::int64_t y = range.y0; y <= range.y1; ++y) {
            m_run.ThrowIfCanceled();
            for (std::int64_t x = range.x0; x <= range.x1; ++x)
                if (const TileKey key{m_result.maxLod, int(x), int(y)};
                    TileIntersectsFootprint(TileGeographicBounds(key), ring))
                    candidates.push_back(key);
        }
        return candidates;
    }

    void BuildFinestLevel()
    {
        const Stopwatch clock;
        const auto range = FinestTileRange(m_extent, m_result.maxLod);
        m_run.BeginStage(Stage::FinestLevelTiles, WorkingText, range.has_value());
        Require(range, "目标地理范围无法映射到最高层瓦片范围" + clock.Suffix());
        m_tiles.emplace(m_request.targetPath, m_request.tileSampleCount);

        const std::vector<TileKey> candidates = ListCandidates(*range);
        TileProgress progress{Stage::FinestLevelTiles, 25, 50, int(candidates.size())};
        m_run.Report(25, progress.stage,
                     JoinText("正在生成最高层瓦片: 原始候选=",
                              (range->x1 + 1ll - range->x0) * (range->y1 + 1ll - range->y0),
                              ", 足迹过滤后", progress.total, ", 最高层准备耗时=", clock.Text()),
                     0, progress.total);
        while (m_samplers.size() < ParallelWorkerCount(CountRuns(candidates.size())))
            m_samplers.emplace_back(m_request, m_source, &m_samplers.front());
        MakeTiles(candidates, progress, [&](const TileKey& key, unsigned worker) {
            return m_samplers[worker].SampleTile(key);
        });

        if (m_samplers.front().HasUntaggedHoles())
            m_run.Report(75, progress.stage, UntaggedHolesNote, progress.total, progress.total);

        const int generated = int(m_tiles->Keys().size());
        const std::string message = JoinText(
            "最高层瓦片生成完成: lod=", m_result.maxLod, ", xRange=", range->x0, '-', range->x1,
            ", yRange=", range->y0, '-', range->y1, ", generated=", generated, clock.Suffix());
        m_run.CompleteStage(message, generated > 0);
        m_run.Report(75, progress.stage, message, generated, progress.total);
        m_run.ThrowIfCanceled();
    }

    void BuildParentLevels()
    {
        const std::size_t finest = m_tiles->Keys().size();
        m_run.BeginStage(Stage::ParentLevels, WorkingText, finest > 0);
        Require(finest > 0, "源 tif 在目标范围内没有有效高程");

        TileProgress progress{Stage::ParentLevels, 75, 15, 0};
        std::vector<std::vector<TileKey>> levels;
        for (int level = m_result.maxLod - 1; level >= m_result.minLod; --level) {
            levels.push_back(ParentKeys(levels.empty() ? m_tiles->Keys() : levels.back()));
            progress.total += int(levels.back().size());
        }
        m_run.Report(75, progress.stage,
                     JoinText("开始生成父层金字塔: 预估父瓦片总数≈", progress.total), 0,
                     progress.total);

        const Stopwatch clock;
        std::size_t firstChild = 0;
        for (const std::vector<TileKey>& parents : levels) {
            m_run.ThrowIfCanceled();
            m_run.Report(progress.Percent(), progress.stage,
                         JoinText("正在生成 LOD ", parents.front().level,
                                  " 父层瓦片: 候选=", parents.size()),
                         progress.done, progress.total);
            BuildParentLevel(parents, std::exchange(firstChild, m_tiles->Keys().size()), progress);
        }
        const std::size_t all = m_tiles->Keys().size();
        const std::string message = JoinText("父层金字塔生成完成: generated=", all - finest,
                                             ", totalTiles=", all, clock.Suffix());
        m_run.CompleteStage(message);
        m_run.Report(90, progress.stage, message, progress.total, progress.total);
        m_run.ThrowIfCanceled();
    }

    /// The children are the tiles from number `firstChild` on.
    void BuildParentLevel(const std::vector<TileKey>& parents, std::size_t firstChild,
                          TileProgress& progress)
    {
        std::map<TileKey, std::size_t> children;
        for (std::size_t number = firstChild; number < m_tiles->Keys().size(); ++number)
            children.emplace(m_tiles->Keys()[number], number);
        const auto readChild = [&](const TileKey& key) -> std::optional<SampledTile> {
            const auto found = children.find(key);
            if (found == children.end())
                return {};
            return ReadTile(found->second, "父层瓦片生成失败");
        };
        MakeTiles(parents, progress, [&](const TileKey& key, unsigned) {
            return ComposeParentTile(key, m_request.tileSampleCount, readChild);
        });
    }

    /// Makes runs of tiles on all cores and stores those with data, in the order of the keys.
    void MakeTiles(const std::vector<TileKey>& keys, TileProgress& progress,
                   const std::function<SampledTile(const TileKey&, unsigned worker)>& make)
    {
        const auto keysOf = [&](std::size_t run) {
            const auto rest = std::span(keys).subspan(run * TilesInRun);
            return rest.first(std::min(TilesInRun, rest.size()));
        };
        const std::size_t runs = CountRuns(keys.size());
        std::vector<std::vector<SampledTile>> made(ParallelWorkerCount(runs));
        JqShared::ParallelInOrder(
            runs, made.size(),
            [&](std::size_t run, unsigned worker) {
                made[worker].clear();
                for (const TileKey& key : keysOf(run)) {
                    m_run.ThrowIfCanceled("处理失败");
                    if (SampledTile tile = make(key, worker); tile.hasData)
                        made[worker].push_back(std::move(tile));
                }
            },
            [&](std::size_t run, unsigned worker) {
                m_tiles->Append(made[worker]);
                progress.done += int(keysOf(run).size());
                m_run.Report(progress.Percent(), progress.stage, {}, progress.done, progress.total);
            });
    }

    SampledTile ReadTile(std::size_t number, const char* failure) const
    {
        auto tile = m_tiles->Read(number);
        Require(tile, failure);
        return std::move(*tile);
    }

    void WritePackage()
    {
        const Stopwatch clock;
        m_run.BeginStage(Stage::PackageWriting);
        m_run.Report(90, Stage::PackageWriting, WorkingText);
        m_run.ThrowIfCanceled();
        TifToJqtConversionRequest package = m_request;
        package.minLod = m_result.minLod;
        package.maxLod = m_result.maxLod;
        const std::size_t count = m_tiles->Keys().size();
        WriteTerrainPackage(
            package, m_extent,
            {count, [&](std::size_t number) { return ReadTile(number, "临时文件读取瓦片失败"); }},
            [&](std::size_t done, std::size_t total, const std::string& text) {
                m_run.Report(90 + int(done * 8 / total), Stage::PackageWriting, text, int(done),
                             int(total));
            },
            m_run.canceled);
        const std::string message = JoinText("jqt 写包完成: ", TileCountText(),
                                             ", output=", m_request.targetPath, clock.Suffix());
        m_run.CompleteStage(message);
        m_run.Report(98, Stage::PackageWriting, message);
    }

    /// The target has been replaced, so a cancel comes too late here.
    void Finish()
    {
        const Stopwatch clock;
        m_run.Report(99, Stage::Report, WorkingText);
        m_result.message = JoinText(
            "tif->jqt 转换完成：source=", m_request.sourceTifPath,
            ", target=", m_request.targetPath, ", tileSampleCount=", m_request.tileSampleCount,
            ", minLod=", m_result.minLod, ", maxLod=", m_result.maxLod,
            ", transformMode=", ProjectionTransformModeName(m_request.projectionTransformMode),
            ", ", TileCountText(), ", compression=", CompressionName(m_request.compression),
            m_run.Succeed());
        if (m_run.WriteReport())
            m_run.CompleteStage("已输出转换报告，耗时=" + clock.Text());
        m_run.Report(100, Stage::Report, m_result.message);
    }

    std::string TileCountText() const
    {
        const std::size_t count = m_tiles->Keys().size();
        return JoinText("tileCount=", count, ", generatedTileCount=", count);
    }

    TerrainConversionRun& m_run;
    const TifToJqtConversionRequest& m_request;
    TifToJqtConversionResult& m_result;
    TifSourceInspectionResult& m_source;
    std::deque<TerrainSourceSampler> m_samplers; // one a worker
    GeoBounds m_extent;                          // degrees
    std::optional<TemporaryTileFile> m_tiles;
};

} // namespace

void ConvertToTilePackage(TerrainConversionRun& run)
try {
    TilePackagePipeline(run).Convert();
} catch (const JqShared::Canceled& stop) {
    run.Stop(stop.what());
} catch (...) {
    run.FailWithReport(JqShared::CurrentErrorText());
}

} // namespace DeVozIO
