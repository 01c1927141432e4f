#pragma once

#include "foundation/StaticEph.h"

#include <vector>

namespace mostrane {

struct SatelliteMotion : SatelliteState {
    XYZPosition velocity; // m/s
};

/// Polynomials of five minutes in place of the ephemerides, good to a micrometre. Where many epochs
/// follow each other they cost a tenth, and they give the velocity too. Each satellite keeps its
/// last piece, so ask in the order of time; ephemerides added later count from the next piece on.
class SmoothOrbits {
public:
    /// Nothing where the ephemerides have nothing.
    std::optional<SatelliteMotion> At(const Epoch& time, int sat, bool precise)
    {
        return At(time, sat, precise, time);
    }
    /// By the piece that serves at another time, up to a minute away: two neighbouring pieces may
    /// differ by decimetres, as the broadcast records do.
    std::optional<SatelliteMotion> At(const Epoch& time, int sat, bool precise,
                                      const Epoch& pieceTime);

private:
    static constexpr int NodeCount = 7;

    struct Piece {
        Epoch middle;
        bool precise = false;
        bool isKnown = false;
        int glonassChannel = 0;
        /// Newton's form of X, Y, Z and the clock in metres.
        std::array<std::array<double, 4>, NodeCount> coefficients{};
    };
    static Piece Fit(const Epoch& middle, int sat, bool precise);

    std::vector<Piece> m_pieces; // by satellite
};

} // namespace mostrane
