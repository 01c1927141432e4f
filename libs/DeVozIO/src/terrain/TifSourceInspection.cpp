#include "terrain/TifSourceInspection.h"

#include "GdalDataset.h"
#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "files/SiblingPath.h"
#include "raster/RasterSidecars.h"
#include "terrain/ConversionReport.h"
#include "terrain/TerrainConversionRun.h"
#include "terrain/TerrainSourceProjection.h"
#include "terrain/TerrainTileGrid.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QImageReader>

#include <ogr_spatialref.h>

#include <charconv>

namespace DeVozIO {

using namespace JqDomain;

namespace {

using Inspection = TifSourceInspectionResult;

std::string TextOf(const char* text)
{
    return text ? text : "";
}

GeoBounds CornerBounds(const GeoTransform& geoTransform, double width, double height)
{
    std::array x{0.0, width, 0.0, width}, y{0.0, 0.0, height, height};
    ApplyGeoTransform(geoTransform, x, y);
    return {std::ranges::min(x), std::ranges::max(x), std::ranges::min(y), std::ranges::max(y)};
}

int ReadEpsgCode(const OGRSpatialReference& system)
{
    const std::string code = TextOf(system.GetAuthorityCode(nullptr));
    int number = 0;
    std::from_chars(code.data(), code.data() + code.size(), number);
    return number;
}

std::optional<double> ReadCentralMeridian(const OGRSpatialReference& system)
{
    for (const char* name : {"central_meridian", "longitude_of_center"}) {
        for (const auto read :
             {&OGRSpatialReference::GetNormProjParm, &OGRSpatialReference::GetProjParm}) {
            OGRErr error = OGRERR_NONE;
            if (const double value = (system.*read)(name, 0, &error);
                error == OGRERR_NONE && std::isfinite(value))
                return value;
        }
    }
    return {};
}

std::string DescribeCoordinateSystem(const Inspection& source)
{
    std::string text = CoordinateKindText(source.coordinateKind);
    if (!source.coordinateSystemName.empty())
        text += '(' + source.coordinateSystemName + ')';
    if (source.epsgCode > 0)
        text += JoinText(", EPSG:", source.epsgCode);
    if (source.coordinateKind != ProjectedSource)
        return text;
    text += JoinText(", projectionKind=",
                     source.standardProjection ? "standard" : "custom-or-unidentified");
    if (!source.projectionMethod.empty())
        text += ", projectionMethod=" + source.projectionMethod;
    return text + (source.centralMeridianDetected
                       ? JoinText(", centralMeridian=", source.centralMeridian)
                       : ", centralMeridian=not-detected");
}

void ClassifySpatialReference(const OGRSpatialReference& system, Inspection& source)
{
    source.hasSpatialReference = true;
    source.epsgCode = ReadEpsgCode(system);
    if (system.IsProjected()) {
        source.coordinateKind = ProjectedSource;
        source.coordinateSystemName = TextOf(system.GetAttrValue("PROJCS"));
        source.projectionMethod = TextOf(system.GetAttrValue("PROJECTION"));
        const auto meridian = ReadCentralMeridian(system);
        source.centralMeridian = meridian.value_or(0);
        source.centralMeridianDetected = meridian.has_value();
        source.standardProjection =
            source.epsgCode > 0 ||
            (!source.coordinateSystemName.empty() && !source.projectionMethod.empty() && meridian);
    } else if (system.IsGeographic()) {
        source.coordinateKind = GeographicSource;
        source.coordinateSystemName = TextOf(system.GetAttrValue("GEOGCS"));
    }
    source.coordinateSystem = DescribeCoordinateSystem(source);
}

void SetRasterSize(int width, int height, Inspection& source)
{
    source.rasterWidth = width;
    source.rasterHeight = height;
    source.rasterSizeValid = width >= 1 && height >= 1;
}

/// Data in a local frame often declare the plane from which they were converted.
bool LiesWhereUsed(const OGRSpatialReference& system, const GeoBounds& extent)
{
    const TerrainSourceProjection projection(ProjectionTransformMode::StandardProjection, &system,
                                             {});
    const auto centre = projection.SourceToGeographic(
        {std::midpoint(extent.minX, extent.maxX), std::midpoint(extent.minY, extent.maxY)});
    return centre && JqGdal::IsUsedAt(system, centre->x, centre->y);
}

void ReadTifWithGdal(Inspection& source)
{
    JqGdal::EnsureGdalReady();
    const JqGdal::Dataset dataset = JqGdal::OpenRaster(source.filePath);
    source.gdalInspection = dataset ? "GDAL 已打开源 tif" : SourceOpenFailureText();
    if (!dataset)
        return;
    SetRasterSize(dataset->GetRasterXSize(), dataset->GetRasterYSize(), source);
    OGRSpatialReference system;
    if (JqGdal::ReadUntrustedSystem(DeclaredRasterSystem(*dataset, ToQString(source.filePath)),
                                    system))
        ClassifySpatialReference(system, source);
    GeoTransform g;
    if (dataset->GetGeoTransform(g.data()) != CE_None || !source.rasterSizeValid)
        return;
    source.extent = CornerBounds(g, source.rasterWidth, source.rasterHeight);
    bool isUsedThere = true;
    if (source.coordinateKind == ProjectedSource &&
        JqShared::Attempt(nullptr, [&] { isUsedThere = LiesWhereUsed(system, source.extent); }))
        source.isInDeclaredArea = isUsedThere;
    if (!source.tfwValid) {
        const RasterPoint centre = ApplyGeoTransform(g, 0.5, 0.5);
        source.geoTransform = {g[1], g[4], g[2], g[5], centre.x, centre.y};
        source.geoTransformValid = true;
    }
}

/// Returns why it failed.
std::string ReadRasterSizeWithQt(Inspection& source)
{
    // By its content, the file might be a drawing that refers to others.
    QImageReader reader(ToQString(source.filePath), "tiff");
    reader.setAutoDetectImageFormat(false);
    if (const QSize size = reader.size(); size.isValid())
        SetRasterSize(size.width(), size.height(), source);
    const std::string reason = ToUtf8StdString(reader.errorString().trimmed());
    return reason.empty() ? "Qt 未能读取 tif 尺寸" : "Qt 未能读取 tif 尺寸: " + reason;
}

std::string ListIssues(const Inspection& source, const std::string& sizeFailure)
{
    QStringList issues;
    if (!source.rasterSizeValid)
        issues << ToQString(source.gdalInspection) << ToQString(sizeFailure);
    if (!source.hasSpatialReference)
        issues << "未可靠识别坐标系";
    if (!source.extent.isValid())
        issues << (!source.tfwValid ? "未读取到可用于计算范围的 GeoTransform/tfw"
                   : !source.rasterSizeValid ? "已读取 tfw，但因缺少栅格尺寸无法计算范围"
                                             : "未得到有效范围");
    return ToUtf8StdString(issues.join("；"));
}

std::string Summary(const Inspection& source, int tileSampleCount)
{
    std::string text =
        JoinText("源 tif 检查完成: file=", source.filePath, ", sizeBytes=", source.sizeBytes,
                 ", tfw=", source.tfwValid ? "ok" : "missing-or-invalid", ", rasterSize=",
                 source.rasterSizeValid ? JoinText(source.rasterWidth, 'x', source.rasterHeight)
                                        : "unknown");
    if (source.extent.isValid())
        text += ", extent=" + ExtentText(source.extent);
    if (!source.coordinateSystem.empty())
        text += ", coordinateSystem=" + source.coordinateSystem;
    if (source.recommendedMaxLod >= 0)
        text += JoinText(", recommendedMaxLod=", source.recommendedMaxLod);
    if (source.geoTransformValid && source.coordinateKind == GeographicSource &&
        tileSampleCount > 1) {
        const double pixel = source.geoTransform[0];
        text += JoinText(
            ", debugRecommend[pixelSizeX=", pixel, ", pixelSizeY=", source.geoTransform[3],
            ", tileSampleCount=", tileSampleCount,
            ", lodValue=", JqAlgorithm::LevelOfPixelSize(std::abs(pixel), tileSampleCount), ']');
    }
    return text;
}

} // namespace

const char* CoordinateKindText(int coordinateKind)
{
    return coordinateKind == GeographicSource  ? "地理坐标"
           : coordinateKind == ProjectedSource ? "投影坐标"
                                               : "未知坐标";
}

std::string SourceOpenFailureText()
{
    return JqGdal::WithGdalReason("GDAL 无法打开源 tif", ": ");
}

TifSourceInspectionResult InspectTifSource(const std::string& path, int tileSampleCount)
{
    Inspection source;
    source.filePath = path;
    const QFileInfo file(ToQString(path));
    source.fileExists = file.isFile();
    if (!source.fileExists) {
        source.sourceSummary = path.empty() ? "源 tif 文件路径为空" : "源 tif 文件不存在";
        return source;
    }
    source.sizeBytes = file.size();

    const QString worldFile = JqIO::SiblingPath(file.filePath(), ".tfw");
    source.tfwPath = ToUtf8StdString(worldFile);
    source.tfwExists = QFileInfo::exists(worldFile);
    if (const auto values = ReadWorldFileValues(worldFile)) {
        source.tfwValid = source.geoTransformValid = true;
        source.geoTransform = *values;
    }
    ReadTifWithGdal(source);
    const std::string sizeFailure = source.rasterSizeValid ? "" : ReadRasterSizeWithQt(source);

    const auto [a, d, b, e, c, f] = source.geoTransform;
    if (!source.extent.isValid() && source.tfwValid && source.rasterSizeValid)
        source.extent = CornerBounds({c - a / 2, a, 0, f - e / 2, 0, e}, source.rasterWidth,
                                     source.rasterHeight);
    if (source.geoTransformValid && source.coordinateKind == GeographicSource)
        source.recommendedMaxLod = JqAlgorithm::RecommendMaxLod(std::abs(a), tileSampleCount);
    source.metadataIssue = ListIssues(source, sizeFailure);
    source.sourceSummary = Summary(source, tileSampleCount);
    return source;
}

} // namespace DeVozIO
