#pragma once

#include "foundation/Epoch.h"
#include "foundation/Positions.h"

#include <array>

// Tropospheric delays in metres; elevations are radians. Outside its range a model gives 0.

namespace mostrane {

/// The weather at sea level.
struct MeteoParameters {
    double temperature = 18;   // °C
    double pressure = 1013.25; // hPa
    double humidity = 50;      // %
};

/// The weather of the whole process; any thread may call these. A value that no weather has is
/// replaced by its default.
void SetMeteoParameters(double temperature, double pressure, double humidity);
MeteoParameters CurrentMeteoParameters();

enum TropoModel : int { TropoHopfield = 0, TropoSaastamoinen = 1 };

/// The surface weather carried to one station: make it once, then ask for many satellites.
class SurfaceTroposphere {
public:
    SurfaceTroposphere(const MeteoParameters& weather, const BLHPosition& station);

    /// 0 for an unknown model, below the horizon, and more than 10 km from the ellipsoid.
    double TropoDelay(int model, double sinElevation) const;

private:
    struct Layer {
        double refractivity = 0;
        double heightKm = 0;
    };

    double HopfieldDelay(double sinElevation) const;
    double SaastamoinenDelay(double sinElevation) const { return m_zenithDelay / sinElevation; }

    double m_height;
    double m_zenithDelay;
    std::array<Layer, 2> m_layers; // dry, wet
};

/// Saastamoinen's zenith delay with pressure and temperature from GPT, for heights from -100 m to
/// 10 km. Humidity runs from 0 to 1.
double SaastamoinenZenithDelay(const Epoch& time, const BLHPosition& station, double humidity);

} // namespace mostrane
