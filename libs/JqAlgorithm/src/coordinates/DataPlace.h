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
    /// They lie less than a kilometre apart, or 100 m in a site's own frame of small numbers, where
    /// every site is near the others. A single spot counts as so much ground.
    bool Touches(const DataPlace& other) const;
    bool operator==(const DataPlace&) const = default;
};

/// Adds a place, joined with any that fill one box with it, such as a raster's neighbouring tiles.
void AddPlace(std::vector<DataPlace>& places, DataPlace place);

/// Whether each place touches one of the others, itself or through its neighbours: a road's next
/// sections do, but not a second site.
bool GoOnFrom(std::vector<DataPlace> places, std::vector<DataPlace> others);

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
