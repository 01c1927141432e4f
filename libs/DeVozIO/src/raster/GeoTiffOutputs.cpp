#include "raster/ElevationCoding.h"
#include "raster/GridHeightTransformer.h"
#include "raster/RasterOutputs.h"
#include "raster/T47Warp.h"
#include "raster/UntaggedHoles.h"

#include <gdal_utils.h>

namespace DeVozIO {
namespace {

GDALDataType CellType(const RasterTransformRun& run)
{
    return run.source->GetRasterBand(1)->GetRasterDataType();
}

RowSource OutputGridRows(const RasterTransformRun& run, GDALDataType type, const char* readFailure)
{
    if (run.placement.NeedsWarp())
        return WarpToTargetGrid(*run.source, run.placement, type);
    return DatasetRows(*run.source, run.source->GetRasterCount(), type, readFailure);
}

/// Whole numbers would round or cut off what the fit adds.
GDALDataType HeightType(const RasterTransformRun& run)
{
    const GDALDataType type = CellType(run);
    if (GDALDataTypeIsFloating(type))
        return type;
    return GDALGetDataTypeSizeBytes(type) <= 2 ? GDT_Float32 : GDT_Float64;
}

/// Turns a band's numbers into metres and back.
class HeightUnits {
public:
    explicit HeightUnits(GDALRasterBand& band)
        : m_coding(ReadElevationCoding(band)), m_noData(StoredNoData(band)),
          m_holesAsNan(m_noData && !GDALDataTypeIsFloating(band.GetRasterDataType()))
    {
    }

    std::optional<double> NoDataHeight() const
    {
        if (m_holesAsNan)
            return NAN;
        return m_noData ? std::optional(m_coding.height(*m_noData)) : m_noData;
    }
    bool InMetres() const { return m_coding.scale == 1 && m_coding.offset == 0 && !m_holesAsNan; }
    void ToMetres(std::span<double> cells) const
    {
        for (double& cell : cells)
            cell = m_holesAsNan && cell == *m_noData ? NAN : m_coding.height(cell);
    }
    void FromMetres(std::span<double> cells) const
    {
        const auto hole = NoDataHeight();
        for (double& cell : cells) {
            if (hole && (cell == *hole || (m_holesAsNan && std::isnan(cell)))) {
                cell = *m_noData;
                continue;
            }
            cell = m_coding.stored(cell);
            if (m_holesAsNan && cell == *m_noData)
                cell += 0.0001 / m_coding.scale;
        }
    }

private:
    ElevationCoding m_coding;
    std::optional<double> m_noData; // a number
    /// A shift can turn all heights of one whole number into the one that means missing.
    bool m_holesAsNan;
};

/// No colour is below 0.
bool HoldsHeights(const RasterTransformRun& run)
{
    return run.source->GetRasterCount() == 1 && GDALDataTypeIsSigned(CellType(run));
}

/// The heights travel as doubles: a float would change them, and the nodata value with them.
RowSource TransformedHeights(const RasterTransformRun& run)
{
    const RasterPlacement& placement = run.placement;
    const JqAlgorithm::GridHeightTransformer transformer(
        *placement.chain, placement.NeedsWarp() ? placement.output : placement.source);
    std::vector<HeightUnits> units;
    for (GDALRasterBand* band : run.source->GetBands())
        if (band->GetColorInterpretation() != GCI_AlphaBand) // the last, which tells holes
            units.emplace_back(*band);

    return [=, read = OutputGridRows(run, GDT_Float64, "读取 DEM 数据失败"), type = HeightType(run),
            width = run.source->GetRasterXSize(), bands = run.source->GetRasterCount(),
            heights = std::vector<double>()](int top, int rows, void* cells) mutable {
        const std::size_t bandCells = std::size_t(width) * rows;
        heights.resize(bandCells * bands);
        read(top, rows, heights.data());
        for (std::size_t band = 0; band < units.size(); ++band) {
            const std::span cellsOfBand(&heights[band * bandCells], bandCells);
            if (!units[band].InMetres())
                units[band].ToMetres(cellsOfBand);
            transformer.TransformRows(cellsOfBand, width, top, units[band].NoDataHeight());
            if (!units[band].InMetres())
                units[band].FromMetres(cellsOfBand);
        }
        GDALCopyWords64(heights.data(), GDT_Float64, sizeof(double), cells, type,
                        GDALGetDataTypeSizeBytes(type), heights.size());
    };
}

/// Carries the mask of a whole raster, such as the collar of a mosaic, into a GeoTIFF.
class MaskCopy {
public:
    /// Before any pixel is written, since the mask needs a place in the file's head.
    MaskCopy(const RasterTransformRun& run, GeoTiffWriter& writer) : m_run(run), m_writer(writer)
    {
        if (run.source->GetRasterBand(1)->GetMaskFlags() != GMF_PER_DATASET)
            return;
        m_source = MaskAsRaster(*run.source);
        const CPLConfigOptionSetter inside("GDAL_TIFF_INTERNAL_MASK", "YES", false);
        Require(m_source && writer.dataset().CreateMaskBand(GMF_PER_DATASET) == CE_None,
                "无法保留影像掩膜");
    }

