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
    void Learn(std::vector<PhotoMatch> matches, double usualSpeed);
    /// What speaks against such errors, as a logarithm.
    double Cost(double usualSpeed) const;

    /// Where the photo of an exposure says that it was taken.
    FlightMoments::Passage Expect(const FlightMoments::Exposure& exposure) const
    {
        auto drone = exposure.Earlier(lag);
        drone.place -= bias;
        return drone;
    }
    struct Densities {
        double usual;
        double late; ///< where it isn't known by how much
        double odd;  ///< quite wrong
        double Sum() const { return usual + late + odd; }
    };
    /// How likely a photo is that is off by so many square metres, as against an exact one.
    /// `variance`: that of the usual ones, square metres.
    Densities DensitiesOf(double square, const FlightMoments::Passage& drone,
                          double variance) const;
    /// Whether a photo's place is quite wrong if it was taken then.
    bool IsOdd(const FlightMoments::Photo& photo, const FlightMoments::Exposure& exposure) const;
    /// That of a photo which may have been taken anywhere within so many metres.
    static double DensityWithin(double metres)
    {
        return LeastSpread * LeastSpread / (metres * metres);
    }

private:
    /// From a photo's own place to the drone's, as if that had flown straight on since.
    using Offset = FlightMoments::Passage;
    using Offsets = std::vector<Offset>;
    static Offsets OffsetsAbout(double lag, const std::vector<PhotoMatch>& matches);
    PlaneOffset ErrorOf(const Offset& offset) const
    {
        return offset.place - lag * offset.velocity - bias;
    }
    static PlaceErrors Guess(const std::vector<PhotoMatch>& matches, bool isFarOff);
    PlaneOffset MiddleOf(const Offsets& offsets) const;
    double SpreadBy(const Offsets& offsets, double share) const;
    void Fit(const Offsets& offsets, bool hasBias);
    double Misfit(const Offsets& offsets) const;
    void FitDrifting(const Offsets& offsets);
};

} // namespace JqAlgorithm
