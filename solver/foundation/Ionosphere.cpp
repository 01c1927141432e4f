#include "foundation/Ionosphere.h"

#include "foundation/ProcessData.h"
#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

double Cubic(const std::array<double, 4>& c, double x)
{
    return c[0] + x * (c[1] + x * (c[2] + x * c[3]));
}

} // namespace

void SetKlobucharParameters(const KlobucharParameters& parameters)
{
    ProcessData::Instance().klobuchar.Set(parameters);
}

KlobucharParameters CurrentKlobucharParameters()
{
    return ProcessData::Instance().klobuchar.Get();
}

double KlobucharDelay(const KlobucharParameters& parameters, const BLHPosition& receiver,
                      double secondOfWeek, const AzEl& direction)
{
    if (receiver.H < -1000 || direction.elevation <= 0)
        return 0;

    // The pierce point; angles are in semicircles.
    const double elevation = direction.elevation / Pi;
    const double earthAngle = 0.0137 / (elevation + 0.11) - 0.022;
    const double latitude =
        std::clamp(receiver.B / Pi + earthAngle * std::cos(direction.azimuth), -0.416, 0.416);
    const double longitude =
        receiver.L / Pi + earthAngle * std::sin(direction.azimuth) / std::cos(latitude * Pi);
    const double magneticLatitude = latitude + 0.064 * std::cos((longitude - 1.617) * Pi);

    double localTime = 43200 * longitude + secondOfWeek;
    localTime -= SecondsPerDay * std::floor(localTime / SecondsPerDay);
    const double amplitude = std::max(Cubic(parameters.alpha, magneticLatitude), 0.0);
    const double period = std::max(Cubic(parameters.beta, magneticLatitude), 72000.0);
    const double x = 2 * Pi * (localTime - 50400) / period;
    const double daylight = std::abs(x) < 1.57 ? 1 - x * x / 2 + Square(x * x) / 24 : 0;

    const double obliquity = 1 + 16 * Square(0.53 - elevation) * (0.53 - elevation);
    return obliquity * SpeedOfLight * (5e-9 + amplitude * daylight);
}

} // namespace mostrane
