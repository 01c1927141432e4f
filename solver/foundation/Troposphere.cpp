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

bool IsInModelRange(const BLHPosition& station, double elevation)
{
    return station.H >= -100 && station.H <= 10000 && elevation > 0;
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

double SaastamoinenModel(const Epoch& time, const BLHPosition& station, double elevation,
                         double humidity, bool useGpt)
{
    if (!IsInModelRange(station, elevation))
        return 0;
    const double height = std::max(station.H, 0.0);
    const GptWeather weather =
        useGpt ? GlobalPressureTemperature(station, ModifiedJulianDate(time))
               : GptWeather{PressureAtHeight(1013.25, height), 15 - LapseRate * height};
    const double hydrostatic = 0.0022768 * weather.pressure / GravityFactor(station.B, height);
    return (hydrostatic + WetZenithDelay(weather.temperature, humidity)) / std::sin(elevation);
}

MappedDelay SaastamoinenDelayMapped(const BLHPosition& station, double elevation, double humidity)
{
    if (!IsInModelRange(station, elevation))
        return {};
    return {SaastamoinenModel({}, station, elevation, humidity, false), 1 / std::sin(elevation)};
}

MopsClimate MopsMetParameters(double latitudeDegrees)
{
    // RTCA DO-229, appendix A, at 15°, 30°, 45°, 60° and 75°.
    static constexpr MopsClimate Rows[] = {
        {{1013.25, 299.65, 26.31, 6.30e-3, 2.77}, {0, 0, 0, 0, 0}},
        {{1017.25, 294.15, 21.79, 6.05e-3, 3.15}, {-3.75, 7.00, 8.85, 0.25e-3, 0.33}},
        {{1015.75, 283.15, 11.66, 5.58e-3, 2.57}, {-2.25, 11.00, 7.24, 0.32e-3, 0.46}},
        {{1011.75, 272.15, 6.78, 5.39e-3, 1.81}, {-1.75, 15.00, 5.36, 0.81e-3, 0.74}},
        {{1013.00, 263.65, 4.11, 4.53e-3, 1.55}, {-0.50, 14.50, 3.39, 0.62e-3, 0.30}},
    };
    const double place = std::clamp(std::abs(latitudeDegrees) / 15 - 1, 0.0, 4.0);
    const int row = std::min(SaturatedInt(place), 3);
    const MopsClimate &below = Rows[row], &above = Rows[row + 1];
    MopsClimate climate;
    for (std::size_t i = 0; i < climate.average.size(); ++i) {
        climate.average[i] = std::lerp(below.average[i], above.average[i], place - row);
        climate.amplitude[i] = std::lerp(below.amplitude[i], above.amplitude[i], place - row);
    }
    return climate;
}

MopsDelay MopsTropoDelay(const Epoch& time, const BLHPosition& station, double elevation)
{
    if (!IsInModelRange(station, elevation))
        return {};
    const EpochCalendar date = time.ToCalendar();
    const int coldestDay = station.B >= 0 ? 28 : 211;
    const int daysSince = DayOfYearFromDate(date.year, date.month, date.day) - coldestDay;
    const MopsClimate climate = MopsMetParameters(station.B * DegreesPerRadian);
    std::array<double, 5> today = climate.average;
    for (std::size_t i = 0; i < today.size(); ++i)
        today[i] -= climate.amplitude[i] * std::cos(2 * Pi * daysSince / 365.25);
    const auto [pressure, kelvin, vapour, beta, lambda] = today;

    constexpr double K1 = 77.604, K2 = 382000, Rd = 287.054, MeanGravity = 9.784, Gravity = 9.80665;
    const double cooling = 1 - beta * station.H / kelvin;
    const double exponent = Gravity / (Rd * beta);
    const double hydrostatic =
        1e-6 * K1 * Rd * pressure / MeanGravity * std::pow(cooling, exponent);
    const double wet = 1e-6 * K2 * Rd / (MeanGravity * (lambda + 1) - beta * Rd) * vapour / kelvin *
                       std::pow(cooling, (lambda + 1) * exponent - 1);
    const double mapping = 1.001 / std::sqrt(0.002001 + Square(std::sin(elevation)));
    return {(hydrostatic + wet) * mapping, Square(0.12 * mapping)};
}

} // namespace mostrane
