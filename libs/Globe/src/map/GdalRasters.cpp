#include "map/GdalRasters.h"

#include <QFileInfo>

#include <gdal_priv.h>
#include <gdal_utils.h>
#include <gdalwarper.h>

namespace Globe {

namespace {

using Dataset = GDALDatasetUniquePtr;

/// Sets GDAL up if the program hasn't, and keeps its complaints off the console.
class QuietGdal {
public:
    QuietGdal()
    {
        static std::once_flag once;
        std::call_once(once, [] {
            if (GDALGetDriverCount() == 0)
                GDALAllRegister();
        });
        CPLPushErrorHandler(CPLQuietErrorHandler);
    }
    ~QuietGdal() { CPLPopErrorHandler(); }
};

/// Only drivers whose files can't point at other files: the bytes come from a server.
class RasterInMemory {
public:
    RasterInMemory(const QByteArray& bytes, int largestSide)
        : m_name(QByteArray("/vsimem/globe/") + QByteArray::number(quintptr(this)) + "/tile")
    {
        VSIFCloseL(VSIFileFromMemBuffer(m_name, (GByte*)bytes.constData(), bytes.size(), false));
        const char* const drivers[] = {"GTiff", "PNG", nullptr};
        dataset.reset(GDALDataset::Open(m_name, GDAL_OF_RASTER, drivers));
        if (dataset &&
            (dataset->GetRasterCount() == 0 ||
             std::max(dataset->GetRasterXSize(), dataset->GetRasterYSize()) > largestSide))
            dataset.reset();
    }

    ~RasterInMemory()
    {
        dataset.reset();
        VSIUnlink(m_name);
    }

