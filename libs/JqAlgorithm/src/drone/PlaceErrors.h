#pragma once

#include "drone/ClockErrors.h"

namespace JqAlgorithm {

/// By how much a flight's photos are off in place.
struct PlaceErrors {
    static constexpr double LeastSpread = 0.04; ///< metres

    PlaneOffset bias{}; ///< of all
    double lag = 0;     ///< seconds by which they are late
    double spread = 5;  ///< about all that, metres
    double weight = 1;  ///< of one; the less, the more its error is the last one's

    /// Takes all but the weight from photos of which at least this share has its own exposure.
    void Learn(const std::vector<PhotoMatch>& matches, double share);
    /// What speaks against such errors, as a logarithm.
    double Cost(double usualSpeed) const;

    /// Where the photo of an exposure says that it was taken.
    PlaneOffset Expect(const FlightMoments::Exposure& exposure) const
    {
        return exposure.place - lag * exposure.velocity - bias;
    }
    /// How likely a photo is that is off by so many square metres, as against none.
    struct Densities {
        double usual;
        double late; ///< where it isn't known by how much
        double odd;  ///< quite wrong
        double Sum() const { return usual + late + odd; }
    };
    Densities DensitiesOf(double square, double velocityError) const;
    /// Whether a photo's place is quite wrong if it was taken then.
    bool IsOdd(const FlightMoments::Photo& photo, const FlightMoments::Exposure& exposure) const;
    /// That of a photo which may have been taken anywhere within so many metres.
    double DensityWithin(double metres) const
    {
        return Weighed(spread * spread / (metres * metres));
    }

private:
    double Weighed(double density) const
    {
        return weight == 1 ? density : std::pow(density, weight); // which takes long
    }
    double SquareOff(const PhotoMatch& match) const
    {
        return std::norm(Expect(*match.exposure) - match.photo->place);
    }
    double VarianceOfLate(double velocityError) const
    {
        return spread * spread + lag * lag * velocityError * velocityError;
    }
    PlaceErrors AroundMiddleOf(const std::vector<PhotoMatch>& placed, double share) const;
    double SpreadBy(const std::vector<PhotoMatch>& placed, double share) const;
    void Fit(const std::vector<PhotoMatch>& placed);
};

} // namespace JqAlgorithm
