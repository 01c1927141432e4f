#include "files/AtomicFile.h"
#include "raster/RasterOutputs.h"
#include "raster/T47Warp.h"

#include <gdal_alg.h>
#include <gdal_utils.h>

namespace DeVozIO {

using JqGdal::Dataset;
using JqGdal::GdalProgressAdapter;

namespace {

constexpr char PngDataFailed[] = "生成 8 位单通道 PNG 数据失败";
constexpr char PngFailed[] = "无法创建 PNG 输出文件";
constexpr char JpegFailed[] = "无法创建 JPEG 输出文件";
constexpr char PaletteProgressText[] = "正在转换为 8 位单通道影像";
constexpr char WriteProgressText[] = "正在写出输出文件";

/// A free name beside the output, where there is room for a raster. What GDAL writes under it
/// goes with the object.
class ScratchRaster {
public:
    ScratchRaster(const QString& outputPath, const char* failure)
        : m_path(JqIO::MakeTemporarySiblingPath(outputPath + ".tif"))
    {
        Require(QFile(m_path).open(QFile::WriteOnly | QFile::NewOnly), failure);
    }
    ~ScratchRaster()
    {
        QFile::remove(m_path);
        QFile::remove(m_path + ".aux.xml");
    }
    Q_DISABLE_COPY_MOVE(ScratchRaster)

