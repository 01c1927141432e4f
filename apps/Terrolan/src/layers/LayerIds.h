#pragma once

#include <QString>
#include <QStringList>

// A layer id names a layer in trees, commands and the saved state: a prefix for view and kind,
// then a path or a number. The same file gives the same id in every run. An online layer's id is
// the key of its imagery source.
namespace Terrolan {

inline const QString BuildingExtractionLayerId = "planar_vector:building_extraction";

/// Trimmed, with forward slashes: the form of every path that becomes a layer.
QString CleanLayerPath(const QString& path);
/// For messages: with the system's own separators.
QString ShownPath(const QString& path);
/// The file's name without its last suffix.
QString LayerDisplayName(const QString& path);
/// Whether the file is one of the former packages .jqt, .jqf and .jqc.
bool IsLegacyPackageSuffix(const QString& path);

bool IsLocalTerrainLayerId(const QString& id);
bool IsGlobeOsgbLayerId(const QString& id);
bool IsKmlLayerId(const QString& id);
bool IsGlobeVectorLayerId(const QString& id);
bool IsVectorConstraintLayerId(const QString& id);
/// A constraint line that stands in the planar and in the projected tree.
bool IsSharedConstraintLayerId(const QString& id);
bool IsBuildingExtractionLayerId(const QString& id);
bool IsPlanarRasterLayerId(const QString& id);
bool IsPlanarElevationLayerId(const QString& id);
bool IsPlanarOsgbLayerId(const QString& id);
bool IsPlanarPointCloudLayerId(const QString& id);
bool IsProjectedDomLayerId(const QString& id);
bool IsProjectedDsmLayerId(const QString& id);
bool IsProjectedPointCloudLayerId(const QString& id);
bool IsProjectedOsgbLayerId(const QString& id);

QString MakeLocalTerrainLayerId(const QString& path);
QString MakeGlobeOsgbLayerId(const QString& path);
/// `target`: 0 globe, 1 planar, 2 projected. Empty for any other.
QString MakeKmlLayerId(int number, int target);
/// `target`: 0 planar, 1 projected, 2 both. Empty for any other.
QString MakeConstraintLineLayerId(int number, int target);
QString MakeGlobeVectorLayerId(int number);
/// `kind`: "dom", "dsm", "osgb", "jqc" (a .jlas package) or "las".
QString MakePlanarLayerId(const QString& kind, const QString& path);
QString MakeProjectedLayerId(const QString& kind, const QString& path);
/// One layer of several LAS files; their order plays no part.
QString MakeProjectedLasLayerId(QStringList paths);

/// Empty for an id of another family.
QString LocalTerrainPathFromLayerId(const QString& id);
QString GlobeOsgbPathFromLayerId(const QString& id);
/// What follows the prefix of any id.
QString SourcePathFromLayerId(const QString& id);

/// -1 for an id of another family, or one that doesn't end in a number.
int ConstraintLineIndexFromLayerId(const QString& id);

} // namespace Terrolan
