#include "vector/KmlCrsRecommendation.h"

#include "MapExtent.h"
#include "PlaneDeclaration.h"
#include "coordinates/CoordinateRecords.h"
#include "coordinates/MeridianOfEasting.h"

namespace DeVozService {

using namespace JqDomain;

namespace {

constexpr MapExtent China{73, 136, 18, 54};
constexpr int FirstZone = 25, LastZone = 45;

int ZoneOf(double longitude)
{
    return int(NearestThreeDegreeCentralMeridian(longitude) / 3);
}

/// Around the finite vertices.
std::optional<MapExtent> ExtentOf(const std::vector<KmlFeature>& features)
{
    std::optional<MapExtent> all;
    for (const KmlFeature& feature : features)
        for (const auto& part : feature.parts)
            for (const CoordinatePoint& vertex : part)
                if (const MapExtent spot{vertex.x, vertex.x, vertex.y, vertex.y}; vertex.IsFinite())
                    all = all.value_or(spot).United(spot);
    return all;
}

} // namespace

std::optional<KmlCrsRecommendation> RecommendKmlTargetCrs(const KmlImportResult& geographic,
                                                          double mapEast,
                                                          const std::string& mapSystem)
{
    const auto box = ExtentOf(geographic.features);
    if (!box)
        return std::nullopt;
    const double longitude = (box->minX + box->maxX) / 2, latitude = (box->minY + box->maxY) / 2;
    if (!China.Contains(longitude, latitude))
        return std::nullopt;
    const int utmZone = DeVozIO::DeclaredUtmZone(mapSystem);
    if (constexpr double BesideZone = 6; std::abs(6 * utmZone - 183 - longitude) < BesideZone)
        return KmlCrsRecommendation{QString("EPSG:%1").arg(32600 + utmZone),
                                    QString("WGS 84 / UTM zone %1N").arg(utmZone),
                                    "当前视图中的图层采用此坐标系。"};

    const bool isNumbered = mapEast >= FirstZone * 1e6 && mapEast < (LastZone + 1) * 1e6;
    const int own = std::clamp(ZoneOf(longitude), FirstZone, LastZone);
    constexpr double BesideMap = 20'000;
    const auto meridian = JqAlgorithm::MeridianOfEasting(latitude, longitude, mapEast, BesideMap);
    const int zone = meridian ? std::clamp(int(*meridian / 3), FirstZone, LastZone) : own;
    QString note =
        QString("根据 KML 中心经度 %1° 推荐中央经线 %2°。").arg(longitude, 0, 'f', 6).arg(3 * zone);
    note +=
        isNumbered ? QString("东坐标带带号 %1，与当前视图一致。").arg(zone) : "东坐标不带带号。";
    if (zone != own)
        note += " 数据在相邻的三度带内，但当前视图采用此中央子午线。";
    if (ZoneOf(box->minX) != ZoneOf(box->maxX))
        note += " 数据跨越多个三度带，当前按范围中心推荐。";
    return KmlCrsRecommendation{
        QString("EPSG:%1").arg((isNumbered ? 4488 : 4509) + zone),
        isNumbered ? QString("CGCS2000 / 3-degree Gauss-Kruger zone %1").arg(zone)
                   : QString("CGCS2000 / 3-degree Gauss-Kruger CM %1E").arg(3 * zone),
        note};
}

} // namespace DeVozService
