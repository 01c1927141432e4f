#pragma once

#include "flightlayers/FlightLayerProfileRecords.h"
#include "flightlayers/FlightLayerRecords.h"

#include <osg/Group>

// The parts of the layering analysis' 3D picture. Vertices are offsets from `origin`.
namespace Terrolan {

/// At most one of strip and track is highlighted.
struct FlightLayerLook {
    int highlightedStrip = -1;
    int highlightedTrack = -1;
    bool showCorrected = false;

    bool operator==(const FlightLayerLook&) const = default;
};

/// Dim, and behind all else.
osg::ref_ptr<osg::Node>
MakeContextPoints(const std::vector<JqDomain::PointCloudPackagePoint>& points,
                  const osg::Vec3d& origin);

/// Blue below the other strips, green level with them, red above; by strip where none overlaps.
/// Thinner from afar.
osg::ref_ptr<osg::Node> MakeAnalysisPoints(const JqDomain::FlightLayerAnalysisResult& result,
                                           const FlightLayerLook& look, const osg::Vec3d& origin);

/// One line for each segment, and one over it for each strip. The points are in order of time.
osg::ref_ptr<osg::Node> MakeTrackLines(const std::vector<JqDomain::FlightLayerTrackPoint>& points,
                                       const FlightLayerLook& look, const osg::Vec3d& origin);

/// The outline of the band between two offsets, above all else; a dot while they coincide.
osg::ref_ptr<osg::Node> MakeProfileOutline(const osg::Vec3d& start, const osg::Vec3d& end,
                                           double totalWidth);

} // namespace Terrolan
