#include "drone/ExposureTrajectory.h"

#include "AngleUnits.h"
#include "gnss/GpsTime.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

constexpr double SecondsPerWeek = JqDomain::Gnss::SecondsPerWeek;
constexpr double GpsSecondsAt2000 = 630720000;
constexpr double Wgs84SemiMajorAxis = 6378137;
constexpr double Wgs84EccentricitySquared = 0.0066943799901413165;

std::vector<double> TimesOf(std::span<const DjiPosEpoch> epochs)
{
    std::vector<double> times(epochs.size());
    std::ranges::transform(epochs, times.begin(), &DjiPosEpoch::time);
    return times;
}

UCoordinatePoint Interpolate(const DjiPosEpoch& left, const DjiPosEpoch& right, double time)
{
    const double f = right.time > left.time ? (time - left.time) / (right.time - left.time) : 0;
    return {std::lerp(left.latitude, right.latitude, f),
            left.longitude + std::remainder(right.longitude - left.longitude, 360) * f,
            std::lerp(left.ellipsoidHeight, right.ellipsoidHeight, f)};
}

UCoordinatePoint AntennaToCamera(const UCoordinatePoint& antenna, const DjiMrkExposure& offsets)
{
    const double sine = std::sin(antenna.x / DegreesPerRadian);
    const double cosine = std::cos(antenna.x / DegreesPerRadian);
    const double w2 = 1 - Wgs84EccentricitySquared * sine * sine;
    const double normalRadius = Wgs84SemiMajorAxis / std::sqrt(w2);
    const double meridianRadius = normalRadius * (1 - Wgs84EccentricitySquared) / w2;

    UCoordinatePoint camera = antenna;
    camera.x += offsets.north / (meridianRadius + antenna.z) * DegreesPerRadian;
    if (std::abs(cosine) > 1e-12)
        camera.y += offsets.east / ((normalRadius + antenna.z) * cosine) * DegreesPerRadian;
    camera.z -= offsets.vertical;
    return camera;
}

} // namespace

PpkSolutionClass ClassifySolution(int qualityLeft, int qualityRight)
{
    if (qualityLeft == DjiPosQuality::Fixed && qualityRight == DjiPosQuality::Fixed)
        return {"GD", 1, 0.03, 0.06, true};
    if (qualityLeft == DjiPosQuality::Float || qualityRight == DjiPosQuality::Float)
        return {"FD", 0, 0.2, 0.3, true};
    return {.rtk = "DD"};
}

ExposureTrajectory::ExposureTrajectory(std::span<const DjiPosEpoch> epochs)
    : m_epochs(epochs), m_times(TimesOf(epochs))
{
}

std::optional<ExposurePoint> ExposureTrajectory::Locate(const DjiMrkExposure& exposure) const
{
    const double time = exposure.week * SecondsPerWeek - GpsSecondsAt2000 + exposure.secondsOfWeek;
    const auto around = m_times.Around(time);
    if (!around)
        return std::nullopt;
    const DjiPosEpoch &left = m_epochs[around->before], &right = m_epochs[around->after];
    return ExposurePoint{AntennaToCamera(Interpolate(left, right, time), exposure),
                         ClassifySolution(left.quality, right.quality)};
}

} // namespace JqAlgorithm
