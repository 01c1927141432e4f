#include "drone/PlaceDrift.h"

namespace JqAlgorithm {

double PlaceDrift::CostOf(const std::vector<Error>& errors, double variance) const
{
    constexpr double Odd = 16, Late = 1.5, Drifts = 4; // logarithms: of a photo; that they do
    DriftFilter filter(*this, variance);
    PlaneOffset known;
    double cost = share > 0 ? Drifts : 0;
    for (const auto& [place, varianceOfLate] : errors) {
        const PlaneOffset surprise = place - known;
        const double times = 1 + varianceOfLate / filter.Variance(),
                     square = std::norm(surprise) / (2 * filter.Variance()),
                     other = square < Late ? Late // or more
                                           : std::min(Odd, Late + std::log(times) + square / times);
        cost += std::log(filter.Variance()) + std::min(square, other);
        if (square < other)
            known += filter.Gain() * surprise;
        known *= filter.Memory();
        filter.GoOn(square < other);
    }
    return cost;
}

PlaceDrift PlaceDrift::Of(const std::vector<Error>& errors, double variance)
{
    PlaceDrift likeliest;
    double least = likeliest.CostOf(errors, variance);
    for (const double part : {0.5, 0.8, 0.95, 0.99, 0.998})
        for (const double lasting : {0.9, 0.97, 0.99}) {
            const PlaceDrift drift{part, lasting};
            if (const double cost = drift.CostOf(errors, variance); cost < least) {
                least = cost;
                likeliest = drift;
            }
        }
    return likeliest;
}

} // namespace JqAlgorithm
