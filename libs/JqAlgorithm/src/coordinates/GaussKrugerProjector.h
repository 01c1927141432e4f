#pragma once

#include "coordinates/PointColumns.h"

#include <array>

namespace JqAlgorithm {

/// One Gauss-Krüger plane, checked and prepared once. Krüger's series of sixth order is exact to
/// far below a micrometre for latitudes within ±85° and longitudes within ±6° of the meridian;
/// points outside are refused. Heights pass through. Immutable: threads may share it.
class GaussKrugerProjector {
public:
    /// Throws the text of `ValidateProjectionSettings`; `configured` need not be set.
    explicit GaussKrugerProjector(const JqDomain::GaussProjectionSettings& settings);

    /// (B, L, H) to (north, east, H). Throws the sentence for the user.
    JqDomain::UCoordinatePoint Forward(const JqDomain::UCoordinatePoint& geodetic) const;

    /// (north, east, H) to (B, L, H). Throws the sentence for the user.
    JqDomain::UCoordinatePoint Inverse(const JqDomain::UCoordinatePoint& plane) const;

    /// The same for whole columns, several times faster. They return the number of failed points.
    std::size_t ForwardColumns(PointColumns points) const;
    std::size_t InverseColumns(PointColumns points) const;

    /// What the formulas need; each series holds the factors of sin 2x, sin 4x, … sin 12x.
    struct Constants {
        double eccentricitySquared = 0;
        double centralMeridian = 0;
        double northScale = 0; ///< metres a radian of rectifying latitude, with the axis' sign
        double eastScale = 0;
        double northOffset = 0;
        double eastOffset = 0;
        std::array<double, 6> sphereToPlane{};
        std::array<double, 6> planeToSphere{};
        std::array<double, 6> conformalToGeodetic{};
    };

private:
    Constants m_constants;
};

/// For a single point; loops keep a `GaussKrugerProjector`. Throws as it does.
JqDomain::UCoordinatePoint GaussKrugerForward(const JqDomain::UCoordinatePoint& geodetic,
                                              const JqDomain::GaussProjectionSettings& settings);

/// The easting of the central meridian: the false easting with the zone number, if the plane has
/// one.
double CentralEasting(const JqDomain::GaussProjectionSettings& settings);

/// The semi-major axis of the ellipsoid that is enlarged to the projection height H0: a + H0, or,
/// when an average latitude is set, a·(1 + H0/R) with the mean radius of curvature there.
double ProjectionSemiMajorAxis(const JqDomain::GaussProjectionSettings& settings);

} // namespace JqAlgorithm
