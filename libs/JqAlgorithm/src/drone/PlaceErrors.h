#pragma once

#include "drone/ClockErrors.h"
#include "drone/PlaceDrift.h"

namespace JqAlgorithm {

/// By how much a flight's photos are off in place.
struct PlaceErrors {
    PlaneOffset bias{}; ///< of all
    double lag = 0;     ///< seconds by which they are late
    double spread = 5;  ///< about all that, metres
    PlaceDrift drift{};
    double photos = 1; ///< that tell this

    /// Takes them from photos of which about half should have their own exposures.
    void Learn(const std::vector<PhotoMatch>& matches, double usualSpeed);
    /// What speaks against such errors, as a logarithm.
    double Cost(double usualSpeed) const;

    /// Where the photo of an exposure says that it was taken.
    PlaneOffset Expect(const FlightMoments::Exposure& exposure) const
    {
        return exposure.place - lag * exposure.velocity - bias;
    }
    struct Densities {
        double usual;
        double late; ///< where it isn't known by how much
        double odd;  ///< quite wrong
        double Sum() const { return usual + late + odd; }
    };
    /// How likely a photo is that is off by so many square metres, as against an exact one.
    /// `variance`: that of the usual ones, square metres.
    Densities DensitiesOf(double square, double velocityError, double variance) const;
    /// Whether a photo's place is quite wrong if it was taken then.
    bool IsOdd(const FlightMoments::Photo& photo, const FlightMoments::Exposure& exposure) const;
    /// That of a photo which may have been taken anywhere within so many metres.
    static double DensityWithin(double metres)
    {
        return LeastSpread * LeastSpread / (metres * metres);
    }

private:
    /// From a photo's own place to that of its exposure.
    struct Offset {
        PlaneOffset place, velocity;
        double velocityError;
    };
    using Offsets = std::vector<Offset>;
    PlaneOffset ErrorOf(const Offset& offset) const
    {
        return offset.place - lag * offset.velocity - bias;
    }
    double VarianceOfLate(double velocityError) const
    {
        constexpr double LagOfOne = 0.1; // seconds, of photos that aren't late elsewhere
        return (lag * lag + LagOfOne * LagOfOne) * velocityError * velocityError;
    }
    void Guess(const Offsets& offsets);
    PlaneOffset MiddleOf(const Offsets& offsets) const;
    double SpreadBy(const Offsets& offsets, double share) const;
    void Fit(const Offsets& offsets, bool hasBias);
    double Misfit(const Offsets& offsets) const;
    void FitDrifting(const Offsets& offsets);
};

} // namespace JqAlgorithm