    void Write() const
    {
        if (!m_source)
            return;
        GDALRasterBand& mask = *m_writer.dataset().GetRasterBand(1)->GetMaskBand();
        const int width = mask.GetXSize(), height = mask.GetYSize();
        const RowSource read = m_run.placement.NeedsWarp()
                                   ? WarpToTargetGrid(*m_source, m_run.placement, GDT_Byte)
                                   : DatasetRows(*m_source, 1, GDT_Byte, "读取影像掩膜失败");
        constexpr int step = 1024;
        std::vector<std::uint8_t> cells(std::size_t(width) * step);
        for (int top = 0; top < height; top += step) {
            m_run.ThrowIfCanceled();
            const int rows = std::min(step, height - top);
            read(top, rows, cells.data());
            for (std::uint8_t& cell : cells)
                cell = cell >= 128 ? 255 : 0; // the resampled edge
            Require(mask.RasterIO(GF_Write, 0, top, width, rows, cells.data(), width, rows,
                                  GDT_Byte, 0, 0) == CE_None,
                    "写入影像掩膜失败");
        }
    }

private:
    static JqGdal::Dataset MaskAsRaster(GDALDataset& source)
    {
        CPLStringList arguments(CSLTokenizeString("-of VRT -b mask"));
        const std::unique_ptr<GDALTranslateOptions, void (*)(GDALTranslateOptions*)> options(
            GDALTranslateOptionsNew(arguments.List(), nullptr), GDALTranslateOptionsFree);
        return JqGdal::Dataset(
            GDALDataset::FromHandle(GDALTranslate("", &source, options.get(), nullptr)));
    }

    const RasterTransformRun& m_run;
    GeoTiffWriter& m_writer;
    JqGdal::Dataset m_source;
};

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
    if (run.placement.NeedsWarp() && HoldsHeights(run))
        TagHoles(run, CellType(run));
    const RowSource pixels = OutputGridRows(run, CellType(run), "读取 DOM 数据失败");
    GeoTiffWriter writer(run, path, run.source->GetRasterCount(), CellType(run),
                         {"无法创建输出文件", "无法设置输出文件的地理参考", "写入 DOM 数据失败"});
    writer.CopyBandProperties();
    const MaskCopy mask(run, writer);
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
    mask.Write();
    writer.Close();
}

void WriteElevation(RasterTransformRun& run, const QString& path)
{
    TagHoles(run, HeightType(run));
    const RowSource heights = TransformedHeights(run);
    GeoTiffWriter writer(run, path, run.source->GetRasterCount(), HeightType(run),
                         {"无法创建输出文件", "无法设置 DEM 输出的地理参考", "写入 DEM 数据失败"});
    Require(writer.CopyBandProperties(), "无法保留 DEM 无效值标记");
    const MaskCopy mask(run, writer);
    const int total = StartCountingBlocks(run, "已创建输出文件");
    int& done = run.result.processedBlocks;
    writer.WriteRows(heights, [&](int rows) {
        while (done < CountBlocks(*run.source, rows)) {
            ++done;
            const QString text = QString("正在处理第 %1 / %2 个数据块").arg(done).arg(total);
            run.ReportProgress(15 + 80 * done / total, "process", text.toStdString(), done, total);
        }
    });
    mask.Write();
    writer.Close();
}

} // namespace DeVozIO
