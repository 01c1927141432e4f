#include "stages/TimeCorrelation.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {

void ArcMeans::BeginStretch()
{
    std::array<bool, 6> systems{};
    for (int sat = 1; sat <= MaxSatellite; ++sat) {
        if (const auto& [weights, residuals] = m_satellites[sat]; weights > 0) {
            m_meanSquares += Square(residuals) / weights;
            systems[SystemSlot(sat)] = true;
            ++m_meanCount;
        }
    }
    m_meanCount -= int(std::ranges::count(systems, true));
    m_satellites = {};
}

double ArcMeans::VarianceFactor(int parameters)
{
    BeginStretch();
    // With few satellites the outcome scatters as Student's distribution does, whose variance has
    // two degrees of freedom less.
    const auto freedom = std::max<double>(m_meanCount - parameters - 2, 1);
    return m_meanSquares > 0 ? std::max(m_meanSquares / freedom / (m_squares / m_count), 1.0) : 1;
}

double AveragedVarianceFactor(const ResidualList& residuals)
{
    double largest = 1, single = 0;
    // Of every length, the one that shows the repetition best; longer ones average it out again.
    for (std::size_t length = 1;; length *= 2) {
        double squares = 0;
        std::size_t blocks = 0;
        for (const SatResList& satellite : residuals) {
            for (const tResValueList& series : satellite.residuals) {
                for (std::size_t end = length; end <= std::size_t(series.count()); end += length) {
                    double sum = 0;
                    for (std::size_t i = end - length; i < end; ++i)
                        sum += series[int(i)].value;
                    squares += Square(sum / double(length));
                    ++blocks;
                }
            }
        }
        constexpr std::size_t FewestBlocks = 20; // the scatter of fewer tells little
        if (blocks < FewestBlocks || squares == 0)
            return largest;
        const double variance = squares / double(blocks);
        if (length == 1)
            single = variance;
        largest = std::max(largest, variance * double(length) / single);
    }
}

} // namespace mostrane
