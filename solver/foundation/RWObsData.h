#pragma once

#include "foundation/Epoch.h"
#include "foundation/RecordList.h"
#include "foundation/SatelliteNumbering.h"

namespace mostrane {

/// A satellite's two carriers. Which signals they are is decided when the observations are loaded.
inline constexpr int CarrierCount = 2;
using PerCarrier = std::array<double, CarrierCount>;

/// An epoch of observations, which stores a record only for the satellites present.
template <class Satellite, class Allocator = std::allocator<Satellite>>
class RWObsData {
public:
    RWObsData() = default;
    explicit RWObsData(const Allocator& allocator) : m_satellites(allocator) {}

    Epoch epoch;

    /// The records of the satellites present, ascending by index.
    auto& satellites() { return m_satellites; }
    const auto& satellites() const { return m_satellites; }

    /// By satellite index; an empty spare record for one that is absent.
    Satellite& operator[](int sat) { return m_satellites[PositionOf(sat)]; }
    const Satellite& operator[](int sat) const { return m_satellites[PositionOf(sat)]; }

protected:
    RecordList<Satellite, "RWObsData", Allocator> m_satellites;

private:
    int PositionOf(int sat) const
    {
        const auto found = std::ranges::lower_bound(m_satellites, sat, {}, &Satellite::sat);
        return found != m_satellites.end() && found->sat == sat ? int(found - m_satellites.begin())
                                                                : -1;
    }
};

} // namespace mostrane
