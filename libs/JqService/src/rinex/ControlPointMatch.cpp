#include "rinex/ControlPointMatch.h"

#include "coordinates/GeodeticConversions.h"
#include "gnss/conversion/ReceiverHeights.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>

namespace JqService {
namespace {

using namespace JqDomain;
using JqAlgorithm::Gnss::MostReceiverError;

constexpr double LargestOffset = 100; // metres; a receiver alone finds itself within tens

} // namespace

std::vector<const RinexControlPoint*>
MatchControlPoints(const std::vector<RinexControlPoint>& points, const std::string& name)
{
    const QString wanted = ToQString(name).trimmed();
    for (const auto letterCase : {Qt::CaseSensitive, Qt::CaseInsensitive}) {
        std::vector<const RinexControlPoint*> matches;
        for (const RinexControlPoint& point : points) {
            const auto isSamePlace = [&](const RinexControlPoint* other) {
                return std::tie(point.x, point.y, point.z) ==
                       std::tie(other->x, other->y, other->z);
            };
            if (ToQString(point.name).trimmed().compare(wanted, letterCase) == 0 &&
                std::ranges::none_of(matches, isSamePlace))
                matches.push_back(&point);
        }
        if (!matches.empty())
            return matches;
    }
    return {};
}

std::string DescribeMisplacement(const std::vector<RinexControlPoint>& points,
                                 const RinexControlPoint& point, const RinexObservationInfo& file)
{
    const auto distanceTo = [&](const RinexControlPoint& other) {
        const auto there = JqAlgorithm::GeodeticToGeocentric(other.latitude, other.longitude,
                                                             file.ellipsoidalHeight);
        return std::hypot(there.x - file.x, there.y - file.y, there.z - file.z);
    };
    const double distance = distanceTo(point);
    const std::string name = QFileInfo(ToQString(file.path)).fileName().toStdString();
    const double rise = std::abs(point.ellipsoidalHeight - file.ellipsoidalHeight);
    const bool isUnknown = file.x == 0 && file.y == 0 && file.z == 0;
    if (!isUnknown && distance <= MostReceiverError && rise > MostReceiverError)
        return name + " 的概略高程与控制点 " + point.name + " 相差约 " +
               JqShared::FormatFixedNumber(rise, 0) + " 米，请核实控制点的高程是不是大地高";
    if (isUnknown || distance <= LargestOffset)
        return {};
    const RinexControlPoint& nearest = *std::ranges::min_element(points, {}, distanceTo);
    return name + " 的概略位置距控制点 " + point.name + " " +
           JqShared::FormatFixedNumber(distance / 1000, 1) + " km" +
           (distanceTo(nearest) <= LargestOffset ? "，而与控制点 " + nearest.name + " 的位置相符"
                                                 : "");
}

} // namespace JqService
