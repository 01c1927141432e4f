#pragma once

#include "coordinates/T47Transformer.h"
#include "tables/TableRecords.h"

namespace JqAlgorithm {

/// The length deformation at plane points of which any value may be missing; for complete points of
/// all kinds see `DeformationCalculator`. Prepared once for a whole table; never throws.
class PlanePointDeformation {
public:
    /// What is taken back from a site's own system before a point is judged.
    enum class Reverse { Nothing, Height, Point };

    struct Settings {
        /// Of the points, and of the plane that they are judged on. One that is 0 or doesn't read
        /// is taken to be the other.
        std::string sourceMeridianText{};
        std::string centralMeridianText{};
        double projectionHeight = 0;
        Reverse reverse = Reverse::Nothing;
        /// Without them the points stay as they are.
        std::optional<JqDomain::T47ParameterSet> parameters{};
    };

    /// In cm/km; a term that the row doesn't determine is absent.
    struct Terms {
        std::optional<double> ellipsoid{};
        std::optional<double> height{};

        /// Without a height, the ellipsoid term alone.
        std::optional<double> Total() const;
        /// Only a total with both terms can be.
        bool IsOverLimit() const;
    };

    explicit PlanePointDeformation(const Settings& settings);

    /// `cells` are north, east and height, trimmed.
    Terms Compute(const JqDomain::TextRow& cells) const;

private:
    bool TakeBack(JqDomain::UCoordinatePoint& point) const;
    bool Reproject(JqDomain::UCoordinatePoint& point) const;

    Settings m_settings;
    bool m_meridiansDiffer = false;
    std::optional<GaussKrugerProjector> m_source;
    std::optional<GaussKrugerProjector> m_target;
    std::optional<T47Transformer> m_reverse;
};

} // namespace JqAlgorithm
