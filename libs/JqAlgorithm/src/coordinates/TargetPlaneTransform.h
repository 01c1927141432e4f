#pragma once

#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/ParameterSteps.h"

// From geocentric coordinates to a project's target plane: seven parameters, geodetic coordinates
// on the target ellipsoid, Gauss-Krüger projection, plane and height fit. Everything here throws
// the sentence for the user when it fails.
namespace JqAlgorithm {

/// That chain, prepared once from settings that must be configured. Holds its own copies and is
/// immutable: threads may share it.
class TargetPlaneTransform {
public:
    explicit TargetPlaneTransform(const JqDomain::GaussProjectionSettings& settings);

    /// (X, Y, Z) to (north, east, H).
    JqDomain::UCoordinatePoint operator()(const JqDomain::UCoordinatePoint& geocentric) const;

    /// (north, east, H) to (X, Y, Z).
    JqDomain::UCoordinatePoint Inverse(const JqDomain::UCoordinatePoint& target) const;

private:
    JqDomain::GaussProjectionSettings m_settings;
    GaussKrugerProjector m_projector;
    PlaneFitStep m_fit;
    PlaneFitStep m_reverseFit;
};

TargetPlaneTransform MakeTargetPlaneTransform(const JqDomain::GaussProjectionSettings& settings);

/// For a single point; loops keep a `TargetPlaneTransform`.
JqDomain::UCoordinatePoint TransformToTargetPlane(const JqDomain::UCoordinatePoint& point,
                                                  const JqDomain::GaussProjectionSettings& settings,
                                                  bool inverse = false);

/// The first step alone.
JqDomain::UCoordinatePoint
ApplyGeocentricSevenParameters(const JqDomain::UCoordinatePoint& geocentric,
                               const JqDomain::GaussProjectionSettings& settings,
                               bool inverse = false);

/// The chain without the plane and height fit.
JqDomain::UCoordinatePoint
GeocentricToSourcePlane(const JqDomain::UCoordinatePoint& geocentric,
                        const JqDomain::GaussProjectionSettings& settings);

} // namespace JqAlgorithm
