#pragma once

#include "raster/RasterGeometry.h"

#include <QStringList>

#include <optional>

class GDALDataset;

// The files beside a raster that say where it lies: the world file and the .prj.
namespace DeVozIO {

/// GDAL's "GTiff", "PNG" or "JPEG" by the suffix; empty for any other.
std::string OutputDriverName(const QString& outputPath);

QString OutputWorldFileSuffix(const QString& path);
/// In the order in which they are tried beside an input.
QStringList WorldFileSuffixCandidates(const QString& path);
/// The world file, then the .prj.
QStringList OutputSidecarPaths(const QString& outputPath);

/// What the raster itself says, else the .prj beside it, which often belongs to another file of
/// the same name. Neither counts when the raster's numbers can't be in its unit.
std::string DeclaredRasterSystem(GDALDataset& dataset, const QString& path);

/// The six numbers in the file's own order.
std::optional<std::array<double, 6>> ReadWorldFileValues(const QString& path);
std::optional<JqDomain::GeoTransform> ReadWorldFile(const QString& path);
/// From the first of the candidates that can be read.
std::optional<JqDomain::GeoTransform> FindInputWorldFile(const QString& inputPath);
QByteArray WorldFileText(const JqDomain::GeoTransform& geoTransform);

} // namespace DeVozIO
