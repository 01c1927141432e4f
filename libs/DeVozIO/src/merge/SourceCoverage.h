#pragma once

#include "merge/Shape.h"
#include "merge/SurveyLines.h"

// The ground that each flight covers, as its trajectory tells it.
namespace DeVozIO {

/// A little more than half, so that neighbouring swaths overlap.
inline constexpr double RadiusPerLineSpacing = 0.52;

struct SourceCoverage {
    JqAlgorithm::SurveyLines lines;
    double direction = -1; // the lines' axis; -1 for none
    double radius = 0;     // how far the points reach to the side of a line
    double time = 0;
    Shape area;
    std::string sourceId; // for messages
};

/// Two flights that overlap, and the seam between them as it takes shape.
struct SourceAdjacency {
    const SourceCoverage* first = nullptr; // the earlier; both lie in one list
    const SourceCoverage* second = nullptr;
    bool lateral = false; // side by side, rather than end to end or crossing
    Shape overlap;
    EastNorthLine seam;
    bool startsAtJunction = false;
    bool bentAtJunction = false;

    double Radius() const { return std::max(first->radius, second->radius); }
};

/// The median distance of the lines to their nearest neighbours beyond 50 m; 100 without any.
double EstimateLineSpacing(const JqAlgorithm::SurveyLines& lines, double direction);

/// The outline through the ends of the lines, widened. Empty for fewer than three parallel lines.
Shape BuildSurveyLineCoverage(const JqAlgorithm::SurveyLines& lines, double direction,
                              double spacing, double radius);

Shape BuildTrackBufferCoverage(const std::vector<JqAlgorithm::Track>& tracks, double radius);

/// A buffer around the lines, for a merge without boundary polygons. Throws.
Shape BuildRouteOuterPolygon(const JqAlgorithm::SurveyLines& lines, const std::string& sourceId);

/// In the order of their times.
std::vector<SourceAdjacency> FindAdjacentSources(const std::vector<SourceCoverage>& sources);

Shape UnionOfAreas(const std::vector<SourceCoverage>& sources);

} // namespace DeVozIO
