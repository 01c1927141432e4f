#include "gnss/flights/FlightBases.h"

#include "FindRecord.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/flights/DronePhotoStatus.h"
#include "rinex/RinexHeaderText.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <set>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqShared::FormatFixedNumber;

namespace {

bool HasRoughPosition(const Project& project, const ObservationFile& base)
{
    std::string source;
    const ObservationFile placed = ResolveStationCoordinate(project, base, &source);
    return placed.hasPosition && source == ObservedPositionSource &&
           !std::ranges::count(base.importWarnings, EditedPositionNote) &&
           !JqIO::IsCorrectedCopy(ToQString(base.path));
}

/// Empty when the position proves to be good.
std::string WarningOf(const ObservationFile& base, const AdjustedPoint* adjusted)
{
    constexpr double Exact = 0.05;
    const std::string& name = base.station;
    if (!adjusted)
        return "基站 " + name +
               " 采用观测文件里的坐标。它若只是接收机单点定位的近似值，全部照片会一起偏移几米。"
               "请在“站点”页点选 " +
               name +
               "，填写或确认它的准确坐标，按“应用站点坐标”，再计算一次；也可以导入同名控制点";
    const double distance =
        std::hypot(adjusted->xyz[0] - base.position[0], adjusted->xyz[1] - base.position[1],
                   adjusted->xyz[2] - base.position[2]);
    if (distance < Exact)
        return {};
    const auto& [latitude, longitude, height] = adjusted->geodetic;
    return "基站 " + name + " 采用观测文件里的近似坐标，离它的平差坐标 " +
           FormatFixedNumber(distance, 2) + " 米，全部照片会一起偏移这么多。平差坐标：纬度 " +
           JqShared::FormatDms(latitude, 2) + "，经度 " + JqShared::FormatDms(longitude, 3) +
           "，大地高 " + FormatFixedNumber(height, 3) + " 米。请在“站点”页右键点选 " + name +
           "，“添加到控制点”，再计算一次";
}

} // namespace

std::vector<std::string> WarnOfRoughBases(const Project& project, const AdjustmentResult* adjusted)
{
    std::vector<std::string> warnings;
    std::set<std::string> seen;
    for (const DroneFlight& flight : project.droneFlights) {
        std::vector<const BaselineTask*> tasks = FindSolvedFlightTasks(project, flight);
        const bool isSolved = !tasks.empty();
        if (!isSolved)
            tasks = {FindBaselineTask(project, flight.taskId)};
        for (const BaselineTask* task : tasks) {
            const ObservationFile* base =
                task ? JqShared::FindRecord(project.files, &ObservationFile::id, task->fromFile)
                     : nullptr;
            if (!base || !seen.insert(base->station).second)
                continue;
            if (isSolved && !task->result.ppkBaseWarning.empty())
                warnings.push_back(task->result.ppkBaseWarning + "。全部照片会一起偏移这么多");
            if (!HasRoughPosition(project, *base))
                continue;
            const AdjustedPoint* point =
                adjusted
                    ? JqShared::FindRecord(adjusted->points, &AdjustedPoint::name, base->station)
                    : nullptr;
            if (std::string warning = WarningOf(*base, point); !warning.empty())
                warnings.push_back(std::move(warning));
        }
    }
    return warnings;
}

} // namespace JqService::Gnss
