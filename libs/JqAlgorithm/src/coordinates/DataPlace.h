#pragma once

#include "MapExtent.h"
#include "coordinates/CoordinateRecords.h"

#include <optional>
#include <vector>

namespace JqAlgorithm {

/// Where a piece of data lies; x is east. Plane data are known by their own metres, on whatever
/// plane or in whatever frame, and in degrees as far as the plane is known.
struct DataPlace {
    std::optional<JqDomain::MapExtent> degrees{};
    std::optional<JqDomain::MapExtent> metres{}; ///< without a zone number

    bool IsKnown() const { return degrees || metres; }
    /// As far again around it as it is wide: what control points span tells of that much ground.
    DataPlace Widened() const;
    bool operator==(const DataPlace&) const = default;
};

/// Adds a place, joined with those that it lies beside.
void AddPlace(std::vector<DataPlace>& places, DataPlace place);

/// Whether some of these lie away from all of the others, more than 20 km. Places without a measure
/// in common don't tell.
bool LieElsewhere(const std::vector<DataPlace>& places, const std::vector<DataPlace>& others);

/// A meridian of 0 is unknown.
DataPlace PlaceOnPlane(const JqDomain::MapExtent& metres, double centralMeridian,
                       double projectionHeight);

/// Of points that are said to be of a kind. Where their numbers say otherwise, these hold.
DataPlace PlaceOfPoints(const std::vector<JqDomain::UCoordinatePoint>& points,
                        JqDomain::CoordinateKind kind, double centralMeridian,
                        double projectionHeight);

/// Whether this can be a place in China on a Gauss plane, with or without a zone number.
bool IsOnGaussPlane(double east, double north);

} // namespace JqAlgorithm
