#include "projected/ImageLayerEntry.h"

#include "Errors.h"
#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "app/Log.h"
#include "levelstore/MapUnits.h"
#include "projected/StandInSurface.h"
#include "raster/JdomPackageFile.h"
#include "raster/RasterFootprint.h"
#include "raster/RasterSidecars.h"
#include "text/Utf8.h"

#include <algorithm>

namespace Terrolan {

using JqShared::Log;

namespace {

QString PathOf(const ImageLayerEntry& layer)
{
    return ToQString(layer.name);
}

bool DeclaresSystem(const ImageLayerEntry& layer)
{
    OGRSpatialReference system;
    return JqGdal::ReadUntrustedSystem(layer.projectionWkt, system);
}

void TakeExtentFromGeoTransform(ImageLayerEntry& layer)
{
    const JqDomain::GeoTransform& g = layer.geoTransform;
    layer.extent = JqAlgorithm::GroundAround(g, {0, 0, layer.width, layer.height});
    Require(JqAlgorithm::CoversGround(g) && layer.extent.IsFinite(),
            QString("投影三维 DSM 加载失败：范围无效 %1").arg(PathOf(layer)));
}

void DescribePackage(ImageLayerEntry& layer)
{
    const QString path = PathOf(layer);
    Require(!layer.isDsm,
            QString("投影三维 DSM 加载失败：JDOM 只能作为 DOM 影像图层 %1").arg(path));
    JqRaster::JdomPackageFile package;
    try {
        package.OpenRead(layer.name);
    } catch (...) {
        ThrowRuntimeError("投影三维 DOM 加载失败：JDOM 打开失败 " + layer.name +
                          "，原因=" + JqShared::CurrentErrorText());
    }
    const JqRaster::JdomDescription& info = package.info();
    Require(std::min(info.width, info.height) > 0 &&
                std::max(info.width, info.height) <= JqRaster::MaxImageSize &&
                JqDomain::IsNorthUp(info.geoTransform),
            QString("投影三维 DOM 加载失败：JDOM 尺寸或仿射方向无效 %1").arg(path));
    layer.width = int(info.width);
    layer.height = int(info.height);
    layer.geoTransform = info.geoTransform;
    layer.projectionWkt = info.projectionWkt;
    layer.declaresItself = DeclaresSystem(layer);
    TakeExtentFromGeoTransform(layer);
}

/// From the statistics that the file carries; none are computed.
std::optional<HeightRange> StoredHeights(GDALRasterBand& band, const ElevationCoding& coding)
{
    double low = 0, high = 0, mean = 0, deviation = 0;
    if (band.GetStatistics(false, false, &low, &high, &mean, &deviation) != CE_None ||
        !(low < high) || !coding.isHeight(float(low)) || !coding.isHeight(float(high)))
        return {};
    const auto [min, max] = std::minmax({coding.height(low), coding.height(high)});
    return HeightRange{min, max};
}

void DescribeRaster(ImageLayerEntry& layer, const MapExtent& fallback, double referenceHeight)
{
    const QString path = PathOf(layer);
    std::string error;
    const bool opened = JqShared::Attempt(
        &error, [&] { layer.store = RasterLevelStore::OpenAnyRaster(layer.name); });
    Require(opened || !IsStoreSourcePath(layer.name),
            QString("投影三维 TIFF 内存分层数据源打开失败：%1").arg(error.c_str()));
    const JqGdal::Dataset dataset = opened ? JqGdal::OpenRaster(layer.name) : nullptr;
    Require(dataset, QString("投影三维影像加载失败：GDALOpen 失败 %1，原因=%2")
                         .arg(path, JqGdal::LastGdalError("未知错误").c_str()));
    layer.width = dataset->GetRasterXSize();
    layer.height = dataset->GetRasterYSize();
    Require(layer.width > 0 && layer.height > 0,
            QString("投影三维影像加载失败：栅格尺寸无效 %1，宽=%2，高=%3")
                .arg(path, QString::number(layer.width), QString::number(layer.height)));
    layer.projectionWkt = DeVozIO::DeclaredRasterSystem(*dataset, path);
    layer.declaresItself =
        DeclaresSystem(layer) && layer.projectionWkt == dataset->GetProjectionRef();

    if (dataset->GetGeoTransform(layer.geoTransform.data()) != CE_None) {
        Require(fallback.HasArea(), QString("投影三维影像加载失败：%1 %2").arg(WithoutPlace, path));
        Log::WriteLog(QString("投影三维 DSM 警告：GeoTransform 缺失，改用外部范围 %1").arg(path));
        layer.geoTransform = {fallback.minX,
                              fallback.Width() / layer.width,
                              0,
                              fallback.maxY,
                              0,
                              (fallback.minY - fallback.maxY) / layer.height};
    }
    TakeExtentFromGeoTransform(layer);

    std::optional<HeightRange> heights;
    if (GDALRasterBand* band = BandAtLevel(dataset.get(), 1, -1)) {
        if (!layer.isDsm || !IsStoreSourcePath(layer.name))
            layer.colours = DeVozIO::ChoosePictureColours(*dataset);
        layer.coding = ReadElevationCoding(*band);
        heights = StoredHeights(*band, layer.coding);
    }
    layer.heights = heights.value_or(HeightRange{referenceHeight, referenceHeight + 1});
    layer.heightsAreGuessed = !heights;
}

/// Two rasters that say nothing of their system themselves are taken to lie on the user's one
/// plane, unless the files beside both name two.
bool LieOnOnePlane(const ImageLayerEntry& a, const ImageLayerEntry& b)
{
    return DeclaresSystem(a) && DeclaresSystem(b)
               ? JqGdal::LieOnOnePlane(a.projectionWkt, b.projectionWkt)
               : !a.declaresItself && !b.declaresItself;
}

QString WhyOnOtherPlane(const ImageLayerEntry& dom, const ImageLayerEntry& dsm)
{
    const QString silent =
        "投影三维 DOM 加载失败：%1 没有写明坐标系，而 %2 写明了，无法确认两者一致。"
        "请先为前者指定坐标系";
    if (!DeclaresSystem(dom))
        return silent.arg(PathOf(dom), PathOf(dsm));
    if (!DeclaresSystem(dsm))
        return silent.arg(PathOf(dsm), PathOf(dom));
    return QString("投影三维 DOM 加载失败：DOM 与 DSM 的投影坐标系不一致 %1").arg(PathOf(dom));
}

void RequireSurfaceUnder(const ImageLayerEntry& dom, const ImageLayers& loaded)
{
    const auto carries = [&](const ImageLayerEntry& layer) {
        return layer.isDsm && layer.extent.Intersected(dom.extent).HasArea();
    };
    const auto surface = std::ranges::find_if(loaded, carries);
    Require(surface != loaded.end(), "投影三维 DOM 加载失败：请先加载与其范围重叠的 DSM 图层");
    const auto matches = [&](const ImageLayerEntry& layer) {
        return carries(layer) && LieOnOnePlane(dom, layer);
    };
    if (std::ranges::none_of(loaded, matches))
        ThrowRuntimeError(WhyOnOtherPlane(dom, *surface));
}

/// The first pixel and the count along one axis.
std::pair<int, int> PixelSpan(double low, double high, int size)
{
    const double first = std::clamp(std::floor(low + 1e-6), 0.0, size - 1.0);
    return {int(first), int(std::clamp(std::ceil(high - 1e-6), first + 1, double(size)) - first)};
}

} // namespace

double ImageLayerEntry::pixelSize() const
{
    const auto [x, y] = JqAlgorithm::PixelSides(geoTransform);
    return std::max(x, y);
}

std::vector<const ImageLayerEntry*> VisibleLayers(const ImageLayers& layers, RasterRole role,
                                                  Ground ground)
{
    // Of two with the same order, the one that was loaded first lies above.
    std::vector<const ImageLayerEntry*> found;
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer)
        if ((layer->visible || ground == Ground::Loaded) &&
            layer->isDsm == (role == RasterRole::Dsm))
            found.push_back(&*layer);
    std::ranges::stable_sort(found, {}, &ImageLayerEntry::order);
    return found;
}

