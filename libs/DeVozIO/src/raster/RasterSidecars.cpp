#include "raster/RasterSidecars.h"

#include "GdalSpatialReference.h"
#include "files/SiblingPath.h"
#include "files/TextFile.h"
#include "raster/RasterFootprint.h"

#include <QFileInfo>
#include <gdal_priv.h>

namespace DeVozIO {

using JqDomain::GeoTransform;

std::string OutputDriverName(const QString& outputPath)
{
    const QString suffix = QFileInfo(outputPath).suffix().trimmed().toLower();
    if (suffix == "tif" || suffix == "tiff" || suffix == "geotiff")
        return "GTiff";
    if (suffix == "jpg" || suffix == "jpeg")
        return "JPEG";
    return suffix == "png" ? "PNG" : "";
}

QString OutputWorldFileSuffix(const QString& path)
{
    return OutputDriverName(path).empty() ? QString(".tfw") : WorldFileSuffixCandidates(path)[0];
}

QStringList WorldFileSuffixCandidates(const QString& path)
{
    const std::string driver = OutputDriverName(path);
    if (driver == "GTiff")
        return {".tfw", ".tifw", ".wld"};
    if (driver == "PNG")
        return {".pgw", ".pngw", ".wld", ".tfw"};
    if (driver == "JPEG")
        return {".jgw", ".jpgw", ".jpegw", ".wld"};
    return {".wld", ".tfw", ".pgw", ".jgw"};
}

QStringList OutputSidecarPaths(const QString& outputPath)
{
    return {JqIO::SiblingPath(outputPath, OutputWorldFileSuffix(outputPath)),
            JqIO::SiblingPath(outputPath, ".prj")};
}

std::string DeclaredRasterSystem(GDALDataset& dataset, const QString& path)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    GeoTransform g;
    const auto place =
        dataset.GetGeoTransform(g.data()) == CE_None ? std::optional(g) : FindInputWorldFile(path);
    const auto isInDegrees = place ? JqAlgorithm::LiesInDegrees(*place, dataset.GetRasterXSize(),
                                                                dataset.GetRasterYSize())
                                   : std::nullopt;
    const auto counts = [&](const std::string& text) {
        OGRSpatialReference system;
        return JqGdal::ReadUntrustedSystem(text, system) &&
               !(system.IsGeographic() && isInDegrees == false) &&
               !(system.IsProjected() && isInDegrees == true);
    };
    if (const std::string own = dataset.GetProjectionRef(); counts(own))
        return own;
    const std::string beside =
        JqIO::ReadTextDetected(JqIO::SiblingPath(path, ".prj")).trimmed().toStdString();
    return counts(beside) ? beside : "";
}

std::optional<std::array<double, 6>> ReadWorldFileValues(const QString& path)
{
    const QStringList lines = JqIO::SplitLines(JqIO::ReadTextDetected(path));
    std::array<double, 6> values{};
    for (int i = 0; i < 6; ++i) {
        bool isNumber = false;
        values[i] = lines.value(i).trimmed().toDouble(&isNumber);
        if (!isNumber || !std::isfinite(values[i]))
            return {};
    }
    return values;
}

std::optional<GeoTransform> ReadWorldFile(const QString& path)
{
    const auto values = ReadWorldFileValues(path);
    if (!values)
        return {};
    // A world file names the centre of the first pixel.
    const auto [a, d, b, e, c, f] = *values;
    return GeoTransform{c - a / 2 - b / 2, a, b, f - d / 2 - e / 2, d, e};
}

std::optional<GeoTransform> FindInputWorldFile(const QString& inputPath)
{
    for (const QString& suffix : WorldFileSuffixCandidates(inputPath))
        if (const auto found = ReadWorldFile(JqIO::SiblingPath(inputPath, suffix)))
            return found;
    return {};
}

QByteArray WorldFileText(const GeoTransform& g)
{
    const auto centre = JqDomain::ApplyGeoTransform(g, 0.5, 0.5);
    QByteArray text;
    for (const double value : {g[1], g[4], g[2], g[5], centre.x, centre.y})
        text += QByteArray::number(value, 'g', 12) + '\n';
    return text;
}

} // namespace DeVozIO
