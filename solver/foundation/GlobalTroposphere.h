#pragma once

#include "foundation/Epoch.h"
#include "foundation/Positions.h"

// The empirical models GPT and GMF, which need only place and date.

namespace mostrane {

struct GptWeather {
    double pressure = 0;    // hPa
    double temperature = 0; // °C
    double undulation = 0;  // of the geoid, m
};
GptWeather GlobalPressureTemperature(const BLHPosition& station, double mjd);

/// The two parts of a delay in metres, or their mapping factors.
struct HydrostaticAndWet {
    double hydrostatic = 0;
    double wet = 0;
};

/// Saastamoinen's correction for gravity at the centre of the air column.
double GravityFactor(double latitude, double height);

/// From the weather of GPT, at 60 % humidity.
HydrostaticAndWet GptZenithDelays(double mjd, const BLHPosition& station);

/// GMF at one station and date: make it once, then ask for many satellites.
class GlobalMappingFunction {
public:
    GlobalMappingFunction() = default;
    GlobalMappingFunction(double mjd, const BLHPosition& station);

    HydrostaticAndWet operator()(double sinElevation) const;

private:
    double m_hydrostaticA = 0;
    double m_hydrostaticC = 0;
    double m_wetA = 0;
    double m_heightKm = 0;
};

struct GmfDelay {
    double delay = 0;
    double wetMapping = 0;
};

/// The zenith delays of GPT mapped with GMF, at one station and date.
class GmfTroposphere {
public:
    GmfTroposphere() = default;
    GmfTroposphere(const Epoch& time, const BLHPosition& station);

    GmfDelay GmfTropoDelay(double sinElevation) const;

private:
    HydrostaticAndWet m_zenith;
    GlobalMappingFunction m_mapping;
};

} // namespace mostrane
