#pragma once

#include "drone/PhotoShift.h"

namespace JqAlgorithm {

/// A flight's photos along its exposures. A shot that left no photo, or no line, moves the numbers
/// of all photos behind it; where that was, their places and times tell.
class PhotoTrail {
public:
    using Photos = NumberedExposures::Photos;

    /// In the order of their numbers, with the shift that fits most. All must outlive this.
    PhotoTrail(const NumberedExposures& exposures, const Photos& photos, int shift);

    /// By how much the drone's clock is ahead of GPS; not a number when the photos disagree.
    double Clock() const { return m_clock; }

    /// How far from its exposure one of the photos may lie, metres.
    double Reach() const { return m_reach; }

    const std::vector<int>& Shifts() const { return m_shifts; }
    int Shift(std::size_t photo) const { return m_shifts[photo]; }
    /// By its number.
    const JqDomain::DjiMrkExposure* Exposure(std::size_t photo) const;
    /// The same, but null when place or time says that the photo is a stranger.
    const JqDomain::DjiMrkExposure* OwnExposure(std::size_t photo) const;

    /// Whether a photo may have been taken there, as near as most are to their exposures.
    bool IsNear(const NumberedPhoto& photo, const JqDomain::DjiMrkExposure* exposure) const;

private:
    std::vector<double> KnownDistances() const;
    double UsualClock() const;
    /// How little the photo fits the exposure that it has with a shift: from 0, when nothing speaks
    /// against it, to 1.
    double Misfit(const NumberedPhoto& photo, int shift) const;
    void FollowShift();

    const NumberedExposures& m_exposures;
    const Photos& m_photos;
    std::vector<int> m_shifts; // by photo
    double m_clock = NAN;
    double m_reach = 0;
};

/// Nothing when the photos may lie along the exposures in several ways. `areItsOwn`: no other
/// flight's photos are among them, so their numbers tell where places and times don't.
std::optional<PhotoTrail> FindTrail(const NumberedExposures& exposures,
                                    const PhotoTrail::Photos& photos, bool areItsOwn);

} // namespace JqAlgorithm
