#include "foundation/SmoothOrbits.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr int HalfLength = 150; // seconds

/// Chebyshev's, on which a polynomial errs least.
template <int Count>
const std::array<double, Count>& Nodes()
{
    static const std::array<double, Count> nodes = [] {
        std::array<double, Count> values;
        for (int i = 0; i < Count; ++i)
            values[i] = std::cos(Pi * (i + 0.5) / Count);
        return values;
    }();
    return nodes;
}

} // namespace

std::optional<SatelliteMotion> SmoothOrbits::At(const Epoch& time, int sat, bool precise,
                                                const Epoch& pieceTime)
{
    const Epoch middle{pieceTime.day,
                       pieceTime.second / (2 * HalfLength) * 2 * HalfLength + HalfLength};
    m_pieces.resize(MaxSatellite + 1);
    Piece& piece = m_pieces.at(sat);
    if (piece.middle != middle || piece.precise != precise)
        piece = Fit(middle, sat, precise);
    if (!piece.isKnown)
        return {};

    const auto& nodes = Nodes<NodeCount>();
    const double place = Epoch::DiffSeconds(time, middle) / HalfLength;
    std::array<double, 4> value = piece.coefficients.back(), slope{};
    for (int k = NodeCount - 2; k >= 0; --k) {
        for (std::size_t i = 0; i < value.size(); ++i) {
            slope[i] = slope[i] * (place - nodes[k]) + value[i];
            value[i] = value[i] * (place - nodes[k]) + piece.coefficients[k][i];
        }
    }
    SatelliteMotion motion;
    motion.position = {value[0], value[1], value[2]};
    motion.clock = value[3] / SpeedOfLight;
    motion.glonassChannel = piece.glonassChannel;
    motion.velocity = XYZPosition(slope[0], slope[1], slope[2]) * (1.0 / HalfLength);
    return motion;
}

SmoothOrbits::Piece SmoothOrbits::Fit(const Epoch& middle, int sat, bool precise)
{
    const auto& nodes = Nodes<NodeCount>();
    Piece piece{.middle = middle, .precise = precise};
    auto& c = piece.coefficients;
    for (int k = 0; k < NodeCount; ++k) {
        // One record for all: the next one's orbit lies decimetres beside it.
        const auto state =
            StaticEph::SatPosClock(middle.PlusSeconds(nodes[k] * HalfLength), sat, precise, middle);
        if (!state)
            return piece;
        const auto& [x, y, z] = state->position;
        c[k] = {x, y, z, state->clock * SpeedOfLight};
        piece.glonassChannel = state->glonassChannel;
    }
    for (int order = 1; order < NodeCount; ++order) {
        for (int k = NodeCount - 1; k >= order; --k) {
            for (std::size_t i = 0; i < c[k].size(); ++i)
                c[k][i] = (c[k][i] - c[k - 1][i]) / (nodes[k] - nodes[k - order]);
        }
    }
    piece.isKnown = true;
    return piece;
}

} // namespace mostrane
