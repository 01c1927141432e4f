#include "vector/SurfaceModelReader.h"

#include "GdalDataset.h"
#include "raster/ElevationCoding.h"
#include "raster/RasterFootprint.h"
#include "text/Utf8.h"
#include "vector/GroundFilter.h"
#include "vector/PolylineGeometry.h"

#include <QDir>
#include <ogr_spatialref.h>

#include <climits>

namespace DeVozIO {
namespace {

using namespace JqDomain;
using JqAlgorithm::Grid;
using JqShared::CancelCallback;

/// The grid may be turned, as in a frame along the axes of a building.
GeoTransform CheckedGrid(GDALDataset& dsm)
{
    Require(dsm.GetRasterXSize() >= 1 && dsm.GetRasterYSize() >= 1 && dsm.GetRasterCount() >= 1,
            "DSM 文件尺寸无效");
    GeoTransform g{};
    const OGRSpatialReference* system = dsm.GetSpatialRef();
    const bool hasPlace = dsm.GetGeoTransform(g.data()) == CE_None && JqAlgorithm::CoversGround(g);
    const bool isInDegrees =
        system && system->IsGeographic() &&
        JqAlgorithm::LiesInDegrees(g, dsm.GetRasterXSize(), dsm.GetRasterYSize()).value_or(true);
    Require(hasPlace && !isInDegrees, "DSM 必须具有有效的投影坐标");
    const auto [along, down] = JqAlgorithm::PixelSides(g);
    // A grid that was moved to another meridian is out of square by some millionths.
    const double most = 0.001 * along;
    Require(std::abs(along - down) <= most && std::abs(g[1] * g[2] + g[4] * g[5]) <= most * down,
            "DSM 横纵分辨率必须一致");
    return g;
}

/// In columns and rows.
MapExtent CheckedPolygonBox(const std::vector<CoordinatePoint>& polygon, const GeoTransform& g)
{
    Require(polygon.size() >= 3, "建筑物提取多边形至少需要 3 个点");
    std::vector<RasterPoint> corners;
    for (const CoordinatePoint& vertex : polygon) {
        Require(std::isfinite(vertex.x) && std::isfinite(vertex.y), "建筑物提取多边形包含无效坐标");
        corners.push_back(JqAlgorithm::PixelAt(g, vertex.x, vertex.y));
    }
    Require(2 * JqAlgorithm::PolygonArea(polygon) > 1e-9, "建筑物提取多边形面积无效");
    const auto [left, right] = std::ranges::minmax(corners, {}, &RasterPoint::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &RasterPoint::y);
    return {left.x, right.x, top.y, bottom.y};
}

/// The whole pixels around the box, as far as the raster has them.
PixelWindow WindowAround(const MapExtent& box, int width, int height)
{
    const auto inside = [](double pixel, int size) {
        return int(std::clamp<double>(pixel, 0, size));
    };
    PixelWindow window{inside(std::floor(box.minX), width), inside(std::floor(box.minY), height)};
    window.width = inside(std::ceil(box.maxX), width) - window.x;
    window.height = inside(std::ceil(box.maxY), height) - window.y;
    return window;
}

/// The whole raster, or the polygon with the ground around it.
PixelWindow ChooseWindow(const std::vector<CoordinatePoint>& polygon, const GeoTransform& g,
                         int width, int height)
{
    if (polygon.empty())
        return {0, 0, width, height};
    const MapExtent box = CheckedPolygonBox(polygon, g);
    const PixelWindow window = WindowAround(box, width, height);
    Require(window.width >= 2 && window.height >= 2, "框选范围与 DSM 有效范围不相交或范围过小");
    const double reach = JqAlgorithm::GroundReach / JqAlgorithm::PixelSides(g).x;
    return WindowAround({box.minX - reach, box.maxX + reach, box.minY - reach, box.maxY + reach},
                        width, height);
}

/// In strips of whole blocks, so that cancel is heard and GDAL keeps no second copy.
template <class Cell>
Grid<Cell> ReadBand(GDALRasterBand& band, const PixelWindow& window, GDALDataType type,
                    const char* failure, const CancelCallback& canceled)
{
    Grid<Cell> grid(window.width, window.height, {}, canceled);
    int blockWidth = 0, blockHeight = 0;
    band.GetBlockSize(&blockWidth, &blockHeight);
    const int rowsAtOnce = blockHeight * (255 / blockHeight + 1);
    for (int y = 0, rows; y < window.height; y += rows) {
        JqShared::ThrowIfCanceled(canceled);
        rows = std::min(rowsAtOnce - (window.y + y) % rowsAtOnce, window.height - y);
        Require(band.RasterIO(GF_Read, window.x, window.y + y, window.width, rows, &grid(0, y),
                              window.width, rows, type, 0, 0, nullptr) == CE_None,
                failure);
        band.FlushCache();
    }
    return grid;
}

void ReadHeights(GDALRasterBand& band, const PixelWindow& window, SurfaceWindow& result,
                 const CancelCallback& canceled)
{
    const ElevationCoding coding = ReadElevationCoding(band);
    JqAlgorithm::HeightGrid& heights = result.block.heights;
    heights = ReadBand<float>(band, window, GDT_Float32, "读取 DSM 数据失败", canceled);
    result.block.valid = {window.width, window.height, 0, canceled};
    heights.ForEach(canceled, [&](int, int, int i) {
        result.block.valid[i] = !coding.isNoData(heights[i]);
        result.hasUntaggedHoles |= coding.isUntaggedHole(heights[i]);
        heights[i] = coding.height(heights[i]);
    });
}

std::string FindSameFolderDom(const std::string& dsmPath)
{
    const QDir folder = QFileInfo(ToQString(dsmPath)).dir();
    QStringList names{"dom.tif", "dom.tiff"};
    names += folder.entryList(names, QDir::Files); // in any letter case
    for (const QString& name : names)
        if (QFileInfo(folder, name).isFile())
            return folder.filePath(name).toStdString();
    return {};
}

bool HasSameGrid(GDALDataset& dom, GDALDataset& dsm, const GeoTransform& grid)
{
    const auto agree = [](double a, double b) {
        return std::abs(a - b) <= std::max({1.0, std::abs(a), std::abs(b)}) * 1e-9;
    };
    GeoTransform g;
    return dom.GetRasterXSize() == dsm.GetRasterXSize() &&
           dom.GetRasterYSize() == dsm.GetRasterYSize() && dom.GetRasterCount() >= 3 &&
           dom.GetGeoTransform(g.data()) == CE_None && std::ranges::equal(g, grid, agree);
}

Grid<std::uint8_t> ReadDomLuminance(GDALDataset& dom, const PixelWindow& window,
                                    const CancelCallback& canceled)
{
    Grid<std::uint8_t> grey(window.width, window.height, 0, canceled);
    for (int band = 1; const double weight : {0.299, 0.587, 0.114}) {
        const auto values = ReadBand<std::uint8_t>(*dom.GetRasterBand(band++), window, GDT_Byte,
                                                   "读取同目录 DOM 的 RGB 波段失败", canceled);
        grey.ForEach(canceled, [&](int, int, int i) {
            grey[i] = std::min(255.0, values[i] * weight + grey[i] + 0.5);
        });
    }
    return grey;
}

} // namespace

SurfaceWindow ReadSurfaceWindow(const BuildingExtractionRequest& request,
                                const JqShared::ProgressCallback& progress,
                                const CancelCallback& canceled)
{
    const auto dsm = JqGdal::OpenRaster(request.dsmPath);
    Require(dsm, "无法打开 DSM 文件：" + request.dsmPath);
    const GeoTransform g = CheckedGrid(*dsm);
    const PixelWindow window =
        ChooseWindow(request.polygon, g, dsm->GetRasterXSize(), dsm->GetRasterYSize());
    if (std::int64_t(window.width) * window.height > INT_MAX)
        throw std::bad_alloc();

    JqShared::ReportProgress(progress, 1, "正在读取框选范围内的 DSM 数据...");
    SurfaceWindow result{
        {.pixelSize = JqAlgorithm::PixelSides(g).x,
         .place = JqAlgorithm::PlaceOfSamples(g, window, window.width, window.height)}};
    ReadHeights(*dsm->GetRasterBand(1), window, result, canceled);

    const bool textured = JqShared::Attempt(&result.textureNote, [&] {
        const std::string path = FindSameFolderDom(request.dsmPath);
        Require(!path.empty(), "未找到同目录 dom.tif");
        const auto dom = JqGdal::OpenRaster(path);
        Require(dom, "同目录 DOM 无法打开");
        Require(HasSameGrid(*dom, *dsm, g), "同目录 DOM 与 DSM 的尺寸或网格不一致");
        result.block.texture = ReadDomLuminance(*dom, window, canceled);
    });
    JqShared::ThrowIfCanceled(canceled);
    result.textureNote +=
        textured ? "已使用同目录 DOM 对小面积纹理杂乱目标复核" : "，已使用 DSM 几何模式";
    return result;
}

} // namespace DeVozIO
