#include "gnss/baselines/StationCoordinate.h"

#include "gnss/LocalFrame.h"
#include "text/Utf8.h"

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

std::vector<const ControlPoint*> ControlsNamed(const Project& project, const std::string& station)
{
    const QString name = ToQString(station).trimmed();
    std::vector<const ControlPoint*> matches;
    for (const ControlPoint& control : project.controls) {
        if (name.compare(ToQString(control.id).trimmed(), Qt::CaseInsensitive) == 0)
            matches.push_back(&control);
    }
    return matches;
}

/// Returns the source text.
std::string PlaceStation(const Project& project, ObservationFile& file)
{
    const auto& ellipsoid = project.sourceEllipsoid;
    const auto controls = ControlsNamed(project, file.station);
    if (controls.size() > 1) {
        file.hasPosition = false;
        return "同名控制点存在歧义，请检查点名";
    }
    if (controls.size() == 1) {
        const ControlPoint& control = *controls.front();
        const Triple geodetic = control.hasGeodeticInput
                                    ? control.geodeticInput
                                    : ToGeodetic(control.coordinate, ellipsoid);
        // The geocentre converts to three zeros, which would pass for a point on the equator.
        file.hasPosition = IsNearEarthSurface(geodetic) &&
                           (control.hasGeodeticInput || IsPlausibleGeocentric(control.coordinate));
        if (!file.hasPosition)
            return "控制点经纬度或椭球高无效";
        file.position = ToGeocentric(geodetic, ellipsoid);
        return ControlPointSourcePrefix + control.id;
    }
    for (const ApproximateStation& typed : project.approximateStations) {
        if (typed.id == file.station && typed.source == TypedStationSource) {
            file.hasPosition = true;
            file.position = ToGeocentric(typed.geodetic, ellipsoid);
            return "手工站点坐标";
        }
    }
    return ObservedPositionSource;
}

} // namespace

ObservationFile ResolveStationCoordinate(const Project& project, const ObservationFile& station,
                                         std::string* sourceText)
{
    ObservationFile resolved = station;
    std::string source = PlaceStation(project, resolved);
    if (sourceText)
        *sourceText = std::move(source);
    return resolved;
}

bool IsNearEarthSurface(const Triple& geodetic)
{
    return IsPlausibleGeodetic(geodetic) && std::abs(geodetic[2]) <= 100000;
}

} // namespace JqService::Gnss
