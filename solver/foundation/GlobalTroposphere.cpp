#include "foundation/GlobalTroposphere.h"

#include "foundation/GlobalTroposphereTables.h"
#include "foundation/SolverNumbers.h"

#include <complex>

namespace mostrane {
namespace {

/// The spherical harmonics at one place: the cosine terms as real, the sine terms as imaginary
/// part.
class Harmonics {
public:
    explicit Harmonics(const BLHPosition& station)
    {
        const double z = std::sin(station.B);
        const std::complex xy(std::cos(station.B) * std::cos(station.L),
                              std::cos(station.B) * std::sin(station.L));
        Term(0, 0) = 1;
        for (int n = 1; n <= 9; ++n) {
            const double odd = 2 * n - 1;
            for (int m = 0; m < n; ++m) {
                const auto older = m <= n - 2 ? double(n + m - 1) * Term(n - 2, m) : 0.0;
                Term(n, m) = (odd * z * Term(n - 1, m) - older) / double(n - m);
            }
            Term(n, n) = odd * xy * Term(n - 1, n - 1);
        }
    }

    double Sum(const tables::HarmonicSeries& series) const
    {
        double sum = 0;
        for (std::size_t i = 0; i < series.size(); ++i)
            sum += series[i].cosine * m_terms[i].real() + series[i].sine * m_terms[i].imag();
        return sum;
    }

private:
    std::complex<double>& Term(int n, int m) { return m_terms[n * (n + 1) / 2 + m]; }

    std::array<std::complex<double>, std::tuple_size_v<tables::HarmonicSeries>> m_terms;
};

/// 1 on 28 January, -1 half a year later.
double Season(double mjd)
{
    return std::cos(2 * Pi * (mjd - 44239 + 1 - 28) / 365.25);
}

double ContinuedFraction(double sinElevation, double a, double b, double c)
{
    // x + a / (x + b / (x + c)) as one fraction, which saves four of five divisions.
    const auto denominator = [&](double x) { return x * (x + c) + b; };
    const auto numerator = [&](double x) { return x * denominator(x) + a * (x + c); };
    return numerator(1) * denominator(sinElevation) / (denominator(1) * numerator(sinElevation));
}

} // namespace

GptWeather GlobalPressureTemperature(const BLHPosition& station, double mjd)
{
    using namespace tables;
    const Harmonics at(station);
    const double season = Season(mjd);
    const double undulation = at.Sum(Geoid);
    const double height = station.H - undulation;
    const double pressure = at.Sum(PressureMean) + at.Sum(PressureAmplitude) * season;
    const double temperature = at.Sum(TemperatureMean) + at.Sum(TemperatureAmplitude) * season;
    return {pressure * std::pow(std::max(1 - 2.26e-5 * height, 0.0), 5.225),
            temperature - 0.0065 * height, undulation};
}

double GravityFactor(double latitude, double height)
{
    return 1 - 0.00266 * std::cos(2 * latitude) - 0.00028 * height / 1000;
}

HydrostaticAndWet GptZenithDelays(double mjd, const BLHPosition& station)
{
    const GptWeather weather = GlobalPressureTemperature(station, mjd);
    const double celsius = weather.temperature;
    const double gravity = GravityFactor(station.B, station.H);
    const double vapour = 3.666 * std::pow(10, 7.5 * celsius / (celsius + 237.3)); // Magnus
    return {0.0022768 * weather.pressure / gravity,
            0.002277 * (1255 / (celsius + 273.15) + 0.05) * vapour / gravity};
}

GlobalMappingFunction::GlobalMappingFunction(double mjd, const BLHPosition& station)
    : m_heightKm(station.H / 1000)
{
    using namespace tables;
    const Harmonics at(station);
    const double season = Season(mjd);
    m_hydrostaticA = 1e-5 * (at.Sum(HydrostaticMean) + at.Sum(HydrostaticAmplitude) * season);
    m_wetA = 1e-5 * (at.Sum(WetMean) + at.Sum(WetAmplitude) * season);
    const double swing =
        station.B >= 0 ? (1 + season) * 0.005 / 2 + 0.001 : (1 - season) * 0.007 / 2 + 0.002;
    m_hydrostaticC = 0.062 + swing * (1 - std::cos(station.B));
}

HydrostaticAndWet GlobalMappingFunction::operator()(double sinElevation) const
{
    const double perKm =
        1 / sinElevation - ContinuedFraction(sinElevation, 2.53e-5, 5.49e-3, 1.14e-3);
    return {ContinuedFraction(sinElevation, m_hydrostaticA, 0.0029, m_hydrostaticC) +
                perKm * m_heightKm,
            ContinuedFraction(sinElevation, m_wetA, 0.00146, 0.04391)};
}

GmfTroposphere::GmfTroposphere(const Epoch& time, const BLHPosition& station)
    : m_zenith(GptZenithDelays(ModifiedJulianDate(time), station)),
      m_mapping(ModifiedJulianDate(time), station)
{
}

GmfDelay GmfTroposphere::GmfTropoDelay(double sinElevation) const
{
    const HydrostaticAndWet mapping = m_mapping(sinElevation);
    return {m_zenith.hydrostatic * mapping.hydrostatic + m_zenith.wet * mapping.wet, mapping.wet};
}

} // namespace mostrane
