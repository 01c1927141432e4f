#pragma once

#include "coordinates/T47Records.h"

namespace JqAlgorithm {

/// A base point and a second point that gives a direction, both on one plane.
struct BaseAndDirection {
    JqDomain::UCoordinatePoint base{};
    JqDomain::UCoordinatePoint direction{};
};

double LineLength(const BaseAndDirection& line);

/// The zone number of both eastings; nothing when they differ.
std::optional<int> CommonZoneNumber(const BaseAndDirection& line);

/// The rotation `Ra`, shift `CX`, `CY` and height shift `a`, at scale 1, that put the source's base
/// point on the target's and make the two directions agree; `PlaneFitStep` applies them. `Ra` is
/// the plain difference of the azimuths, within ±2π. Nothing when the two points of a side are less
/// than a micrometre apart.
std::optional<JqDomain::PlaneFitParameters>
SolveOnePointOneDirection(const BaseAndDirection& source, const BaseAndDirection& target);

/// The four-parameter set of such a tie, for source eastings with this zone number. With the
/// neutral tie it only projects.
JqDomain::T47ParameterSet
MakeOnePointOneDirectionParameterSet(const std::string& centralMeridianText,
                                     double projectionHeight, int zone,
                                     const JqDomain::PlaneFitParameters& tie = {});

double RotationDegrees(const JqDomain::PlaneFitParameters& tie);

} // namespace JqAlgorithm
