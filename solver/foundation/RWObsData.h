#pragma once

#include "foundation/Epoch.h"
#include "foundation/RecordList.h"
#include "foundation/SatelliteNumbering.h"

namespace mostrane {

/// Which signal a frequency slot holds is decided when the observations are loaded.
inline constexpr int FrequencySlotCount = 3;
using PerFrequencySlot = std::array<double, FrequencySlotCount>;

/// An epoch of observations, which stores a record only for the satellites present.
template <class Satellite, class Allocator = std::allocator<Satellite>>
class RWObsData {
public:
    RWObsData() = default;
    explicit RWObsData(const Allocator& allocator) : m_satellites(allocator) {}

    Epoch epoch;
    /// Per frequency slot, ascending: the satellites with code, phase and an orbit, above the mask.
    std::array<IList, FrequencySlotCount> bandSatellites;

    /// The records of the satellites present, ascending by index.
    const auto& satellites() const { return m_satellites; }

    bool Has(int sat) const { return PositionOf(sat) >= 0; }
    /// By satellite index, in constant time; an empty spare record for one that is absent.
    Satellite& operator[](int sat) { return m_satellites[PositionOf(sat)]; }
    const Satellite& operator[](int sat) const { return m_satellites[PositionOf(sat)]; }

protected:
    /// Call it after m_satellites was filled.
    void IndexSatellites()
    {
        m_places = {};
        for (int i = 0; i < m_satellites.count(); ++i)
            m_places[m_satellites[i].sat] = static_cast<std::uint8_t>(i + 1);
    }

    RecordList<Satellite, "RWObsData", Allocator> m_satellites;

private:
    int PositionOf(int sat) const
    {
        return sat >= 1 && sat <= MaxSatellite ? m_places[sat] - 1 : -1;
    }

    std::array<std::uint8_t, MaxSatellite + 1> m_places{}; // by satellite: position + 1, or 0
};

} // namespace mostrane
