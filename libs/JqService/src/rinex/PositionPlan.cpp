#include "rinex/PositionPlan.h"

#include "rinex/ControlPointMatch.h"
#include "rinex/RinexModifyService.h"

#include <algorithm>

namespace JqService {
namespace {

using namespace JqDomain;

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
        double antennaHeight = 0;
        if (matches.size() != 1) {
            plan.leftOut.push_back(DescribeMatches(matches.size(), name));
        } else if (atPhaseCentre && !ReadAntennaHeight(observation, antennaHeight)) {
            plan.leftOut.push_back(name + " 的仪器高“" + observation.antennaHeight +
                                   "”不是有效数字，未修改");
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

bool ContradictsControlPoint(const std::vector<RinexControlPoint>& points,
                             const NamedObservation& observation)
{
    double antennaHeight = 0;
    (void)ReadAntennaHeight(observation, antennaHeight);
    return !std::ranges::all_of(MatchControlPoints(points, observation.pointName),
                                [&](const RinexControlPoint* point) {
                                    return StatesPosition(observation.file, *point, antennaHeight);
                                });
}

} // namespace JqService
