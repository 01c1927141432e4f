#include "raster/ElevationCoding.h"
#include "terrain/PlanarDsmWriter.h"
#include "terrain/TerrainProfiles.h"

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr char DisplayStorage[] = "display-int16-scaled";
constexpr int StripRows = 256;
constexpr std::int16_t NoDataCount = -32768;
constexpr PlanarDsmTexts DisplayTexts{
    .note = "平面 DSM 轻量显示档保留源投影与覆盖范围，不执行经纬度转换",
    .writing = "正在生成 2 倍水平采样间距的厘米级量化显示层...",
    .badSource = "平面 DSM 轻量显示转换失败：源文件必须是可读的单波段栅格",
    .writeFailed = "平面 DSM 轻量显示转换失败：重采样或量化写入失败",
    .canceled = "平面 DSM 轻量显示转换已取消",
    .overviewsFailed = "平面 DSM 轻量显示转换失败：显示概览生成失败",
    .overviewsBuilt = "轻量显示概览已生成",
    .noOverviews = "栅格尺寸无需生成额外显示概览",
    .verified = "平面 DSM 轻量显示 JDEM 元数据校验通过",
    .notVerified = "平面 DSM 轻量显示 JDEM 校验失败",
    .mismatch = "平面 DSM 轻量显示 JDEM 的宽高、类型或档位元数据不正确",
    .notReplaced = "平面 DSM 轻量显示 JDEM 换入正式路径失败",
    .reported = "已输出平面 DSM 轻量显示转换报告",
};

void RequireOfGdal(bool done, const std::string& failure)
{
    Require(done, JqGdal::WithGdalReason(failure, ": "));
}

class DisplayDsm {
public:
    explicit DisplayDsm(TerrainConversionRun& run)
        : m_run(run), m_writer(run, DisplayTexts), m_band(*m_writer.Source().GetRasterBand(1)),
          m_width((m_band.GetXSize() + 1) / 2), m_height((m_band.GetYSize() + 1) / 2),
          m_coding(ReadElevationCoding(m_band))
    {
    }

    void Convert()
    {
        const GeoTransform placement = HalvedPlacement();
        ChooseSteps();
        GDALRasterBand& target = CreateTarget(placement);
        for (int top = 0; top < m_height; top += StripRows) {
            const int rows = std::min(StripRows, m_height - top);
            auto counts = ReadStrip(top, rows);
            m_writer.Check(target.RasterIO(GF_Write, 0, top, m_width, rows, counts.data(), m_width,
                                           rows, GDT_Int16, 0, 0, nullptr) == CE_None,
                           DisplayTexts.writeFailed);
            m_run.Report(15 + int(60ll * (top + rows) / m_height),
                         TerrainConversionStage::FinestLevelTiles);
        }
        m_writer.FinishMainLayer(
            "轻量显示主层已生成：水平采样间距扩大 2 倍，高程采用 Int16 Scale/Offset");
        const int overviews = m_writer.BuildOverviews("正在生成轻量显示概览...", "2");
        m_writer.Commit([&](GDALDataset& written) {
            return IsPlanarDsm(written, m_width, m_height, GDT_Int16, PlanarDisplayProfile,
                               DisplayStorage);
        });
        m_writer.Finish(JoinText("平面 DSM 轻量显示 JDEM 转换完成：主层=", m_width, 'x', m_height,
                                 "，高程量化步长=", m_step, " 米，内部概览数="),
                        overviews);
    }

private:
    double RowRatio() const { return double(m_band.GetYSize()) / m_height; }

    GeoTransform HalvedPlacement() const
    {
        GeoTransform g;
        Require(m_writer.Source().GetGeoTransform(g.data()) == CE_None,
                "平面 DSM 轻量显示转换失败：源栅格尺寸或 GeoTransform 无效");
        const double across = double(m_band.GetXSize()) / m_width, down = RowRatio();
        return {g[0], g[1] * across, g[2] * down, g[3], g[4] * across, g[5] * down};
    }

    /// GDAL's own search for the range can't be cancelled.
    void ChooseSteps()
    {
        constexpr char NoRange[] = "平面 DSM 轻量显示转换失败：无法统计有效高程范围";
        const int width = m_band.GetXSize(), height = m_band.GetYSize();
        float low = INFINITY, high = -INFINITY, untaggedHole = 0;
        std::vector<float> values;
        for (int top = 0; top < height; top += StripRows) {
            const int rows = std::min(StripRows, height - top);
            values.resize(std::size_t(width) * rows);
            m_writer.Check(m_band.RasterIO(GF_Read, 0, top, width, rows, values.data(), width, rows,
                                           GDT_Float32, 0, 0, nullptr) == CE_None,
                           NoRange);
            for (const float value : values) {
                if (m_coding.isHeight(value)) {
                    low = std::min(low, value);
                    high = std::max(high, value);
                } else if (m_coding.isUntaggedHole(value)) {
                    untaggedHole = value;
                }
            }
        }
        Require(low <= high, NoRange);
        if (untaggedHole != 0) {
            m_writer.TagHoles(untaggedHole);
            m_heights = m_writer.Source().GetRasterBand(1);
        }
        m_step = std::max(std::abs((double(high) - low) * m_coding.scale) / 65534, 0.01);
        m_middle = (double(high) + low) / 2 * m_coding.scale + m_coding.offset;
    }

