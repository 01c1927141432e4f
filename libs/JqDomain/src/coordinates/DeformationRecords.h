#pragma once

#include "coordinates/T47Records.h"

#include <cstddef>

namespace JqDomain {

/// The survey codes allow a projection to change a length by this much.
inline constexpr double DeformationLimitCmPerKm = 2.5;

/// How much longer a line is on the plane than on the ground, in cm/km.
struct ProjectionDeformation {
    double ellipsoidTerm = 0; ///< Δ₁, from the distance to the central meridian
    double heightTerm = 0;    ///< Δ₂, from the height above the projection surface
    double total = 0;
};

struct SegmentationPoint {
    std::string name{};
    double latitude = 0;
    double longitude = 0;
    double height = 0;
};

/// One run of consecutive points with a plane of its own. It starts at the point where its
/// predecessor ends. The last three texts are empty for the first plane.
struct ProjectionPlane {
    std::string rangeLabel{}; ///< "P1~P4"
    std::string centralMeridianText{};
    double projectionHeight = 0;
    int pointCount = 0; ///< without the shared start point
    int firstIndex = 0;
    int lastIndex = 0;
    std::string basePoint{};
    std::string directionPoint{};
    std::string referencePlane{}; ///< the predecessor's number, counted from 1
};

/// A segment as the user may have edited it: points are known by name only.
struct SegmentRow {
    std::string firstName{};
    std::string lastName{};
    double centralMeridian = 0;
    double projectionHeight = 0;
    std::string basePoint{};
    std::string directionPoint{};
};

/// A segment's points in the frame of the first segment.
struct ChainedSegment {
    std::size_t firstIndex = 0;
    PlaneFitParameters tie{}; ///< from the segment's own plane; neutral for the first
    std::vector<UCoordinatePoint> points{};
};

/// After a failure `segments` holds those before the one at fault.
struct [[nodiscard]] SegmentChainResult {
    bool success = false;
    std::vector<ChainedSegment> segments{};
    std::string message{}; ///< one sentence a line
};

/// What is taken back from a site's own system before a plane point is judged.
enum class SiteReversal { Nothing, Height, Point };

/// What the rows of a deformation table mean, and the plane that they are judged on. A meridian
/// that isn't set is absent; the other one then stands for both.
struct DeformationSettings {
    CoordinateKind sourceKind = CoordinateKind::Geodetic;
    std::optional<double> sourceMeridian{}; ///< of plane rows, as the height
    double sourceHeight = 0;
    std::optional<double> centralMeridian{};
    double projectionHeight = 0;
    SiteReversal reversal = SiteReversal::Nothing;
    T47ParameterSet siteParameters{};

    bool operator==(const DeformationSettings&) const = default;
};

} // namespace JqDomain