    const QString& path() const { return m_path; }
    Dataset Open(const char* failure) const
    {
        Dataset dataset = JqGdal::OpenRaster(m_path.toStdString());
        Require(dataset, failure);
        return dataset;
    }

private:
    const QString m_path;
};

/// PNG and JPEG are copied from a finished raster: makes the run's source one in the output grid.
std::unique_ptr<ScratchRaster> WarpSourceIfNeeded(RasterTransformRun& run, const QString& path)
{
    if (!run.placement.NeedsWarp())
        return {};
    auto scratch = std::make_unique<ScratchRaster>(path, "无法创建重投影临时文件");
    GeoTiffWriter writer(
        run, scratch->path(), run.source->GetRasterCount(), GDT_Byte,
        {"无法创建重投影临时数据", "无法设置重投影临时数据的地理参考", "影像重投影重采样失败"});
    writer.CopyBandProperties();
    const auto step = run.StepProgress(3, 10, "warp", WarpProgressText);
    writer.WriteRows(WarpToTargetGrid(*run.source, run.placement, GDT_Byte), [&](int rows) {
        step.onProgress(double(rows) / run.source->GetRasterYSize());
    });
    writer.Close();
    run.source = scratch->Open("无法读取重投影临时数据");
    return scratch;
}

void RequireEightBits(GDALDataset& source, const char* failure)
{
    for (GDALRasterBand* band : source.GetBands())
        Require(band->GetRasterDataType() == GDT_Byte, failure);
}

/// Red, green and blue: the first band that says so, else bands 1, 2 and 3.
std::array<GDALRasterBand*, 3> ColourBands(GDALDataset& source)
{
    const auto find = [&](GDALColorInterp colour, int fallback) {
        for (GDALRasterBand* band : source.GetBands())
            if (band->GetColorInterpretation() == colour)
                return band;
        return source.GetRasterBand(fallback);
    };
    return {find(GCI_RedBand, 1), find(GCI_GreenBand, 2), find(GCI_BlueBand, 3)};
}

/// GDAL's steps fail in the same way when they are cancelled.
void RequireStep(const RasterTransformRun& run, bool succeeded, const std::string& failure)
{
    if (!succeeded)
        run.ThrowIfCanceled();
    Require(succeeded, failure);
}

void CopyFirstBand(const RasterTransformRun& run, GeoTiffWriter& writer)
{
    GDALDataset& target = writer.dataset();
    if (GDALColorTable* table = run.source->GetRasterBand(1)->GetColorTable())
        target.GetRasterBand(1)->SetColorTable(table);
    const int total = CountBlocks(target, target.GetRasterYSize());
    int done = 0;
    writer.WriteRows(DatasetRows(*run.source, 1, GDT_Byte, PngDataFailed), [&](int rows) {
        while (done < CountBlocks(target, rows)) {
            ++done;
            run.ReportProgress(10 + 65 * done / total, "palette", PaletteProgressText, done, total);
        }
    });
}

void DitherToPalette(const RasterTransformRun& run, GDALRasterBand& target)
{
    const auto [red, green, blue] = ColourBands(*run.source);
    GDALColorTable palette;
    auto choosing = run.StepProgress(10, 35, "palette", "正在生成 256 色调色板");
    RequireStep(run,
                GDALComputeMedianCutPCT(red, green, blue, nullptr, 256, &palette,
                                        GdalProgressAdapter, &choosing) == CE_None,
                PngDataFailed);
    target.SetColorTable(&palette);
    auto dithering = run.StepProgress(35, 75, "palette", PaletteProgressText);
    RequireStep(run,
                GDALDitherRGB2PCT(red, green, blue, &target, &palette, GdalProgressAdapter,
                                  &dithering) == CE_None,
                PngDataFailed);
}

void WriteSingleBand(const RasterTransformRun& run, const QString& path)
{
    const bool hasColours = run.source->GetRasterCount() >= 3;
    GeoTiffWriter writer(
        run, path, 1, GDT_Byte,
        {"无法创建 8 位单通道 PNG 临时数据", "无法设置 PNG 临时数据的地理参考", PngDataFailed},
        hasColours ? GeoTiffWriter::GdalAlgorithm : GeoTiffWriter::Rows);
    if (hasColours)
        DitherToPalette(run, *writer.dataset().GetRasterBand(1));
    else
        CopyFirstBand(run, writer);
    writer.Close();
}

/// The source as JPEG can hold it. Given it directly, GDAL would write the numbers of a palette as
/// grey, and a fourth band would turn the picture into CMYK.
Dataset JpegView(const RasterTransformRun& run)
{
    CPLStringList arguments(CSLTokenizeString("-of VRT"));
    const auto add = [&](const char* option, const std::string& value) {
        arguments.AddString(option).AddString(value.c_str());
    };
    if (run.source->GetRasterBand(1)->GetColorTable())
        add("-expand", "rgb");
    else if (run.source->GetRasterCount() == 4)
        for (GDALRasterBand* band : ColourBands(*run.source))
            add("-b", std::to_string(band->GetBand()));

    const std::unique_ptr<GDALTranslateOptions, void (*)(GDALTranslateOptions*)> options(
        GDALTranslateOptionsNew(arguments.List(), nullptr), GDALTranslateOptionsFree);
    Dataset view(
        GDALDataset::FromHandle(GDALTranslate("", run.source.get(), options.get(), nullptr)));
    Require(view, JpegFailed);
    view->SetSpatialRef(nullptr);
    Require(Georeference(*view, run.placement), "无法设置 JPEG 输出的地理参考");
    return view;
}

bool CopyAs(const char* driverName, GDALDataset& source, const QString& path, const char* option,
            JqGdal::GdalProgressBridge progress)
{
    const char* const options[] = {option, nullptr};
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName(driverName);
    CPLErrorReset();
    return JqGdal::CloseWritten(
        Dataset(driver->CreateCopy(qUtf8Printable(path), &source, FALSE,
                                   const_cast<char**>(options), GdalProgressAdapter, &progress)));
}

/// GDAL does not notice when the disk has no room for the last buffer of a PNG.
bool HasPngEnd(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.seek(file.size() - 8) &&
           file.read(8) == "IEND\xAE\x42\x60\x82";
}

} // namespace

void WritePng(RasterTransformRun& run, const QString& path)
{
    RequireEightBits(*run.source, "PNG 8 位输出当前仅支持 8 位源影像");
    const auto warped = WarpSourceIfNeeded(run, path);
    const ScratchRaster scratch(path, "无法创建 PNG 临时文件");
    WriteSingleBand(run, scratch.path());
    const Dataset singleBand = scratch.Open("无法读取 8 位单通道 PNG 临时数据");
    const bool copied = CopyAs("PNG", *singleBand, path, "ZLEVEL=9",
                               run.StepProgress(75, 95, "write", WriteProgressText));
    RequireStep(run, copied && HasPngEnd(path), JqGdal::WithGdalReason(PngFailed));
}

void WriteJpeg(RasterTransformRun& run, const QString& path)
{
    RequireEightBits(*run.source, JpegFailed);
    const auto warped = WarpSourceIfNeeded(run, path);
    const bool copied = CopyAs("JPEG", *JpegView(run), path, nullptr,
                               run.StepProgress(15, 95, "write", WriteProgressText));
    RequireStep(run, copied, JpegFailed);
}

} // namespace DeVozIO
