#pragma once

#include "levelling/TriangleHeightRecords.h"

// The formulas of a single sight, which every trigonometric computation shares.
namespace JqAlgorithm {

/// From the instrument's axis to the prism.
struct ReducedSight {
    double horizontalDistance = 0;
    double heightDifference = 0;
};

/// Includes curvature and refraction, never the projection correction.
ReducedSight ComputeTriangleHeight(double packedZenith, double slopeDistance,
                                   const JqDomain::TriangleHeightCorrection& correction);

/// (1 - K) * D² / 2R; 0 when it is switched off or the radius isn't positive.
double CurvatureAndRefraction(double horizontalDistance,
                              const JqDomain::TriangleHeightCorrection& correction);

/// A zenith angle read on both faces.
struct FacePair {
    double zenithDegrees = 0; ///< free of the index error
    double twoISeconds = 0;   ///< left + right - 360°
};

FacePair CombineFaces(double packedLeft, double packedRight);

} // namespace JqAlgorithm
