#pragma once

#include "coordinates/T47Records.h"

// What control points say about the plane that a window shows beside them. It may be the last
// site's, which no residual betrays: the fit's scale and shift take it up.
namespace JqAlgorithm {

/// Whether the set leads from the source of one of the points to its target, within a metre.
bool LeadsToTarget(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind sourceKind,
                   JqDomain::CoordinateKind targetKind,
                   const std::vector<JqDomain::T47ControlPoint>& points);

/// How far the set leads from the targets, at most; infinite where it doesn't convert a point.
double LargestError(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind sourceKind,
                    JqDomain::CoordinateKind targetKind,
                    const std::vector<JqDomain::T47ControlPoint>& points);

/// The projection height on which the targets are the sources' Gauss coordinates, with or without
/// a zone number. None for a site's own frame.
std::optional<double> HeightOfTargetPlane(const std::string& centralMeridianText,
                                          JqDomain::CoordinateKind sourceKind,
                                          const std::vector<JqDomain::T47ControlPoint>& points);

/// The central meridian, in whole minutes as cities have them, on whose plane of any height the
/// targets are the sources' Gauss coordinates. None for a site's own frame, and for a single point.
std::optional<double> MeridianOfTargetPlane(JqDomain::CoordinateKind sourceKind,
                                            const std::vector<JqDomain::T47ControlPoint>& points);

/// Whether the lengths between the targets are those of this projection height or of 0 m, in
/// whatever frame. None for neither, and for a site that is too small to tell.
std::optional<double> HeightOfTargetLengths(const std::string& centralMeridianText, double height,
                                            JqDomain::CoordinateKind sourceKind,
                                            const std::vector<JqDomain::T47ControlPoint>& points);

} // namespace JqAlgorithm
