#include "foundation/Troposphere.h"

#include "foundation/GlobalTroposphere.h"
#include "foundation/ProcessData.h"
#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr double LapseRate = 0.0065; // K/m

double WithinOr(double value, double low, double high, double fallback)
{
    return value > low && value < high ? value : fallback;
}

double PressureAtHeight(double seaLevelPressure, double height)
{
    return seaLevelPressure * std::pow(1 - 2.2557e-5 * height, 5.2568);
}

double WetZenithDelay(double celsius, double humidity)
{
    const double kelvin = celsius + 273.16;
    const double vapour = 6.108 * humidity * std::exp((17.15 * kelvin - 4684) / (kelvin - 38.45));
    return 0.002277 * (1255 / kelvin + 0.05) * vapour;
}

} // namespace

void SetMeteoParameters(double temperature, double pressure, double humidity)
{
    const MeteoParameters standard;
    ProcessData::Instance().weather.Set({WithinOr(temperature, -50, 100, standard.temperature),
                                         WithinOr(pressure, 500, 2000, standard.pressure),
                                         WithinOr(humidity, 0, 100, standard.humidity)});
}

MeteoParameters CurrentMeteoParameters()
{
    return ProcessData::Instance().weather.Get();
}

SurfaceTroposphere::SurfaceTroposphere(const MeteoParameters& weather, const BLHPosition& station)
    : m_height(station.H)
{
    const double celsius = weather.temperature - LapseRate * m_height;
    m_zenithDelay = 0.002277 * PressureAtHeight(weather.pressure, m_height) /
                        GravityFactor(station.B, m_height) +
                    WetZenithDelay(celsius, weather.humidity / 100);

    const double kelvin = celsius + 273.15;
    const double pressure = weather.pressure * std::pow(1 - 2.26e-5 * m_height, 5.225);
    const double humidity = weather.humidity / 100 * std::exp(-6.396e-4 * m_height);
    const double vapour =
        humidity * std::exp(-37.2465 + 0.213166 * kelvin - 2.56908e-4 * Square(kelvin));
    m_layers = {{{7.76e-5 * pressure / kelvin, 40.136 + 0.14872 * (kelvin - 273.16)},
                 {0.373 * vapour / Square(kelvin), 11}}};
}

double SurfaceTroposphere::TropoDelay(int model, double sinElevation) const
{
    if (std::abs(m_height) > 10000)
        return 0;
    if (model == TropoHopfield && sinElevation >= 0)
        return HopfieldDelay(sinElevation);
    if (model == TropoSaastamoinen && sinElevation > 0)
        return SaastamoinenDelay(sinElevation);
    return 0;
}

double SurfaceTroposphere::HopfieldDelay(double sinElevation) const
{
    const double cosSquared = 1 - Square(sinElevation);
    const double radiusKm = 6378 + m_height / 1000;
    double delay = 0;
    for (const auto& [refractivity, heightKm] : m_layers) {
        const double pathKm =
            std::sqrt(Square(radiusKm + heightKm) - Square(radiusKm) * cosSquared) -
            radiusKm * sinElevation;
        // The integral of (1 + a r + b r²)⁴ along the path.
        const double a = -sinElevation / heightKm;
        const double b = -cosSquared / (2 * heightKm * radiusKm);
        const double series[] = {1,
                                 4 * a,
                                 6 * a * a + 4 * b,
                                 4 * a * (a * a + 3 * b),
                                 Square(a * a) + 12 * a * a * b + 6 * b * b,
                                 4 * a * b * (a * a + 3 * b),
                                 b * b * (6 * a * a + 4 * b),
                                 4 * a * b * b * b,
                                 Square(b * b)};
        double integral = 0;
        for (int power = int(std::size(series)); power >= 1; --power)
            integral = (integral + series[power - 1] / power) * pathKm;
        delay += 1000 * refractivity * integral;
    }
    return delay;
}

double SaastamoinenZenithDelay(const Epoch& time, const BLHPosition& station, double humidity)
{
    if (!(station.H >= -100 && station.H <= 10000))
        return 0;
    const GptWeather weather = GlobalPressureTemperature(station, ModifiedJulianDate(time));
    return 0.0022768 * weather.pressure / GravityFactor(station.B, std::max(station.H, 0.0)) +
           WetZenithDelay(weather.temperature, humidity);
}

} // namespace mostrane
