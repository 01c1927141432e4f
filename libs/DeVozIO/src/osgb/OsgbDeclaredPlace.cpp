#include "osgb/OsgbDeclaredPlace.h"

#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "osgb/OsgbPlacement.h"
#include "text/Utf8.h"

#include <QRegularExpression>

#include <memory>

namespace DeVozIO {
namespace {

using namespace JqDomain;

bool IsOnGlobe(const CoordinatePoint& place)
{
    return std::abs(place.x) <= 360 && std::abs(place.y) <= 90;
}

std::optional<OsgbInsertTransform> PlaceInLocalSystem(const ObliqueIndexData& index)
{
    static const QRegularExpression system(R"(^ENU:\s*([-+.\d]+)\s*,\s*([-+.\d]+))",
                                           QRegularExpression::CaseInsensitiveOption);
    const auto match = system.match(ToQString(index.srs));
    bool reads[2] = {};
    const CoordinatePoint place{match.captured(2).toDouble(reads),
                                match.captured(1).toDouble(reads + 1), 0};
    if (!reads[0] || !reads[1] || !IsOnGlobe(place))
        return {};
    OsgbInsertTransform insert{.translation = place};
    insert.matrix[12] = index.origin.x;
    insert.matrix[13] = index.origin.y;
    insert.matrix[14] = index.origin.z;
    return insert;
}

bool ReadSystem(const ObliqueIndexData& index, OGRSpatialReference& system)
{
    return JqGdal::ReadUntrustedSystem(index.srs, system) ||
           (index.epsgCode > 0 && system.importFromEPSG(index.epsgCode) == OGRERR_NONE);
}

} // namespace

bool IsLocalOsgbSystem(const std::string& srs)
{
    return ToQString(srs).startsWith("ENU:", Qt::CaseInsensitive);
}

std::optional<OsgbInsertTransform> FindDeclaredOsgbPlace(const ObliqueIndexData& index)
{
    if (IsLocalOsgbSystem(index.srs))
        return PlaceInLocalSystem(index);

    JqGdal::InitializeGdalOnce();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    OGRSpatialReference system, globe;
    if (!ReadSystem(index, system) || !(system.IsProjected() || system.IsGeographic()) ||
        globe.importFromEPSG(4490) != OGRERR_NONE)
        return {};
    system.StripVertical();
    for (OGRSpatialReference* each : {&system, &globe})
        each->SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
    const std::unique_ptr<OGRCoordinateTransformation> toGlobe(
        OGRCreateCoordinateTransformation(&system, &globe));
    if (!toGlobe)
        return {};
    const auto placeOf = [&](CoordinatePoint point) -> std::optional<CoordinatePoint> {
        if (!toGlobe->Transform(1, &point.x, &point.y))
            return {};
        return point;
    };
    const CoordinatePoint origin = JqAlgorithm::OriginEastFirst(index.origin);
    const auto place = placeOf(origin);
    if (!place || !IsOnGlobe(*place) || !JqGdal::IsUsedAt(system, place->x, place->y))
        return {};
    OsgbInsertTransform insert{.translation = *place};
    if (system.IsProjected())
        JqAlgorithm::AlignWithPlane(origin, placeOf, insert);
    return insert;
}

} // namespace DeVozIO
