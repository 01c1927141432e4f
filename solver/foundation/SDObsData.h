#pragma once

#include "foundation/StationPair.h"
#include "foundation/ZDObsData.h"

#include <memory_resource>
#include <ranges>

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
    std::array<bool, CarrierCount> tracked{}; // by both receivers
    bool usable = false; // in the solution's mode: set by the period split, later only taken back
    std::array<float, CarrierCount> code{}; // 0 unless both receivers have it
    PerCarrier phase{};                     // cycles; 0 unless both have code and phase
    XYZPosition satPosition{};              // when it sent what the rover received
    double rangeOffset = 0; // what the difference of ranges has beside the rover's RangeModel
    float sinBaseElevation = 0;
    float roverElevation = 0; // from where the rover was thought to be at first
    SkyPoint baseAzEl;
    float ionoDelay = 0; // Klobuchar on L1; follows the rover

    bool IsTracked() const { return tracked[0] || tracked[1]; }
};

/// The modelled single difference of one satellite, in metres.
struct SatModel {
    double value = 0;        // range + tropoDelay - k × ionoDelay
    XYZPosition lineOfSight; // unit vector, satellite to rover: the partials of `value`
    double ionoDelay = 0;    // on L1
    double sinRoverElevation = 0;
    double sinBaseElevation = 0;
    // From ComputeSatModelGmf only: the partials by zenith delays and by the rover's gradients.
    double roverWetMapping = 0;
    double baseWetMapping = 0;
    double northGradientMapping = 0;
    double eastGradientMapping = 0;
};

/// One epoch of single differences, with the satellite model that the stages subtract from them.
class SDObsData : public RWObsData<SDSatellite, std::pmr::polymorphic_allocator<SDSatellite>> {
public:
    SDObsData() = default;
    /// The memory must outlast it.
    explicit SDObsData(std::pmr::memory_resource* memory) : RWObsData(memory) {}

    /// The satellites that take part in the solution, ascending by index.
    auto UsableSatellites() { return m_satellites | std::views::filter(&SDSatellite::usable); }

    /// Keeps the satellites with a carrier that both receivers track. The time is the mean of the
    /// two, to the nearest second.
    void FromZeroDifferences(const ZDObsData& rover, const ZDObsData& base);

    /// Brings the ionosphere to the rover's place and the stations to the season: call it before
    /// the models.
    void Follow(StationPair& stations);

private:
    std::optional<XYZPosition> m_followedRover; // for which ionoDelay holds
};

// The models of one satellite, which k scales to the observable: (1575.42 MHz / f)² for a phase.
// The base must be the one that the epoch was formed for.

/// With the surface weather.
SatModel ComputeSatModel(double k, const SDSatellite& satellite, const StationPair& stations);
/// With Saastamoinen on the weather of GPT; without ionosphere in mode Lc.
SatModel ComputeSatModelGpt(int mode, double k, const SDSatellite& satellite,
                            const StationPair& stations);
/// The same with the zenith delays of GPT mapped by GMF.
SatModel ComputeSatModelGmf(int mode, double k, const SDSatellite& satellite,
                            const StationPair& stations);

/// In time order; a position in it is an epoch index. Reserve it once: an epoch takes some 3 kB.
using SDObsDataList = RecordList<SDObsData, "SDObsDataList">;

} // namespace mostrane