    GDALRasterBand& CreateTarget(GeoTransform placement)
    {
        CPLStringList options = PlanarDsmWriter::CreationOptions("2");
        options.AddString("BIGTIFF=YES").AddString("SPARSE_OK=YES");
        GDALDataset* target = m_writer.Adopt(GDALDataset::FromHandle(
            GDALCreate(GDALGetDriverByName("GTiff"), m_writer.TemporaryPath().c_str(), m_width,
                       m_height, 1, GDT_Int16, options.List())));
        RequireOfGdal(target, "平面 DSM 轻量显示转换失败：无法创建目标分块栅格");
        RequireOfGdal(target->SetGeoTransform(placement.data()) == CE_None,
                      "平面 DSM 轻量显示转换失败：无法写入目标 GeoTransform");
        RequireOfGdal(target->SetSpatialRef(m_writer.Source().GetSpatialRef()) == CE_None,
                      "平面 DSM 轻量显示转换失败：无法写入目标投影");
        MarkAsPlanarDsm(*target, PlanarDisplayProfile, DisplayStorage);
        target->SetMetadataItem("JQT_HORIZONTAL_DECIMATION", "2");
        target->SetMetadataItem("JQT_ANALYSIS_LOSSLESS", "NO");
        GDALRasterBand& band = *target->GetRasterBand(1);
        band.SetScale(m_step);
        band.SetOffset(m_middle);
        band.SetNoDataValue(NoDataCount);
        return band;
    }

    void ReadHalved(GDALRasterBand& band, int top, int rows, GDALRIOResampleAlg resampling,
                    GDALDataType type, void* cells) const
    {
        const int width = band.GetXSize(), height = band.GetYSize();
        GDALRasterIOExtraArg window;
        INIT_RASTERIO_EXTRA_ARG(window);
        window.eResampleAlg = resampling;
        window.bFloatingPointWindowValidity = true;
        window.dfXOff = 0;
        window.dfXSize = width;
        window.dfYOff = top * RowRatio();
        window.dfYSize = rows * RowRatio();
        const int first = std::min(int(window.dfYOff), height - 1);
        const int end =
            std::clamp(int(std::ceil(window.dfYOff + window.dfYSize)), first + 1, height);
        m_writer.Check(band.RasterIO(GF_Read, 0, first, width, end - first, cells, m_width, rows,
                                     type, 0, 0, &window) == CE_None,
                       DisplayTexts.writeFailed);
    }

    std::vector<std::int16_t> ReadStrip(int top, int rows) const
    {
        const std::size_t size = std::size_t(m_width) * rows;
        std::vector<float> values(size);
        std::vector<std::uint8_t> mask(size, 255);
        ReadHalved(*m_heights, top, rows, GRIORA_Average, GDT_Float32, values.data());
        if (!(m_heights->GetMaskFlags() & GMF_ALL_VALID))
            ReadHalved(*m_heights->GetMaskBand(), top, rows, GRIORA_NearestNeighbour, GDT_Byte,
                       mask.data());

        std::vector<std::int16_t> counts(size, NoDataCount);
        for (std::size_t i = 0; i < size; ++i)
            if (mask[i] != 0 && m_coding.isHeight(values[i]))
                counts[i] = std::int16_t(std::lround(std::clamp(
                    (m_coding.height(values[i]) - m_middle) / m_step, -32767.0, 32767.0)));
        return counts;
    }

    TerrainConversionRun& m_run;
    PlanarDsmWriter m_writer;
    GDALRasterBand& m_band;
    int m_width; // of the result
    int m_height;
    const ElevationCoding m_coding; // of the source
    GDALRasterBand* m_heights = &m_band;
    double m_step = 0; // a stored count means count * step + middle
    double m_middle = 0;
};

} // namespace

void ConvertToDisplayDsm(TerrainConversionRun& run)
try {
    DisplayDsm(run).Convert();
} catch (...) {
    run.Stop(JqShared::CurrentErrorText());
}

} // namespace DeVozIO
