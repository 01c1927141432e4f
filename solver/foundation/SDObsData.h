#pragma once

#include "foundation/StationPair.h"
#include "foundation/ZDObsData.h"

#include <memory_resource>

namespace mostrane {

/// An AzEl good to a tenth of a second of arc.
struct SkyPoint {
    float azimuth = 0;
    float elevation = 0;

    SkyPoint() = default;
    SkyPoint(const AzEl& direction)
        : azimuth(float(direction.azimuth)), elevation(float(direction.elevation))
    {
    }
    operator AzEl() const { return {azimuth, elevation}; }
};

/// One satellite as both receivers saw it. Differences are rover minus base, in metres. A day may
/// hold millions of these, so what needs no more digits is a float.
struct SDSatellite {
    std::int16_t sat = 0;
    std::int16_t glonassChannel = 0;
    std::array<float, FrequencySlotCount> code{}; // 0 unless both receivers have it
    PerFrequencySlot phase{};                     // cycles; 0 unless both have code and phase
    XYZPosition satPosition{};                    // when it sent what the rover received
    double satClock = 0;                          // seconds
    double baseRange = 0;                         // RangeModel
    float sinBaseElevation = 0;
    float relativity = 0;
    float ionoDelay = 0; // Klobuchar on L1; set by the model calls
    SkyPoint roverAzEl;  // follows the rover of the model calls to within a metre
    SkyPoint baseAzEl;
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
class SDObsData : public RWObsData<SDSatellite, std::pmr::polymorphic_allocator<SDSatellite>> {
public:
    SDObsData() = default;
    /// The memory must outlast it.
    explicit SDObsData(int model,
                       std::pmr::memory_resource* memory = std::pmr::get_default_resource())
        : RWObsData(memory), tropoModel(model)
    {
    }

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

/// In time order; a position in it is an epoch index. Reserve it once: an epoch takes some 4 kB.
using SDObsDataList = RecordList<SDObsData, "SDObsDataList">;

} // namespace mostrane
