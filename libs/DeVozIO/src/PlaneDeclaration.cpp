#include "PlaneDeclaration.h"

#include "Errors.h"
#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "coordinates/T47PointChain.h"
#include "raster/RasterFootprint.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <map>

namespace DeVozIO {

using namespace JqDomain;

namespace {

/// What a projected system can say of a plane.
struct DeclarablePlane {
    double centralMeridian = 0;
    double falseEasting = 500000; // with the zone number
    double falseNorthing = 0;
    double scaleFactor = 1;
};

DeclarablePlane DeclarablePart(const GaussProjectionSettings& plane)
{
    const auto origin = JqAlgorithm::GaussKrugerForward({0, plane.centralMeridian, 0}, plane);
    return {plane.centralMeridian, origin.y, origin.x, plane.scaleFactor};
}

bool Project(OGRSpatialReference& system, const DeclarablePlane& plane)
{
    return system.SetTM(0, plane.centralMeridian, plane.scaleFactor, plane.falseEasting,
                        plane.falseNorthing) == OGRERR_NONE;
}

/// Whatever its datum.
bool LiesOn(OGRSpatialReference system, DeclarablePlane plane)
{
    system.StripVertical();
    // Some programs write a meridian such as 116°20′ with few decimals.
    constexpr double sameMeridian = 1e-7;
    if (const double meridian = system.GetNormProjParm(SRS_PP_CENTRAL_MERIDIAN);
        std::abs(meridian - plane.centralMeridian) < sameMeridian)
        plane.centralMeridian = meridian;
    OGRSpatialReference expected;
    return system.IsProjected() && expected.SetProjCS("") == OGRERR_NONE &&
           expected.CopyGeogCSFrom(&system) == OGRERR_NONE && Project(expected, plane) &&
           JqGdal::IsSameHorizontalSystem(system, expected);
}

/// As WGS 84 and the ITRF are.
bool IsLikeCgcs2000(const OGRSpatialReference& system)
{
    return std::abs(system.GetSemiMajor() - EllipsoidParameters().semiMajorAxis) < 1;
}

/// The registry's planes on CGCS2000: every three degrees from 75° to 135°, with and without the
/// number of their zone, and the wide zones.
int RegisteredCode(const DeclarablePlane& plane)
{
    const double zone = plane.centralMeridian / 3, wideZone = (plane.centralMeridian + 3) / 6;
    if (zone != std::round(zone) || zone < 25 || zone > 45 || plane.scaleFactor != 1 ||
        plane.falseNorthing != 0)
        return 0;
    if (plane.falseEasting == 500000)
        return 4534 + int(zone) - 25;
    if (plane.falseEasting == zone * 1e6 + 500000)
        return 4513 + int(zone) - 25;
    const bool isWide = wideZone == std::round(wideZone);
    return isWide && plane.falseEasting == wideZone * 1e6 + 500000 ? 4491 + int(wideZone) - 13 : 0;
}

struct Datum {
    double semiMajorAxis;
    int code;
    const char* name;
};

/// The one that goes with the ellipsoid in China.
Datum DatumOf(const EllipsoidParameters& ellipsoid)
{
    for (const Datum& old : {Datum{6378245, 4214, "Beijing 1954"}, {6378140, 4610, "Xian 1980"}})
        if (old.semiMajorAxis == ellipsoid.semiMajorAxis)
            return old;
    return {6378137, 4490, "CGCS2000"};
}

bool FitsEllipsoidalHeights(const T47ParameterSet& set)
{
    return set.model == ConversionModel::FourParameter &&
           set.meridianSide == MeridianSide::Source && ChangesHeights(set);
}

/// The files of whose declaration `judge` says something, and that.
std::vector<std::pair<QString, std::string>>
JudgeFiles(const QStringList& files,
           const std::function<std::string(const std::string&)>& readDeclared,
           const std::function<std::string(const std::string&)>& judge,
           const JqShared::ProgressCallback& progress, const JqShared::CancelCallback& canceled)
{
    std::vector<std::pair<QString, std::string>> found;
    std::map<std::string, std::string> judgements; // by declaration, which most files share
    for (int done = 0; const QString& file : files) {
        JqShared::ThrowIfCanceled(canceled);
        JqShared::ReportProgress(progress, 100 * done++ / files.size());
        std::string declared;
        // A file that can't be read fails later, with its reason.
        if (!JqShared::Attempt(nullptr, [&] { declared = readDeclared(file.toStdString()); }))
            continue;
        const auto [judgement, isNew] = judgements.try_emplace(declared);
        if (isNew)
            judgement->second = judge(declared);
        if (!judgement->second.empty())
            found.emplace_back(file, judgement->second);
    }
    return found;
}

} // namespace

std::string DeclaredPlane(const GaussProjectionSettings& settings)
{
    if (!settings.northPositive || !settings.eastPositive)
        return {}; // GIS programs would mirror it
    JqGdal::InitializeGdalOnce();
    const DeclarablePlane plane = DeclarablePart(settings);
    const Datum datum = DatumOf(settings.ellipsoid);
    const int code = datum.code == 4490 ? RegisteredCode(plane) : 0;

    OGRSpatialReference geographic, system;
    const std::string name = std::string(datum.name) + " / Gauss-Kruger CM " +
                             JqShared::FormatFixedNumber(plane.centralMeridian, 8) + "E";
    const bool built = code ? system.importFromEPSG(code) == OGRERR_NONE
                            : geographic.importFromEPSG(datum.code) == OGRERR_NONE &&
                                  system.SetProjCS(name.c_str()) == OGRERR_NONE &&
                                  system.CopyGeogCSFrom(&geographic) == OGRERR_NONE &&
                                  Project(system, plane);
    const std::string wkt = built ? JqGdal::WktOf(system) : "";
    Require(!wkt.empty(), "无法构造 T47 目标投影信息");
    return wkt;
}

double DeclaredMeridian(const std::string& declared)
{
    JqGdal::InitializeGdalOnce();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    if (!JqGdal::ReadUntrustedSystem(declared, system))
        return 0;
    const double meridian = system.GetNormProjParm(SRS_PP_CENTRAL_MERIDIAN);
    return LiesOn(system, {meridian}) && IsLikeCgcs2000(system) ? meridian : 0;
}

int DeclaredUtmZone(const std::string& declared)
{
    JqGdal::InitializeGdalOnce();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    int isNorth = 0;
    if (!JqGdal::ReadUntrustedSystem(declared, system) || !IsLikeCgcs2000(system))
        return 0;
    system.StripVertical();
    const int zone = system.GetUTMZone(&isNorth);
    return isNorth ? zone : 0;
}

std::string ContradictingSystem(const std::string& declared, const T47ParameterSet& set,
                                const SourceCoordinates& source)
{
    JqGdal::InitializeGdalOnce();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    // A fit between two planes, applied to data of no known meridian, expects nothing.
    if (!JqGdal::ReadUntrustedSystem(declared, system) || system.IsLocal() ||
        source.centralMeridian == 0)
        return {};
    const bool projects = JqAlgorithm::T47PointChain(set, source).ChangesPlane();
    const bool isOrdinary =
        LiesOn(system, {source.centralMeridian}) && (!projects || IsLikeCgcs2000(system));
    // Planes with a projection height have no declaration of their own, so both are in use.
    if (isOrdinary ||
        (!projects && LiesOn(system, DeclarablePart(JqAlgorithm::OwnSourcePlane(set, source)))))
        return {};
    return SystemName(declared);
}

bool HeightsAreFitted(const std::string& declared, const T47ParameterSet& set)
{
    JqGdal::InitializeGdalOnce();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system;
    if (!FitsEllipsoidalHeights(set) || !JqGdal::ReadUntrustedSystem(declared, system) ||
        !system.IsCompound())
        return false;
    // Many files name a datum that is the ellipsoid, or just the unit of their heights.
    static const QRegularExpression aboveSea("EGM|geoid|Yellow Sea|黄海|高程基准",
                                             QRegularExpression::CaseInsensitiveOption);
    return QString(system.GetAttrValue("VERT_DATUM")).contains(aboveSea);
}

QStringList FindContradictions(const QStringList& files,
                               const std::function<std::string(const std::string&)>& readDeclared,
                               const T47ParameterSet& set, const SourceCoordinates& source,
                               const JqShared::ProgressCallback& progress,
                               const JqShared::CancelCallback& canceled)
{
    QStringList found;
    const auto judge = [&](const std::string& declared) {
        return ContradictingSystem(declared, set, source);
    };
    for (const auto& [file, system] : JudgeFiles(files, readDeclared, judge, progress, canceled))
        found << QFileInfo(file).fileName() + "：" + ToQString(system);
    return found;
}

QStringList FindFittedHeights(const QStringList& files,
                              const std::function<std::string(const std::string&)>& readDeclared,
                              const T47ParameterSet& set,
                              const JqShared::ProgressCallback& progress,
                              const JqShared::CancelCallback& canceled)
{
    QStringList found;
    const auto judge = [&](const std::string& declared) {
        return HeightsAreFitted(declared, set) ? declared : "";
    };
    if (FitsEllipsoidalHeights(set))
        for (const auto& judged : JudgeFiles(files, readDeclared, judge, progress, canceled))
            found << judged.first;
    return found;
}

void RequireSourcePlane(const std::string& declared, const T47ParameterSet& set,
                        const SourceCoordinates& source)
{
    const std::string system = source.isConfirmed ? "" : ContradictingSystem(declared, set, source);
    Require(system.empty(), "文件自带的坐标系“" + system + "”与原始坐标中央子午线 " +
                                JqShared::FormatShortestNumber(source.centralMeridian) +
                                "° 的平面不一致");
}

void RequirePlaneCoordinates(const GeoTransform& place, int width, int height)
{
    Require(JqAlgorithm::LiesInDegrees(place, width, height) != true,
            "文件里的坐标是经纬度，不是平面坐标，不能转换。请先投影到高斯平面，再转换投影后的文件");
}

std::string DeclarationAfter(const std::string& declared, const T47ParameterSet& set,
                             const SourceCoordinates& source)
{
    if (source.centralMeridian == 0)
        return declared;
    const auto plane = JqAlgorithm::TargetPlane(set, source);
    const bool changesMeridian =
        JqShared::CentralMeridiansDiffer(plane.centralMeridian, source.centralMeridian);
    if (declared.empty() && !changesMeridian)
        return {};
    OGRSpatialReference system;
    const bool fits = JqGdal::ReadUntrustedSystem(declared, system) &&
                      LiesOn(std::move(system), DeclarablePart(plane));
    const auto zoneOf = [](const GaussProjectionSettings& settings) {
        return JqAlgorithm::ZoneNumber(JqAlgorithm::CentralEasting(settings));
    };
    const bool isUntouched = !JqAlgorithm::T47PointChain(set, source).ChangesPlane() &&
                             zoneOf(plane) == zoneOf(JqAlgorithm::OwnSourcePlane(set, source)) &&
                             ContradictingSystem(declared, set, source).empty();
    return fits || isUntouched ? declared : DeclaredPlane(plane);
}

std::string SystemName(const std::string& declared)
{
    OGRSpatialReference system;
    const char* name = JqGdal::ReadUntrustedSystem(declared, system) ? system.GetName() : nullptr;
    return name && *name ? name : "未命名";
}

std::string ShortestDeclaration(const std::string& wkt)
{
    OGRSpatialReference system;
    const char* code =
        JqGdal::ReadUntrustedSystem(wkt, system) ? system.GetAuthorityCode(nullptr) : nullptr;
    return code ? std::string(system.GetAuthorityName(nullptr)) + ':' + code : wkt;
}

} // namespace DeVozIO
