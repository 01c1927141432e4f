#include "raster/BandSamples.h"
#include "terrain/PlanarDsmWriter.h"
#include "terrain/TerrainProfiles.h"

#include <ogr_spatialref.h>

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr char LosslessStorage[] = "lossless";
constexpr PlanarDsmTexts LosslessTexts{
    .note = "平面 DSM 无损档保留源 GeoTransform 与投影，不执行经纬度转换",
    .writing = "正在无损复制 DSM 原始像元...",
    .badSource = "平面 DSM 无损转换失败：源文件必须是可读的单波段栅格",
    .writeFailed = "平面 DSM 无损转换失败：GTiff 无损分块写入失败",
    .canceled = "平面 DSM 无损转换已取消",
    .overviewsFailed = "平面 DSM 无损转换失败：显示概览生成失败",
    .overviewsBuilt = "显示概览已生成；最高精度层未参与重采样",
    .noOverviews = "栅格尺寸无需生成显示概览；最高精度层保持原始像元",
    .verified = "平面 DSM 无损 JDEM 元数据校验通过",
    .notVerified = "平面 DSM 无损 JDEM 校验失败",
    .mismatch =
        "平面 DSM 无损 JDEM 的像元、宽高、类型、GeoTransform、投影、NoData、Scale 或 Offset 与源文件不一致",
    .notReplaced = "平面 DSM 无损 JDEM 换入正式路径失败",
    .reported = "已输出平面 DSM 无损转换报告",
};

bool HaveSamePlace(GDALDataset& source, GDALDataset& copy)
{
    GeoTransform given, written;
    if (source.GetGeoTransform(given.data()) != CE_None ||
        copy.GetGeoTransform(written.data()) != CE_None || given != written)
        return false;
    if (std::string_view(source.GetProjectionRef()) == copy.GetProjectionRef())
        return true;
    // A system from an .aux.xml file is worded differently once it has become GeoTIFF keys.
    const char* const options[] = {"IGNORE_DATA_AXIS_TO_SRS_AXIS_MAPPING=YES", nullptr};
    return source.GetSpatialRef() && copy.GetSpatialRef() &&
           source.GetSpatialRef()->IsSame(copy.GetSpatialRef(), options);
}

bool HaveSameMeaning(GDALRasterBand& source, GDALRasterBand& copy)
{
    int sourceHas = false, copyHas = false;
    const double given = source.GetNoDataValue(&sourceHas), written = copy.GetNoDataValue(&copyHas);
    return sourceHas == copyHas &&
           (!sourceHas || given == written || (std::isnan(given) && std::isnan(written))) &&
           source.GetScale() == copy.GetScale() && source.GetOffset() == copy.GetOffset();
}

bool HaveSamePixels(GDALRasterBand& source, GDALRasterBand& copy, TerrainConversionRun& run)
{
    const int width = source.GetXSize(), height = source.GetYSize();
    const GDALDataType type = source.GetRasterDataType();
    const std::size_t rowBytes = std::size_t(width) * GDALGetDataTypeSizeBytes(type);
    const int stripRows = int(std::clamp<std::size_t>((32 << 20) / rowBytes, 1, 256));
    std::vector<std::uint8_t> given, written;
    for (int top = 0; top < height; top += stripRows) {
        run.ThrowIfCanceled("平面 DSM 无损 JDEM 校验已取消");
        const int rows = std::min(stripRows, height - top);
        const auto read = [&](GDALRasterBand& band, std::vector<std::uint8_t>& bytes) {
            bytes.resize(rows * rowBytes);
            return band.RasterIO(GF_Read, 0, top, width, rows, bytes.data(), width, rows, type, 0,
                                 0, nullptr) == CE_None;
        };
        if (!read(source, given) || !read(copy, written) || given != written)
            return false;
        run.Report(94 + int(2ll * (top + rows) / height), TerrainConversionStage::PackageWriting);
    }
    return true;
}

} // namespace

void ConvertToLosslessDsm(TerrainConversionRun& run)
try {
    PlanarDsmWriter writer(run, LosslessTexts);
    if (const auto hole = FindUntaggedHole(*writer.Source().GetRasterBand(1)))
        writer.TagHoles(*hole);
    GDALDataset& source = writer.Source();
    GDALRasterBand& band = *source.GetRasterBand(1);
    const GDALDataType type = band.GetRasterDataType();
    Require(type != GDT_Unknown, "平面 DSM 无损转换失败：源高程波段类型无效");

    const char* predictor = type == GDT_Float32 || type == GDT_Float64 ? "3" : "2";
    CPLStringList options = PlanarDsmWriter::CreationOptions(predictor);
    options.AddString("BIGTIFF=IF_SAFER");
    auto progress = writer.Progress(TerrainConversionStage::FinestLevelTiles, 15, 60);
    GDALDataset* target = writer.Adopt(GDALDataset::FromHandle(
        GDALCreateCopy(GDALGetDriverByName("GTiff"), writer.TemporaryPath().c_str(), &source, false,
                       options.List(), JqGdal::GdalProgressAdapter, &progress)));
    writer.Check(target, LosslessTexts.writeFailed);
    MarkAsPlanarDsm(*target, PlanarLosslessProfile, LosslessStorage);
    target->SetMetadataItem("JQT_SOURCE_DATA_TYPE", GDALGetDataTypeName(type));
    writer.FinishMainLayer("原始 DSM 像元已按原数据类型无损写入最高精度层");

    const int overviews = writer.BuildOverviews("正在生成仅用于远距离显示的内部概览...", predictor);
    writer.Commit([&](GDALDataset& copy) {
        return IsPlanarDsm(copy, band.GetXSize(), band.GetYSize(), type, PlanarLosslessProfile,
                           LosslessStorage) &&
               HaveSamePlace(source, copy) && HaveSameMeaning(band, *copy.GetRasterBand(1)) &&
               HaveSamePixels(band, *copy.GetRasterBand(1), run);
    });
    writer.Finish("平面 DSM 无损 JDEM 转换完成：最高精度层保持源宽高、数据类型、像元值与空间参考；"
                  "内部概览仅用于显示，overviewCount=",
                  overviews);
} catch (...) {
    run.Stop(JqShared::CurrentErrorText());
}

} // namespace DeVozIO
