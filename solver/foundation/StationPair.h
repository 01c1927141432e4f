#pragma once

#include "foundation/GlobalTroposphere.h"
#include "foundation/Ionosphere.h"
#include "foundation/Troposphere.h"

#include <optional>

namespace mostrane {

/// Weather and ionosphere are those of the process at the moment it is made: take one per run.
struct AtmosphereParameters {
    KlobucharParameters klobuchar = CurrentKlobucharParameters();
    MeteoParameters weather = CurrentMeteoParameters();
    int tropoModel = TropoSaastamoinen; // what carries the weather to a satellite
};

/// What the satellite model needs of one station, whatever the satellite.
struct StationModel {
    StationModel(const XYZPosition& station, const MeteoParameters& weather);

    XYZPosition position;
    BLHPosition geodetic;
    LocalFrame frame;
    SurfaceTroposphere surface;
    double gptZenithDelay = 0; // these two follow StationPair::FollowDate
    GmfTroposphere gmf;
};

/// Rover and base for one pass over the epochs: make a new one whenever the rover has moved.
class StationPair {
public:
    StationPair(const XYZPosition& rover, const XYZPosition& base,
                const AtmosphereParameters& atmosphere = {});

    const StationModel& rover() const { return m_rover; }
    const StationModel& base() const { return m_base; }
    const KlobucharParameters& klobuchar() const { return m_klobuchar; }
    int tropoModel() const { return m_tropoModel; }

    /// Brings GPT and GMF to the hour of an epoch; they change only with the seasons.
    void FollowDate(const Epoch& time);

private:
    StationModel m_rover, m_base;
    KlobucharParameters m_klobuchar;
    int m_tropoModel;
    std::optional<Epoch> m_hour;
};

} // namespace mostrane
