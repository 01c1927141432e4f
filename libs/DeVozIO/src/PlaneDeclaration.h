#pragma once

#include "coordinates/CoordinateRecords.h"
#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"
#include "jobs/Progress.h"
#include "raster/RasterGeometry.h"

#include <QStringList>

#include <functional>

// The coordinate systems that files declare, before and after a T47 set has moved their data. They
// are texts that GDAL reads, such as WKT. A text that is empty or not understood says nothing, and
// one that names a file or an address isn't followed.
namespace DeVozIO {

/// The plane as WKT, by its registered code where there is one. A projection height can't be
/// declared, nor can mirrored axes: for those it is empty.
std::string DeclaredPlane(const JqDomain::GaussProjectionSettings& plane);

/// The central meridian of a declared Gauss plane on CGCS2000 or a datum like it, without a zone
/// number; else 0.
double DeclaredMeridian(const std::string& declared);

/// The zone of a declared UTM system in the north on WGS 84, which drone programs choose by
/// themselves; else 0.
int DeclaredUtmZone(const std::string& declared);

/// The name of the declared system when it can't be the plane on which the conversion takes its
/// data to lie; else empty.
std::string ContradictingSystem(const std::string& declared, const JqDomain::T47ParameterSet& set,
                                const JqDomain::SourceCoordinates& source);

/// Those of the files that contradict the source, as "a.tif：WGS 84 / UTM zone 50N". Throws
/// `Canceled` when asked to.
QStringList FindContradictions(const QStringList& files,
                               const std::function<std::string(const std::string&)>& readDeclared,
                               const JqDomain::T47ParameterSet& set,
                               const JqDomain::SourceCoordinates& source,
                               const JqShared::ProgressCallback& progress,
                               const JqShared::CancelCallback& canceled);

/// Whether the declared heights lie above the sea already, while the set's height fit begins at the
/// ellipsoid. Only a set that was made with latitudes tells.
bool HeightsAreFitted(const std::string& declared, const JqDomain::T47ParameterSet& set);

/// Those of the files for which that is so. Throws `Canceled` when asked to.
QStringList FindFittedHeights(const QStringList& files,
                              const std::function<std::string(const std::string&)>& readDeclared,
                              const JqDomain::T47ParameterSet& set,
                              const JqShared::ProgressCallback& progress,
                              const JqShared::CancelCallback& canceled);

/// What the moved data declare: as before while that still holds, else the set's plane.
std::string DeclarationAfter(const std::string& declared, const JqDomain::T47ParameterSet& set,
                             const JqDomain::SourceCoordinates& source);

/// Stops a run whose file contradicts the source, unless the user has confirmed it.
void RequireSourcePlane(const std::string& declared, const JqDomain::T47ParameterSet& set,
                        const JqDomain::SourceCoordinates& source);

/// Stops a run whose raster, or whose cloud seen as one, lies in degrees by its own numbers. Often
/// nothing declares that.
void RequirePlaneCoordinates(const JqDomain::GeoTransform& place, int width, int height);

/// As "CGCS2000 / 3-degree Gauss-Kruger CM 117E".
std::string SystemName(const std::string& declared);

/// "EPSG:4548" for a registered system, else the text itself.
std::string ShortestDeclaration(const std::string& wkt);

} // namespace DeVozIO
