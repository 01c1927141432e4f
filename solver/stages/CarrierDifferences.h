#pragma once

#include "stages/StaticSolve.h"

namespace mostrane {

/// A satellite against its reference at one epoch, carrier by carrier: observed less modelled, with
/// the ambiguity still in it. A carrier that the mode doesn't use stays 0.
struct CarrierDifference {
    int sat = 0;
    int reference = 0;
    std::array<double, 2> metres{};
    std::array<double, 2> wavelength{}; // of the satellite
    XYZPosition partials{};             // by the rover position
};

/// Forms the double differences that are compared from epoch to epoch, for the triple-difference
/// solution and for the search for slips. It holds for one rover position. The ionosphere, the
/// dearest part of the model, hardly changes between epochs: one that is metres off can do without.
class CarrierDifferences {
public:
    CarrierDifferences(const SolveData& data, int mode, const XYZPosition& rover,
                       bool withIonosphere = true);

    /// The carriers that the mode uses: 0 is the first, 1 the second.
    std::span<const int> Carriers() const { return m_carriers; }

    /// Of the usable satellites whose reference is usable too. Valid until the next call.
    std::span<const CarrierDifference> Form(SDObsData& epoch, const StaticPeriod& period);

private:
    CarrierDifference SingleDifference(const SDSatellite& satellite) const;

    const SolveData& m_data;
    StationPair m_stations;
    bool m_withIonosphere;
    std::array<Observable, 2> m_observables;
    std::vector<int> m_carriers;
    std::vector<CarrierDifference> m_differences;
};

} // namespace mostrane
