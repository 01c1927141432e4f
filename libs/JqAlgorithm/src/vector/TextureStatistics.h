#pragma once

#include "vector/SurfaceBlock.h"

#include <cmath>

namespace JqAlgorithm {

/// Tells bushes from built things by the orthophoto's grey edges within a region.
class TextureStatistics {
public:
    void Add(const Grid<std::uint8_t>& grey, int x, int y)
    {
        const double gx =
            (grey(std::min(x + 1, grey.width - 1), y) - grey(std::max(x - 1, 0), y)) / 2.0;
        const double gy =
            (grey(x, std::min(y + 1, grey.height - 1)) - grey(x, std::max(y - 1, 0))) / 2.0;
        const double magnitude = std::sqrt(gx * gx + gy * gy);
        ++m_total;
        m_strong += magnitude >= 24;
        if (magnitude <= 8)
            return;
        // Four times the angle makes perpendicular edges add up.
        const double weight = magnitude - 8, angle = 4 * std::atan2(gy, gx);
        m_weight += weight;
        m_cos4 += std::cos(angle) * weight;
        m_sin4 += std::sin(angle) * weight;
    }

    /// Most pixels lie on strong edges, and these have no pair of main directions.
    bool IsCluttered() const
    {
        return m_weight > 0 && double(m_strong) / m_total >= 0.62 &&
               std::hypot(m_cos4, m_sin4) / m_weight <= 0.08;
    }

private:
    int m_total = 0;
    int m_strong = 0;
    double m_weight = 0;
    double m_cos4 = 0;
    double m_sin4 = 0;
};

} // namespace JqAlgorithm
