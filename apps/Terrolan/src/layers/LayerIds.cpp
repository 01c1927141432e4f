#include "layers/LayerIds.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace Terrolan {

namespace {

// Both in the order of their targets.
const QStringList KmlPrefixes = {"kml_globe:", "kml_planar:", "kml_projected:"};
const QStringList ConstraintPrefixes = {
    "planar_vector_constraint:", "projected_vector_constraint:", "shared_vector_constraint:"};

bool StartsWithAny(const QString& id, const QStringList& prefixes)
{
    return std::ranges::any_of(prefixes, [&](const QString& each) { return id.startsWith(each); });
}

QString NumberedId(const QStringList& prefixes, int target, int number)
{
    const QString prefix = prefixes.value(target);
    return prefix.isEmpty() ? QString() : prefix + QString::number(number);
}

int NumberIn(const QString& text)
{
    bool ok = false;
    const int number = text.toInt(&ok);
    return ok ? number : -1;
}

} // namespace

QString CleanLayerPath(const QString& path)
{
    return path.trimmed().replace('\\', '/');
}

QString ShownPath(const QString& path)
{
    return QDir::toNativeSeparators(path);
}

QString LayerDisplayName(const QString& path)
{
    const QFileInfo file(path);
    return file.completeBaseName().trimmed().isEmpty() ? file.fileName() : file.completeBaseName();
}

bool IsLegacyPackageSuffix(const QString& path)
{
    return QStringList{"jqt", "jqf", "jqc"}.contains(QFileInfo(path).suffix(), Qt::CaseInsensitive);
}

bool IsLocalTerrainLayerId(const QString& id)
{
    return id.startsWith("jqt:");
}

bool IsGlobeOsgbLayerId(const QString& id)
{
    return id.startsWith("osgb:");
}

bool IsKmlLayerId(const QString& id)
{
    return StartsWithAny(id, KmlPrefixes);
}

bool IsGlobeVectorLayerId(const QString& id)
{
    return id.startsWith("vector_globe:");
}

bool IsVectorConstraintLayerId(const QString& id)
{
    return StartsWithAny(id, ConstraintPrefixes);
}

bool IsSharedConstraintLayerId(const QString& id)
{
    return id.startsWith(ConstraintPrefixes.last());
}

bool IsBuildingExtractionLayerId(const QString& id)
{
    return id == BuildingExtractionLayerId;
}

bool IsPlanarRasterLayerId(const QString& id)
{
    return id.startsWith("planar_dom:") || id.startsWith("planar_image:") ||
           IsPlanarElevationLayerId(id);
}

bool IsPlanarElevationLayerId(const QString& id)
{
    return id.startsWith("planar_dsm:") || id.startsWith("planar_dem:");
}

bool IsPlanarOsgbLayerId(const QString& id)
{
    return id.startsWith("planar_osgb:");
}

bool IsPlanarPointCloudLayerId(const QString& id)
{
    return id.startsWith("planar_jqc:") || id.startsWith("planar_las:");
}

bool IsProjectedDomLayerId(const QString& id)
{
    return id.startsWith("projected_dom:");
}

bool IsProjectedDsmLayerId(const QString& id)
{
    return id.startsWith("projected_dsm:");
}

bool IsProjectedPointCloudLayerId(const QString& id)
{
    return id.startsWith("projected_jqc:") || id.startsWith("projected_las:");
}

bool IsProjectedOsgbLayerId(const QString& id)
{
    return id.startsWith("projected_osgb:");
}

QString MakeLocalTerrainLayerId(const QString& path)
{
    return "jqt:" + CleanLayerPath(path);
}

QString MakeGlobeOsgbLayerId(const QString& path)
{
    return "osgb:" + CleanLayerPath(path);
}

QString MakeKmlLayerId(int number, int target)
{
    return NumberedId(KmlPrefixes, target, number);
}

QString MakeConstraintLineLayerId(int number, int target)
{
    return NumberedId(ConstraintPrefixes, target, number);
}

QString MakeGlobeVectorLayerId(int number)
{
    return "vector_globe:" + QString::number(number);
}

QString MakePlanarLayerId(const QString& kind, const QString& path)
{
    return "planar_" + kind + ':' + CleanLayerPath(path);
}

QString MakeProjectedLayerId(const QString& kind, const QString& path)
{
    return "projected_" + kind + ':' + CleanLayerPath(path);
}

QString MakeProjectedLasLayerId(QStringList paths)
{
    // a.las and A.las are two files, and need an order too.
    std::ranges::sort(paths, {},
                      [](const QString& path) { return std::pair(path.toCaseFolded(), path); });
    return "projected_las:" + paths.join('|');
}

QString LocalTerrainPathFromLayerId(const QString& id)
{
    return IsLocalTerrainLayerId(id) ? SourcePathFromLayerId(id) : QString();
}

QString GlobeOsgbPathFromLayerId(const QString& id)
{
    return IsGlobeOsgbLayerId(id) ? SourcePathFromLayerId(id) : QString();
}

QString SourcePathFromLayerId(const QString& id)
{
    return id.section(':', 1);
}

int ConstraintLineIndexFromLayerId(const QString& id)
{
    return IsVectorConstraintLayerId(id) ? NumberIn(id.section(':', -1)) : -1;
}

} // namespace Terrolan