    Dataset dataset;

private:
    QuietGdal m_quiet;
    QByteArray m_name;
};

/// Null for any. A file that is called a picture must be one, and no description that leads to
/// other files and addresses.
const char* const* DriversFor(const QString& url)
{
    static const char* const pictures[] = {"GTiff", "PNG", "JPEG", nullptr};
    static const QStringList names = {"tif", "tiff", "png", "jpg", "jpeg"};
    const bool isPicture =
        !url.contains("://") && names.contains(QFileInfo(url).suffix(), Qt::CaseInsensitive);
    return isPicture ? pictures : nullptr;
}

CPLStringList ArgumentList(const QStringList& arguments)
{
    CPLStringList list;
    for (const QString& argument : arguments)
        list.AddString(argument.toUtf8());
    return list;
}

/// A view of the raster as grey or RGB bytes, with an alpha band if it has one.
Dataset AsColourBytes(GDALDataset& source)
{
    GDALRasterBand* first = source.GetRasterBand(1);
    const int bands = source.GetRasterCount();
    QStringList arguments = {"-of", "VRT"};
    if (first->GetColorTable()) {
        arguments << "-expand"
                  << "rgba";
    } else {
        for (int band = 1; band <= (bands >= 3 ? 3 : 1); ++band)
            arguments << "-b" << QString::number(band);
        if (bands > 1 && source.GetRasterBand(bands)->GetColorInterpretation() == GCI_AlphaBand)
            arguments << "-b" << QString::number(bands);
        if (first->GetRasterDataType() != GDT_Byte)
            arguments << "-ot"
                      << "Byte"
                      << "-scale";
    }
    GDALTranslateOptions* options =
        GDALTranslateOptionsNew(ArgumentList(arguments).List(), nullptr);
    Dataset view(GDALDataset::FromHandle(GDALTranslate("", &source, options, nullptr)));
    GDALTranslateOptionsFree(options);
    return view;
}

/// Of grey or RGB bytes, each with or without alpha.
QImage ReadImage(GDALDataset& raster)
{
    const int bands = raster.GetRasterCount();
    const bool grey = bands < 3;
    int order[] = {1, grey ? 1 : 2, grey ? 1 : 3, bands};
    QImage image(raster.GetRasterXSize(), raster.GetRasterYSize(), QImage::Format_RGBA8888);
    image.fill(Qt::black);
    if (raster.RasterIO(GF_Read, 0, 0, image.width(), image.height(), image.bits(), image.width(),
                        image.height(), GDT_Byte, bands % 2 == 0 ? 4 : 3, order, 4,
                        image.bytesPerLine(), 1, nullptr) != CE_None)
        return {};
    return image.convertToFormat(ImageLayer::PixelFormat);
}

/// Left to itself, GDAL takes the next finer overview when one fits exactly, as those of a tile
/// server do: four times the data, and lettering at half its size.
QString OverviewFor(GDALDataset& source, const GeoExtent& extent, QSize size)
{
    const char* options[] = {"DST_SRS=EPSG:4326", nullptr};
    void* toPixels =
        GDALCreateGenImgProjTransformer2(&source, nullptr, const_cast<char**>(options));
    if (!toPixels)
        return "AUTO";
    const double longitude = extent.west + extent.width() / 2;
    const double latitude = extent.south + extent.height() / 2;
    double x[] = {longitude, longitude + extent.width() / size.width()};
    double y[] = {latitude, latitude};
    double z[2] = {};
    int done[2] = {};
    GDALGenImgProjTransform(toPixels, true, 2, x, y, z, done);
    GDALDestroyGenImgProjTransformer(toPixels);
    if (!done[0] || !done[1])
        return "AUTO";

    const double enoughColumns =
        0.9 * source.GetRasterXSize() / std::hypot(x[1] - x[0], y[1] - y[0]);
    GDALRasterBand* band = source.GetRasterBand(1);
    QString chosen = "NONE";
    for (int i = 0; i < band->GetOverviewCount(); ++i)
        if (band->GetOverview(i) && band->GetOverview(i)->GetXSize() >= enoughColumns)
            chosen = QString::number(i);
    return chosen;
}

QImage Warp(GDALDataset& source, const GeoExtent& extent, QSize size, TileRequest& request)
{
    QStringList arguments = {"-of", "MEM", "-t_srs", "EPSG:4326", "-r", "bilinear", "-dstalpha"};
    arguments << "-ovr" << OverviewFor(source, extent, size);
    arguments << "-ts" << QString::number(size.width()) << QString::number(size.height()) << "-te";
    for (const double side : {extent.west, extent.south, extent.east, extent.north})
        arguments << QString::number(side, 'g', 17);
    GDALWarpAppOptions* options = GDALWarpAppOptionsNew(ArgumentList(arguments).List(), nullptr);
    const auto goOn = [](double, const char*, void* asked) -> int {
        return !static_cast<TileRequest*>(asked)->isCanceled();
    };
    GDALWarpAppOptionsSetProgress(options, goOn, &request);
    GDALDatasetH handle = &source;
    const Dataset warped(
        GDALDataset::FromHandle(GDALWarp("", nullptr, 1, &handle, options, nullptr)));
    GDALWarpAppOptionsFree(options);
    return warped ? ReadImage(*warped) : QImage();
}

std::optional<Coverage> CoverageOf(GDALDataset& raster)
{
    if (!raster.GetSpatialRef() && !raster.GetGCPSpatialRef())
        return std::nullopt;
    const Dataset inDegrees(GDALDataset::FromHandle(GDALAutoCreateWarpedVRT(
        &raster, nullptr, SRS_WKT_WGS84_LAT_LONG, GRA_NearestNeighbour, 0, nullptr)));
    double grid[6];
    if (!inDegrees || inDegrees->GetGeoTransform(grid) != CE_None || !(grid[1] > 0))
        return std::nullopt;
    // The size is rounded to whole pixels, so one more keeps the rim.
    const double pixel = grid[1];
    const GeoExtent extent = {grid[0], grid[3] - pixel * (inDegrees->GetRasterYSize() + 1),
                              grid[0] + pixel * (inDegrees->GetRasterXSize() + 1), grid[3]};
    const auto levelWithPixelsOf = [](double degrees) {
        const double level = std::ceil(std::log2(180 / (degrees * PictureSize)));
        return int(std::clamp(level, 0.0, double(DeepestLevel)));
    };
    const int last = levelWithPixelsOf(pixel);
    const int firstSeen = levelWithPixelsOf(std::max(extent.width(), extent.height()) / 2);
    return Coverage{.minLevel = std::min(firstSeen, last), .maxLevel = last, .extent = extent};
}

} // namespace

QImage DecodeRasterImage(const QByteArray& bytes, int largestSide)
{
    const RasterInMemory file(bytes, largestSide);
    const Dataset colours = file.dataset ? AsColourBytes(*file.dataset) : nullptr;
    return colours ? ReadImage(*colours) : QImage();
}

osg::ref_ptr<osg::HeightField> DecodeRasterHeights(const QByteArray& bytes, int largestSide)
{
    const RasterInMemory file(bytes, largestSide);
    if (!file.dataset)
        return nullptr;
    GDALRasterBand* band = file.dataset->GetRasterBand(1);
    const int columns = band->GetXSize();
    const int rows = band->GetYSize();
    osg::ref_ptr field = new osg::HeightField;
    field->allocate(columns, rows);
    if (columns < 2 || rows < 2 ||
        band->RasterIO(GF_Read, 0, 0, columns, rows, &field->getHeight(0, rows - 1), columns, rows,
                       GDT_Float32, 0, -GSpacing(columns * sizeof(float))) != CE_None)
        return nullptr;

    int hasNoData = 0;
    const auto noData = float(band->GetNoDataValue(&hasNoData));
    const double scale = band->GetScale();
    const double offset = band->GetOffset();
    for (float& height : field->getHeightList()) {
        const double metres = height * scale + offset;
        // Tiles often mark their holes with -32767 or the like without saying so.
        const bool isHole = (hasNoData && height == noData) || !(std::abs(metres) < 32000);
        height = isHole ? NoDataHeight : float(metres);
    }
    return field;
}

struct GDALImageLayer::Raster {
    Dataset file;
    Dataset colours; // reads from `file`
};

GDALImageLayer::GDALImageLayer(const QString& url) : m_url(url) {}

GDALImageLayer::~GDALImageLayer() = default;

Status GDALImageLayer::openImplementation()
{
    if (m_url.isEmpty())
        return {Status::ConfigurationError, "图源地址为空"};
    return coverage() || m_url.contains("://") ? Status() : openRaster();
}

void GDALImageLayer::findCoverage(TileRequest& request)
{
    if (!openRaster().isOk())
        request.outcome = Outcome::Failed;
}

Status GDALImageLayer::openRaster()
{
    const QuietGdal quiet;
    auto raster = std::make_unique<Raster>();
    raster->file.reset(GDALDataset::Open(m_url.toUtf8(), GDAL_OF_RASTER, DriversFor(m_url)));
    if (raster->file && raster->file->GetRasterCount() > 0)
        raster->colours = AsColourBytes(*raster->file);
    if (!raster->colours)
        return {Status::ResourceUnavailable, "影像文件无法打开"};
    const auto found = CoverageOf(*raster->colours);
    if (!found)
        return {Status::ConfigurationError, "影像缺少可用的坐标系"};
    const std::lock_guard lock(m_mutex);
    m_raster = std::move(raster);
    setCoverage(*found);
    return {};
}

QImage GDALImageLayer::createImage(const TileKey& key, TileRequest& request)
{
    const QuietGdal quiet;
    const std::lock_guard lock(m_mutex);
    const GeoExtent tile = key.extent();
    if (!m_raster || !coverage()->touches(key)) {
        request.outcome = Outcome::Missing;
        return {};
    }
    // Only the pixels over the raster: far from it, its projection may not be defined.
    const GeoExtent data = tile.intersection(coverage()->extent);
    const double pixel = tile.width() / PictureSize;
    const QRect window = QRectF((data.west - tile.west) / pixel, (tile.north - data.north) / pixel,
                                data.width() / pixel, data.height() / pixel)
                             .toAlignedRect();
    const double west = tile.west + window.left() * pixel;
    const double north = tile.north - window.top() * pixel;
    const QImage part =
        Warp(*m_raster->colours,
             {west, north - window.height() * pixel, west + window.width() * pixel, north},
             window.size(), request);
    if (part.isNull()) {
        request.outcome = Outcome::Failed;
        return {};
    }
    // What lies outside the part comes out transparent.
    return part.copy(-window.left(), -window.top(), PictureSize, PictureSize);
}

} // namespace Globe
