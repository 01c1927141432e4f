#pragma once

#include "merge/SourceCoverage.h"

// From straight candidates to seams that end on the edge of `covered`, the ground of all flights.
// Only the last step can fail; the others leave a seam alone when its place is not as they expect.
// `radius` is the flights' median.
namespace DeVozIO {

/// Points closer than this count as one.
inline double SeamTolerance(double radius)
{
    return radius * 0.0001;
}

/// Lets two handover seams of one flight that meet near the edge start at one point, and returns
/// these points.
EastNorthLine LinkSeamJunctions(std::vector<SourceAdjacency>& pairs,
                                const std::vector<SourceCoverage>& sources, const Shape& covered);

/// `covered` with hairline cuts from its edge to the junctions and to the far ends of their seams.
Shape CutJunctionSlits(Shape covered, const EastNorthLine& junctions,
                       const std::vector<SourceAdjacency>& pairs, double radius);

/// Ends a handover seam where the outlines of its two flights cross.
void RefineSeamEnds(SourceAdjacency& pair, const Shape& covered, double radius);

/// Leads a seam that was turned towards a junction through real line ends.
void BendSeamThroughLineEnds(SourceAdjacency& pair);

/// Keeps the piece inside `covered` that runs longest near the overlap. Throws.
void ClipCandidateSeam(SourceAdjacency& pair, const Shape& covered);

} // namespace DeVozIO
