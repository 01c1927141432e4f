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

const JqDomain::EllipsoidParameters& Wgs84()
{
    static const JqDomain::EllipsoidParameters wgs84{"WGS84", 6378137, 298.257223563};
    return wgs84;
}

/// The POS file's seconds count from 2000, the trajectory's from 1970.
std::vector<TrajectoryEpoch> InSpace(std::span<const JqDomain::DjiPosEpoch> epochs)
{
    constexpr double SecondsTo2000 = 946684800;
    std::vector<TrajectoryEpoch> converted;
    converted.reserve(epochs.size());
    for (const auto& [time, latitude, longitude, height, quality] : epochs) {
        const auto [x, y, z] = ToGeocentric({latitude, longitude, height}, Wgs84());
        converted.push_back({SecondsTo2000 + time, quality, x, y, z});
    }
    return converted;
}

} // namespace

JqDomain::PpkSolutionClass ClassifySolution(int before, int after)
{
    using namespace JqDomain::DjiPosQuality;
    if (before == Fixed && after == Fixed)
        return {"GD", 1, 0.03, 0.06, true};
    if (before == Float || after == Float)
        return {"FD", 0, 0.2, 0.3, true};
    return {.rtk = "DD"};
}

double ExposureTime(const JqDomain::DjiMrkExposure& exposure)
{
    return JqDomain::Gnss::GpsWeekToGpsSeconds(exposure.week, exposure.secondsOfWeek);
}

CameraTrajectory::CameraTrajectory(std::vector<TrajectoryEpoch> epochs,
                                   JqDomain::EllipsoidParameters ellipsoid)
    : m_epochs(std::move(epochs)), m_times(TimesOf(m_epochs)), m_ellipsoid(std::move(ellipsoid))
{
}

CameraTrajectory::CameraTrajectory(std::span<const JqDomain::DjiPosEpoch> epochs)
    : CameraTrajectory(InSpace(epochs), Wgs84())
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
    const Triple camera = antenna + LocalFrameAxes(antenna, true, m_ellipsoid) * offset;
    return {.position = camera,
            .geodetic = ToGeodetic(camera, m_ellipsoid),
            .status = alike ? after.status : 0,
            .solution =
                ClassifySolution(m_epochs[around->before].status, m_epochs[around->after].status)};
}

} // namespace JqAlgorithm::Gnss
