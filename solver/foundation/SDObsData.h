#pragma once

#include "foundation/StationPair.h"
#include "foundation/ZDObsData.h"

namespace mostrane {

/// One satellite as both receivers saw it. Differences are rover minus base, in metres.
struct SDSatellite {
    int sat = 0;
    int glonassChannel = 0;
    PerFrequencySlot code{};  // 0 unless both receivers have it
    PerFrequencySlot phase{}; // cycles; 0 unless both have code and phase
    AzEl roverAzEl{};         // follows the rover of the model calls to within a metre
    AzEl baseAzEl{};
    XYZPosition roverSatPosition{}; // at each signal's own time of transmission
    XYZPosition baseSatPosition{};
    double roverSatClock = 0; // seconds
    double baseSatClock = 0;
    double relativity = 0;
    double ionoDelay = 0; // Klobuchar on L1; set by the model calls
};

/// The modelled single difference of one satellite, in metres.
struct SatModel {
    double value = 0;        // rangeModel + tropoDelay - k × ionoDelay - relativity
    XYZPosition lineOfSight; // unit vector, satellite to rover: the partials of `value`
    double rangeModel = 0;   // with satellite clock and Earth rotation
    double tropoDelay = 0;
    double ionoDelay = 0; // on L1
    double sinRoverElevation = 0;
    double sinBaseElevation = 0;
    double roverWetMapping = 0; // from ComputeSatModelGmf only
    double baseWetMapping = 0;
};

/// The partials of a slant delay by the troposphere gradients.
struct TropoGradientPartials {
    double roverEast = 0, roverNorth = 0;
};

/// One epoch of single differences, with the satellite model that the stages subtract from them.
/// In the model calls k scales the L1 ionosphere to the observable: (1575.42 MHz / f)² for a phase.
/// The satellite must be in one of bandSatellites, the base the one that the epoch was formed for.
class SDObsData : public RWObsData<SDSatellite> {
public:
    SDObsData() = default;
    explicit SDObsData(int model) : tropoModel(model) {}

    int tropoModel = TropoHopfield;
    /// Those usable in the solution's mode: filled by the period split, afterwards only pruned.
    IList usableSatellites;

    /// Keeps what both receivers have. The time is the mean of the two, to the nearest second.
    void FromZeroDifferences(const ZDObsData& rover, const ZDObsData& base);

    /// With the troposphere of tropoModel and the surface weather.
    SatModel ComputeSatModel(double k, int sat, const StationPair& stations);
    /// With Saastamoinen on the weather of GPT; without ionosphere in mode Lc.
    SatModel ComputeSatModelGpt(int mode, double k, int sat, StationPair& stations);
    /// The same with the zenith delays of GPT mapped by GMF.
    SatModel ComputeSatModelGmf(int mode, double k, int sat, StationPair& stations);

    TropoGradientPartials GradientPartials(int sat) const;

private:
    SatModel ModelInVacuum(int sat, const StationPair& stations);
    void FollowRover(const StationPair& stations);

    std::optional<XYZPosition> m_followedRover; // for which roverAzEl and ionoDelay hold
};

/// In time order; a position in it is an epoch index. Reserve it once: an epoch takes some 8 kB.
using SDObsDataList = RecordList<SDObsData, "SDObsDataList">;

} // namespace mostrane
