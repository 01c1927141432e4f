#include "raster/GridHeightTransformer.h"
#include "raster/RasterOutputs.h"
#include "raster/T47Warp.h"

namespace DeVozIO {
namespace {

GDALDataType CellType(const RasterTransformRun& run)
{
    return run.source->GetRasterBand(1)->GetRasterDataType();
}

RowSource OutputGridRows(const RasterTransformRun& run, GDALDataType type, const char* readFailure)
{
    if (run.placement.NeedsWarp())
        return WarpToTargetGrid(run, type);
    return DatasetRows(*run.source, run.source->GetRasterCount(), type, readFailure);
}

/// The heights travel as doubles: a float would change them, and the nodata value with them.
RowSource TransformedHeights(const RasterTransformRun& run)
{
    const RasterPlacement& placement = run.placement;
    const JqAlgorithm::GridHeightTransformer transformer(
        *placement.chain, placement.NeedsWarp() ? placement.output : placement.source);
    std::vector<std::optional<double>> noData;
    for (GDALRasterBand* band : run.source->GetBands())
        noData.push_back(StoredNoData(*band));

    return [=, read = OutputGridRows(run, GDT_Float64, "读取 DEM 数据失败"), type = CellType(run),
            width = run.source->GetRasterXSize(),
            heights = std::vector<double>()](int top, int rows, void* cells) mutable {
        const std::size_t bandCells = std::size_t(width) * rows;
        heights.resize(bandCells * noData.size());
        read(top, rows, heights.data());
        for (std::size_t band = 0; band < noData.size(); ++band)
            transformer.TransformRows({&heights[band * bandCells], bandCells}, width, top,
                                      noData[band]);
        GDALCopyWords64(heights.data(), GDT_Float64, sizeof(double), cells, type,
                        GDALGetDataTypeSizeBytes(type), heights.size());
    };
}

int StartCountingBlocks(RasterTransformRun& run, const char* message)
{
    const int total = CountBlocks(*run.source, run.source->GetRasterYSize());
    run.result.totalBlocks = total;
    run.ReportProgress(10, "create", message, 0, total);
    return total;
}

} // namespace

void WriteOrthophoto(RasterTransformRun& run, const QString& path)
{
    const RowSource pixels = OutputGridRows(run, CellType(run), "读取 DOM 数据失败");
    GeoTiffWriter writer(run, path, run.source->GetRasterCount(), CellType(run),
                         {"无法创建输出文件", "无法设置输出文件的地理参考", "写入 DOM 数据失败"});
    writer.CopyBandProperties();
    const int total = StartCountingBlocks(run, "开始逐块拷贝");
    const auto warping = run.StepProgress(10, 95, "warp", WarpProgressText);
    int& done = run.result.processedBlocks;
    writer.WriteRows(pixels, [&](int rows) {
        if (run.placement.NeedsWarp())
            warping.onProgress(double(rows) / run.source->GetRasterYSize());
        while (done < CountBlocks(*run.source, rows))
            if (++done % 64 == 0 && !run.placement.NeedsWarp())
                run.ReportProgress(10 + 85 * done / total, "copy", "逐块拷贝中", done, total);
    });
    writer.Close();
}

void WriteElevation(RasterTransformRun& run, const QString& path)
{
    const RowSource heights = TransformedHeights(run);
    GeoTiffWriter writer(run, path, run.source->GetRasterCount(), CellType(run),
                         {"无法创建输出文件", "无法设置 DEM 输出的地理参考", "写入 DEM 数据失败"});
    Require(writer.CopyBandProperties(), "无法保留 DEM 无效值标记");
    const int total = StartCountingBlocks(run, "已创建输出文件");
    int& done = run.result.processedBlocks;
    writer.WriteRows(heights, [&](int rows) {
        while (done < CountBlocks(*run.source, rows)) {
            ++done;
            const QString text = QString("正在处理第 %1 / %2 个数据块").arg(done).arg(total);
            run.ReportProgress(15 + 80 * done / total, "process", text.toStdString(), done, total);
        }
    });
    writer.Close();
}

} // namespace DeVozIO
