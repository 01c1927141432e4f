#include "raster/OrthophotoSource.h"

#include "Errors.h"
#include "GdalDataset.h"
#include "GdalSpatialReference.h"
#include "raster/JdomFormat.h"
#include "raster/RasterFootprint.h"
#include "raster/RasterSidecars.h"
#include "text/Utf8.h"

#include <QString>

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace DeVozIO {
namespace {

/// Larger blocks would be held once for every worker.
constexpr std::int64_t MaxParallelBlockBytes = 32 << 20;

constexpr char UnknownError[] = "未知 GDAL 错误";

GDALDatasetUniquePtr OpenRaster(const std::string& path, const char* failure)
{
    auto dataset = JqGdal::OpenRaster(path);
    Require(dataset, failure + JqGdal::LastGdalError(UnknownError));
    return dataset;
}

void IdentifyProjection(JqDomain::RasterPackageSourceInfo& info, const std::string& declared)
{
    OGRSpatialReference system;
    if (!JqGdal::ReadUntrustedSystem(declared, system))
        return;
    info.projectionWkt = JqGdal::WktOf(system);
    system.AutoIdentifyEPSG();
    info.srsName = system.GetName() ? system.GetName() : "";
    const char* code = system.GetAuthorityCode(nullptr);
    if (!code)
        code = system.GetAuthorityCode("PROJCS");
    info.epsg = QByteArray(code).toInt();
}

/// Without a rotation that moves no corner by more than half a pixel, such as a site's fit leaves.
JqDomain::GeoTransform Straightened(const JqDomain::GeoTransform& g, int width, int height)
{
    const double right = g[2] * height / 2, up = g[4] * width / 2; // from the middle to a corner
    if (std::hypot(right / g[1], up / g[5]) > 0.5)
        return g;
    return {g[0] + right, g[1], 0, g[3] + up, 0, g[5]};
}

int RoundUp(int value, int step)
{
    return (value + step - 1) / step * step;
}

} // namespace

OrthophotoSource::OrthophotoSource(const std::string& path, unsigned workers)
{
    m_info.path = path;
    m_info.valid = JqShared::Attempt(&m_info.message, [&] {
        Inspect();
        m_colours = ChoosePictureColours(*m_datasets.front());
        for (int value = 0; value < 256 && (m_colours.white != 255 || !m_colours.palette.empty());
             ++value)
            m_colourOf.push_back(m_colours.colourOf(value, value, value));
        OpenForWorkers(workers);
    });
}

void OrthophotoSource::Inspect()
{
    namespace fs = std::filesystem;
    auto& info = m_info;
    std::error_code unknown;
    Require(!info.path.empty(), "源影像路径为空");
    Require(fs::is_regular_file(fs::symlink_status(info.path, unknown)),
            "源影像文件不存在或不是普通文件");
    info.fileSize = std::int64_t(fs::file_size(info.path, unknown));

    GDALDataset& dataset = *m_datasets.emplace_back(OpenRaster(info.path, "GDAL 无法打开源影像："));
    info.width = dataset.GetRasterXSize();
    info.height = dataset.GetRasterYSize();
    info.bandCount = dataset.GetRasterCount();
    Require(std::min({info.width, info.height, info.bandCount}) >= 1, "源影像尺寸或波段数量无效");
    info.dataTypeName = GDALGetDataTypeName(dataset.GetRasterBand(1)->GetRasterDataType());
    for (GDALRasterBand* band : dataset.GetBands())
        Require(band->GetRasterDataType() == GDT_Byte, "JDOM V1 当前仅支持 8 位源影像");
    info.hasHoles = dataset.GetRasterBand(1)->GetMaskFlags() != GMF_ALL_VALID;

    JqDomain::GeoTransform g;
    Require(dataset.GetGeoTransform(g.data()) == CE_None &&
                std::ranges::all_of(g, [](double value) { return std::isfinite(value); }),
            "源影像缺少有效仿射地理变换");
    g = info.geoTransform = Straightened(g, info.width, info.height);
    info.northUp = JqDomain::IsNorthUp(g);
    info.extent = JqAlgorithm::GroundAround(g, {0, 0, info.width, info.height});
    IdentifyProjection(info, DeclaredRasterSystem(dataset, ToQString(info.path)));
    info.levelCount = JqRaster::BuildLevelPlan(info.width, info.height, 512).size();
    Require(info.northUp, "JDOM V1 暂不支持带旋转项的仿射影像，请先正射重投影");
    info.message = QString("源影像检查通过：%1 x %2，%3 波段，预计 %4 个金字塔层级")
                       .arg(info.width)
                       .arg(info.height)
                       .arg(info.bandCount)
                       .arg(info.levelCount)
                       .toStdString();
}

void OrthophotoSource::OpenForWorkers(unsigned workers)
{
    GDALDataset& dataset = *m_datasets.front();
    dataset.GetRasterBand(1)->GetBlockSize(&m_blockWidth, &m_blockHeight);
    if (!EQUAL(dataset.GetDriverName(), "GTiff") ||
        std::int64_t(m_blockWidth) * m_blockHeight >= MaxParallelBlockBytes / m_info.bandCount)
        return;
    while (m_datasets.size() < workers) {
        GDALDataset& again =
            *m_datasets.emplace_back(OpenRaster(m_info.path, "重新打开源影像失败："));
        Require(again.GetRasterXSize() == m_info.width && again.GetRasterYSize() == m_info.height,
                "重新打开源影像失败：文件已被替换");
    }
}

std::vector<PixelWindow> OrthophotoSource::Split(const PixelWindow& window) const
{
    if (m_datasets.size() == 1)
        return {window};
    const bool inStrips = m_blockWidth >= m_info.width;
    const int stepX = inStrips ? window.width : RoundUp(1024, m_blockWidth);
    const int stepY = inStrips ? RoundUp(32, m_blockHeight) : window.height;
    std::vector<PixelWindow> pieces;
    for (int y = 0; y < window.height; y += stepY)
        for (int x = 0; x < window.width; x += stepX)
            pieces.push_back({window.x + x, window.y + y, std::min(stepX, window.width - x),
                              std::min(stepY, window.height - y)});
    return pieces;
}

void OrthophotoSource::Read(const PixelWindow& piece, const PixelWindow& window,
                            JqRaster::RgbImage& image, unsigned worker)
{
    GDALDataset& dataset = *m_datasets[worker % m_datasets.size()];
    const auto rowOfPiece = [&](int y) {
        return image.Row(piece.y - window.y + y) + (piece.x - window.x) * 3;
    };
    CPLErrorReset();
    if (dataset.RasterIO(GF_Read, piece.x, piece.y, piece.width, piece.height, rowOfPiece(0),
                         piece.width, piece.height, GDT_Byte, 3, m_colours.bands.data(), 3,
                         GSpacing(image.width) * 3, 1, nullptr) != CE_None)
        ThrowRuntimeError(
            (m_info.bandCount < 3 ? "读取源影像灰度图块失败：" : "读取源影像 RGB 图块失败：") +
            JqGdal::LastGdalError(UnknownError));
    for (int y = 0; y < piece.height && !m_colourOf.empty(); ++y)
        ApplyColours(rowOfPiece(y), piece.width);

    // Each block is needed once, unless it reaches into the next row of tiles.
    if (m_datasets.size() > 1 && m_blockHeight <= window.height)
        for (GDALRasterBand* band : dataset.GetBands())
            band->FlushCache();
}

void OrthophotoSource::ApplyColours(std::uint8_t* pixels, int count) const
{
    for (std::uint8_t* pixel = pixels; pixel < pixels + count * 3; pixel += 3)
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] = m_colourOf[pixel[channel]][channel];
}

} // namespace DeVozIO
