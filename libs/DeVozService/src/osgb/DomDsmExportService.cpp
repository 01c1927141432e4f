#include "osgb/DomDsmExportService.h"

#include "jobs/ParallelFor.h"
#include "osgb/OsgbMeshReader.h"
#include "osgb/SurfaceProductFiles.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QDir>

namespace DeVozService {
namespace {

using namespace DeVozIO;
using namespace JqAlgorithm;
using namespace JqDomain;

struct ExportTileBounds {
    std::string path;
    MapExtent extent;
};

QString DiagnosticLine(std::size_t index, const std::string& path, const OsgbTileContent& tile)
{
    QStringList names;
    for (const std::string& name : tile.childFiles)
        names << ToQString(name);
    const QString references =
        names.isEmpty() ? "(无引用)"
                        : names.mid(0, 5).join(", ") +
                              (names.size() > 5 ? QString("...共%1个").arg(names.size()) : "");
    return QString("诊断[%1]：%2  中间=%3  引用=[%4]")
        .arg(QString::number(index), QFileInfo(ToQString(path)).fileName(),
             tile.intermediate ? "是" : "否", references);
}

class ExportRun {
public:
    ExportRun(const DomDsmExportRequest& request, const OsgbRunListener& listener,
              const JqShared::CancelCallback& canceled, DomDsmExportResult& result)
        : m_request(request), m_listener(listener), m_canceled(canceled), m_result(result)
    {
    }

    /// False when the model has no triangle.
    bool ScanTiles()
    {
        const auto& paths = m_request.dataset.osgbFiles;
        ReadInOrder(paths, [&](std::size_t index, const OsgbTileContent& tile) {
            TakeTile(index, tile);
            m_listener.Progress((index + 1) * 50 / paths.size());
            if (index == 0 || (index + 1) % 100 == 0)
                Log(QString("扫描 %1/%2，加载=%3，叶子=%4，跳过=%5，三角形=%6")
                        .arg(index + 1)
                        .arg(paths.size())
                        .arg(m_loaded)
                        .arg(m_leaves)
                        .arg(m_loaded - m_leaves)
                        .arg(m_triangles));
        });
        if (m_coarse > 0)
            Log(QString("有 %1 个瓦片的下一级全部不在，这些位置采用较粗的一级").arg(m_coarse));
        if (!m_tiles.empty())
            Log(QString("有几何瓦片：%1，加载总计：%2").arg(m_tiles.size()).arg(m_loaded));
        return !m_tiles.empty();
    }

    void WriteProducts()
    {
        Log(QString("输出范围：东 %1 ~ %2，北 %3 ~ %4")
                .arg(FixedText(m_extent.minX, 1), FixedText(m_extent.maxX, 1),
                     FixedText(m_extent.minY, 1), FixedText(m_extent.maxY, 1)));
        const ExportGrid grid = GridCovering(m_extent, m_request.resolution);
        m_result.columns = grid.columns;
        m_result.rows = grid.rows;
        Log(QString("输出格网：%1 × %2 像素").arg(grid.columns).arg(grid.rows));
        QDir().mkpath(ToQString(m_request.outputDirectory));
        if (HasDsm(m_request.outputKind))
            Stage("DSM 写出失败", [&] { WriteDsm(grid); });
        if (HasDom(m_request.outputKind))
            Stage("DOM 写出失败", [&] { WriteDom(grid); });
        if (HasPoints(m_request.outputKind))
            Stage("LAS 文件写入失败", [&] { WriteLas(); });
    }

private:
    /// Reads on all cores; `take(index, tile)` runs on this thread.
    template <class Take>
    void ReadInOrder(const std::vector<std::string>& paths, const Take& take) const
    {
        const unsigned threads = JqShared::HardwareThreads();
        for (std::size_t first = 0; first < paths.size(); first += 2 * threads) {
            std::vector<OsgbTileContent> tiles(
                std::min<std::size_t>(2 * threads, paths.size() - first));
            JqShared::ParallelFor(tiles.size(), threads, [&](std::size_t i, unsigned) {
                tiles[i] = ReadOsgbTile(paths[first + i], m_request.dataset.origin);
            });
            for (std::size_t i = 0; i < tiles.size(); ++i) {
                JqShared::ThrowIfCanceled(m_canceled);
                take(first + i, tiles[i]);
            }
        }
    }

    void TakeTile(std::size_t index, const OsgbTileContent& tile)
    {
        const std::string& path = m_request.dataset.osgbFiles[index];
        if (!tile.loaded) {
            ++m_result.lostTileCount;
            return m_listener.Error("加载失败：" + path);
        }
        ++m_loaded;
        m_leaves += !tile.intermediate;
        m_coarse += !tile.intermediate && !tile.childFiles.empty();
        m_result.lostTileCount += tile.missingFiles.size();
        for (const std::string& missing : tile.missingFiles)
            m_listener.Error("瓦片缺失，成果在该处有空洞：" + missing);
        if (index < 5)
            Log(DiagnosticLine(index, path, tile));
        if (tile.mesh.triangles.empty())
            return;
        m_triangles += tile.mesh.triangles.size();
        m_tiles.push_back({path, ExtentOf(tile.mesh)});
        m_extent =
            m_tiles.size() == 1 ? m_tiles.back().extent : m_extent.United(m_tiles.back().extent);
        if (HasPoints(m_request.outputKind) && m_request.pointMode == PointMode::AllVertices)
            m_vertices.Add(tile.mesh);
    }

