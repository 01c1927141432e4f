#include "gnss/flights/CameraTrajectory.h"

#include "drone/ExposureTrajectory.h"
#include "gnss/GpsTime.h"
#include "gnss/LocalFrame.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::TrajectoryEpoch;

namespace {

constexpr double SameMomentSeconds = 1e-6;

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
    : m_epochs(std::move(epochs)), m_ellipsoid(std::move(ellipsoid))
{
    std::vector<double> times(m_epochs.size());
    std::ranges::transform(m_epochs, times.begin(), &TrajectoryEpoch::time);
    m_usable =
        !times.empty() && std::ranges::adjacent_find(times, std::greater_equal()) == times.end();
    m_maximumGap = MaximumEpochGap(times);
}

CameraFix CameraTrajectory::Locate(const JqDomain::DjiMrkExposure& exposure) const
{
    const double time = ExposureTime(exposure);
    const auto after =
        std::ranges::lower_bound(m_epochs, time - SameMomentSeconds, {}, &TrajectoryEpoch::time);
    const bool onEpoch = after != m_epochs.end() && after->time - time <= SameMomentSeconds;
    if (!onEpoch && (after == m_epochs.end() || after == m_epochs.begin()))
        return {.fault = "曝光时间超出轨迹范围"};
    const auto before = onEpoch ? after : after - 1;
    if (after->time - before->time > m_maximumGap)
        return {.fault = "曝光时刻跨轨迹缺测段"};

    const Triple antenna = Interpolate(*before, *after, time);
    const Triple offset{exposure.east, exposure.north, -exposure.vertical};
    const bool alike =
        before->status == after->status && (after->status == 1 || after->status == 2);
    return {.position = antenna + LocalFrameAxes(antenna, true, m_ellipsoid) * offset,
            .status = alike ? after->status : 0};
}

} // namespace JqAlgorithm::Gnss
