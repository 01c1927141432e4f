#pragma once

#include "road/RoadDesignRecords.h"

#include <optional>

// The centre line in plan and in profile. Spirals are good to 0.1 mm, on tight ramps too.
namespace JqAlgorithm {

struct AlignmentPoint {
    double x = 0;
    double y = 0;
    double azimuth = 0; // 0 to 2π
};

AlignmentPoint EvaluatePlanElement(const JqDomain::PlanElement& element, double station);

/// Nothing more than 1.5 mm off the ends. A station between two elements belongs to the earlier.
std::optional<AlignmentPoint> LocatePlanElement(const std::vector<JqDomain::PlanElement>& elements,
                                                double station);

/// Where an element's shape misses the next one's start by more than 5 cm, which a rounded spiral
/// parameter doesn't explain.
struct AlignmentGap {
    double station = 0;
    double distance = 0;
};
/// The first one.
std::optional<AlignmentGap> FindAlignmentGap(const std::vector<JqDomain::PlanElement>& elements);

/// The same for the elements between two curves' ends, as a controller walks them: it knows only
/// the first azimuth. A bend without a curve shows here, and a curve with more elements than an
/// intersection point holds.
std::optional<AlignmentGap>
FindAlignmentGap(const std::vector<JqDomain::IntersectionPoint>& points);

/// Every element's start, the multiples of the interval, arcs' midpoints, the equations and the
/// point 1 mm before the end, in road order and without coordinates. Empty for more than five
/// million stations.
std::vector<JqDomain::RoadStation>
BuildStationList(const std::vector<JqDomain::PlanElement>& elements,
                 const JqDomain::ChainEquations& equations, double interval);

void FillStationCoordinates(const std::vector<JqDomain::PlanElement>& elements,
                            std::vector<JqDomain::RoadStation>& stations);

/// When the last point is the road's end, its grade runs on for 100 m.
std::vector<JqDomain::ProfileSegment>
BuildProfile(std::vector<JqDomain::VerticalIntersection> points, bool reachesEnd);

/// Where the first vertical curve stands that reaches so far into its neighbour that the heights
/// jump by more than a centimetre. A road may begin or end inside a curve.
std::optional<double> FindCrowdedCurve(const std::vector<JqDomain::ProfileSegment>& profile);

/// Nothing more than 1.5 mm off the profile.
std::optional<double> ProfileHeightAt(const std::vector<JqDomain::ProfileSegment>& profile,
                                      double station);

} // namespace JqAlgorithm