    /// Reads the tiles of each strip again; `done(sampler, number, count, tiles)` follows each.
    template <class Sampler, class Done>
    void Sample(const ExportGrid& grid, const Done& done) const
    {
        const auto strips = SplitIntoStrips(grid);
        for (std::size_t number = 1; const GridStrip& strip : strips) {
            JqShared::ThrowIfCanceled(m_canceled);
            std::vector<std::string> paths;
            for (const ExportTileBounds& tile : m_tiles)
                if (strip.Meets(tile.extent))
                    paths.push_back(tile.path);
            Sampler sampler(strip);
            ReadInOrder(paths, [&](std::size_t index, const OsgbTileContent& tile) {
                Require(tile.loaded, "加载失败：" + paths[index]);
                sampler.Add(tile.mesh);
                m_listener.Progress(55 + 40 * (number - 1 + (index + 1.0) / paths.size()) /
                                             strips.size());
            });
            done(sampler, number++, strips.size(), paths.size());
        }
    }

    void WriteDsm(const ExportGrid& grid)
    {
        SurfaceRasterFile file(PathOf("dsm.tif"), SurfaceRasterFile::Heights, grid,
                               m_request.dataset.srs);
        Sample<HeightSampler>(grid, [&](const HeightSampler& cells, auto...) {
            file.Write(cells.strip, cells.heights.data());
        });
        file.Commit();
        m_listener.Log("DSM 已写出：" + (m_result.dsmPath = PathOf("dsm.tif")));
    }

    void WriteDom(const ExportGrid& grid)
    {
        SurfaceRasterFile file(PathOf("dom.tif"), SurfaceRasterFile::Colours, grid,
                               m_request.dataset.srs);
        Sample<ColourSampler>(
            grid, [&](const ColourSampler& cells, auto number, auto count, auto tiles) {
                file.Write(cells.strip, cells.colours.data());
                Log(QString("DOM 条带 %1/%2，重加载瓦片=%3").arg(number).arg(count).arg(tiles));
            });
        file.Commit();
        m_listener.Log("DOM 已写出：" + (m_result.domPath = PathOf("dom.tif")));
    }

    std::vector<DedupedVertex> MakePoints()
    {
        std::vector<DedupedVertex> points = std::exchange(m_vertices, {}).points;
        if (m_request.pointMode == PointMode::AllVertices) {
            Log(QString("点云去重完成：%1 点（原始三角形顶点 %2）")
                    .arg(points.size())
                    .arg(3 * m_triangles));
            return points;
        }
        Log(QString("正在按 %1 米间距采样点云...").arg(FixedText(m_request.pointSpacing, 2)));
        Sample<SpacedPointSampler>(
            GridCovering(m_extent, m_request.pointSpacing),
            [&](const SpacedPointSampler& cells, auto...) { cells.AppendPoints(points); });
        Log(QString("点云规则采样完成：%1 点").arg(points.size()));
        return points;
    }

    void WriteLas()
    {
        const auto points = MakePoints();
        Require(!points.empty(), "没有可写出的点");
        JqShared::ThrowIfCanceled(m_canceled);
        m_listener.Progress(95);
        Log("正在写入 LAS 1.2 文件...");
        WriteLas12File(PathOf("output.las"), points, m_request.dataset.srs);
        m_result.lasPath = PathOf("output.las");
        m_result.lasPointCount = points.size();
        m_listener.Log("LAS 已写出：" + m_result.lasPath + "（" + std::to_string(points.size()) +
                       " 点）");
    }

    /// Puts the product's name before the reason of a failure.
    template <class Work>
    void Stage(const std::string& failure, const Work& work) const
    {
        try {
            work();
        } catch (const JqShared::Canceled&) {
            throw;
        } catch (...) {
            ThrowRuntimeError(failure + "：" + JqShared::CurrentErrorText());
        }
    }

    std::string PathOf(const char* name) const
    {
        return QDir(ToQString(m_request.outputDirectory)).filePath(name).toStdString();
    }
    void Log(const QString& line) const { m_listener.Log(line.toStdString()); }

    const DomDsmExportRequest& m_request;
    const OsgbRunListener& m_listener;
    const JqShared::CancelCallback& m_canceled;
    DomDsmExportResult& m_result;
    std::vector<ExportTileBounds> m_tiles; // the finest that have triangles
    MapExtent m_extent;
    VertexDeduper m_vertices;
    std::size_t m_loaded = 0;
    std::size_t m_leaves = 0;
    std::size_t m_coarse = 0; // leaves that name finer tiles
    std::size_t m_triangles = 0;
};

} // namespace

DomDsmExportResult DomDsmExportService::Export(const DomDsmExportRequest& request,
                                               const OsgbRunListener& listener,
                                               const JqShared::CancelCallback& canceled)
{
    DomDsmExportResult result{.resolution = request.resolution,
                              .message = "输入目录中未找到可转换的 OSGB 三角形数据"};
    try {
        ExportRun run(request, listener, canceled, result);
        if (run.ScanTiles()) {
            run.WriteProducts();
            result.message = "转换完成";
            result.success = true;
        }
    } catch (const JqShared::Canceled&) {
        result.message = "用户取消";
        result.canceled = true;
    } catch (...) {
        listener.Log(JqShared::CurrentErrorText());
        result.message = "写出失败";
    }
    return result;
}

QStringList DomDsmExportService::FindReplacedFiles(const DomDsmExportRequest& request)
{
    const OutputKind kind = request.outputKind;
    QStringList names;
    if (HasDsm(kind))
        names << QStringList{"dsm.tif", "dsm.prj", "dsm.tfw"};
    if (HasDom(kind))
        names << QStringList{"dom.tif", "dom.prj", "dom.tfw"};
    if (HasPoints(kind))
        names << "output.las";
    QStringList found;
    for (const QString& name : names)
        if (const QFileInfo file(QDir(ToQString(request.outputDirectory)), name); file.exists())
            found << file.filePath();
    return found;
}

} // namespace DeVozService
