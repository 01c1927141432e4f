#include "rinex/PositionPlan.h"

#include "coordinates/GeodeticConversions.h"
#include "rinex/ControlPointMatch.h"
#include "rinex/RinexModifyService.h"

#include <cmath>

namespace JqService {
namespace {

using namespace JqDomain;

constexpr double TallestMast = 100;
constexpr double PositionTolerance = 1e-3; // metres; headers hold tenths of a millimetre

/// Nothing typed is 0.
bool ReadAntennaHeight(const NamedObservation& observation, double& metres)
{
    return observation.antennaHeight.empty() ||
           RinexModifyService::ParseHeight(observation.antennaHeight, metres);
}

std::string DescribeMatches(std::size_t count, const std::string& name)
{
    return count == 0 ? "未找到同名控制点：" + name
                      : "控制点文件中有 " + std::to_string(count) + " 个坐标不同的“" + name +
                            "”，无法确定用哪一个";
}

} // namespace

PositionPlan PlanPositions(const std::vector<RinexControlPoint>& points,
                           const std::vector<NamedObservation>& observations, bool atPhaseCentre)
{
    PositionPlan plan;
    for (const NamedObservation& observation : observations) {
        const std::string& name = observation.pointName;
        const auto matches = MatchControlPoints(points, name);
        plan.lacksPoints = plan.lacksPoints && matches.empty();
        double antennaHeight = 0;
        if (matches.size() != 1) {
            plan.leftOut.push_back(DescribeMatches(matches.size(), name));
        } else if (atPhaseCentre && !ReadAntennaHeight(observation, antennaHeight)) {
            plan.leftOut.push_back(name + " 的仪器高“" + observation.antennaHeight +
                                   "”不是有效数字，未修改");
        } else if (antennaHeight > TallestMast) {
            plan.leftOut.push_back(name + " 的仪器高“" + observation.antennaHeight +
                                   "”过大，未修改：以毫米为单位时请写上 mm");
        } else {
            const RinexControlPoint& point = *matches.front();
            plan.items.push_back({observation.file.path, name, point.latitude, point.longitude,
                                  point.ellipsoidalHeight, antennaHeight, atPhaseCentre});
            if (auto doubt = DescribeMisplacement(points, point, observation.file); !doubt.empty())
                plan.doubts.push_back(std::move(doubt));
        }
    }
    return plan;
}

UCoordinatePoint PositionOf(const PositionUpdateItem& item)
{
    return JqAlgorithm::GeodeticToGeocentric(item.latitude, item.longitude,
                                             item.ellipsoidalHeight +
                                                 (item.addAntennaHeight ? item.antennaHeight : 0));
}

std::string DescribeOtherPosition(const std::vector<RinexControlPoint>& points,
                                  const NamedObservation& observation, bool atPhaseCentre)
{
    if (points.empty())
        return {};
    const PositionPlan plan = PlanPositions(points, {observation}, atPhaseCentre);
    if (!plan.leftOut.empty())
        return plan.leftOut.front();
    const auto known = PositionOf(plan.items.front());
    const RinexObservationInfo& file = observation.file;
    if (std::hypot(known.x - file.x, known.y - file.y, known.z - file.z) <= PositionTolerance)
        return {};
    return "文件头中的坐标不是控制点“" + plan.items.front().markerName +
           "”的已知坐标，或不在所选的高程位置。请先“修改观测基站坐标”。";
}

} // namespace JqService