const ImageLayerEntry* FinestLayer(const std::vector<const ImageLayerEntry*>& layers)
{
    return layers.empty() ? nullptr : std::ranges::min(layers, {}, &ImageLayerEntry::pixelSize);
}

JqDomain::PixelWindow PixelWindowOver(const ImageLayerEntry& layer, const MapExtent& ground)
{
    const MapExtent pixels = JqAlgorithm::PixelsAround(layer.geoTransform, ground);
    const auto [x, width] = PixelSpan(pixels.minX, pixels.maxX, layer.width);
    const auto [y, height] = PixelSpan(pixels.minY, pixels.maxY, layer.height);
    return {x, y, width, height};
}

ImageLayerEntry OpenImageLayer(const std::string& path, RasterRole role, const ImageLayers& loaded,
                               const MapExtent& fallbackExtent, double referenceHeight)
{
    JqGdal::EnsureGdalReady();
    ImageLayerEntry layer;
    layer.name = path;
    layer.file = ReadSourceFileSignature(path);
    layer.isDsm = role == RasterRole::Dsm;
    if (JqRaster::HasJdomSuffix(path))
        DescribePackage(layer);
    else
        DescribeRaster(layer, layer.isDsm ? fallbackExtent : MapExtent{}, referenceHeight);

    RequireMetres(layer.projectionWkt, layer.geoTransform, layer.width, layer.height);
    if (!layer.isDsm)
        RequireSurfaceUnder(layer, loaded);
    else if (IsStoreSourcePath(path))
        Log::WriteLog(QString("投影三维 TIFF DSM 已登记，首屏曲面转入后台：%1").arg(PathOf(layer)));
    else
        AddStandInSurface(layer, referenceHeight);
    return layer;
}

} // namespace Terrolan
