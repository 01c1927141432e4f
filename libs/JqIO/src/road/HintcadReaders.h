#pragma once

#include "road/RoadDesignRecords.h"

#include <optional>

// A file that is missing or of another kind gives an empty list, and a cut one its whole records.
// A number that doesn't read is 0.
namespace JqIO {

/// The paths are made relative to the project's folder, but keep their separators.
JqDomain::HintcadProject ReadHintcadProject(const std::string& path);

std::vector<JqDomain::TerrainPoint>
ReadHintcadGroundLine(const std::string& path, const JqDomain::ChainEquations& equations);

/// Stops at a section that lacks a side, or some of a side's numbers.
std::vector<JqDomain::CrossSection> ReadHintcadCrossSections(const std::string& path);

/// Without elements of a millimetre or less.
std::vector<JqDomain::PlanElement> ReadHintcadPlanElements(const std::string& path);

std::vector<JqDomain::IntersectionPoint> ReadHintcadIntersectionPoints(const std::string& path);

struct HintcadProfile {
    std::vector<JqDomain::ProfileSegment> segments;
    bool hasHeightStep = false; // beyond it all heights are off, since no step is counted
    std::optional<double> crowdedCurve = {}; // the station of a curve that doesn't fit in
};

HintcadProfile ReadHintcadProfile(const std::string& path,
                                  const JqDomain::ChainEquations& equations);

} // namespace JqIO
