#include "gnss/flights/CameraTrajectory.h"

#include "gnss/GpsTime.h"
#include "gnss/LocalFrame.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::TrajectoryEpoch;

namespace {

std::vector<double> TimesOf(const std::vector<TrajectoryEpoch>& epochs)
{
    std::vector<double> times(epochs.size());
    std::ranges::transform(epochs, times.begin(), &TrajectoryEpoch::time);
    return times;
}

Triple Interpolate(const TrajectoryEpoch& before, const TrajectoryEpoch& after, double time)
{
    const double span = after.time - before.time;
    const double f = span > 0 ? (time - before.time) / span : 0;
    return {std::lerp(before.x, after.x, f), std::lerp(before.y, after.y, f),
            std::lerp(before.z, after.z, f)};
}

} // namespace

double ExposureTime(const JqDomain::DjiMrkExposure& exposure)
{
    return JqDomain::Gnss::GpsWeekToGpsSeconds(exposure.week, exposure.secondsOfWeek);
}

CameraTrajectory::CameraTrajectory(std::vector<TrajectoryEpoch> epochs,
                                   JqDomain::EllipsoidParameters ellipsoid)
    : m_epochs(std::move(epochs)), m_times(TimesOf(m_epochs)), m_ellipsoid(std::move(ellipsoid))
{
}

bool CameraTrajectory::IsUsable() const
{
    return !m_epochs.empty() &&
           std::ranges::adjacent_find(m_epochs, std::greater_equal(), &TrajectoryEpoch::time) ==
               m_epochs.end();
}

CameraFix CameraTrajectory::Locate(const JqDomain::DjiMrkExposure& exposure) const
{
    const double time = ExposureTime(exposure);
    const auto around = m_times.Around(time);
    if (!around)
        return {.fault = m_times.Cover(time) ? "曝光时刻跨轨迹缺测段" : "曝光时间超出轨迹范围"};
    // On an epoch, its status alone counts.
    const TrajectoryEpoch& before =
        m_epochs[m_times.IsAt(around->after, time) ? around->after : around->before];
    const TrajectoryEpoch& after =
        m_epochs[m_times.IsAt(around->before, time) ? around->before : around->after];

    const Triple antenna = Interpolate(before, after, time);
    const Triple offset{exposure.east, exposure.north, -exposure.vertical};
    const bool alike = before.status == after.status && (after.status == 1 || after.status == 2);
    return {.position = antenna + LocalFrameAxes(antenna, true, m_ellipsoid) * offset,
            .status = alike ? after.status : 0};
}

} // namespace JqAlgorithm::Gnss
