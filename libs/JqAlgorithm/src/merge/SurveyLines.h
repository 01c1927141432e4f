#pragma once

#include "jobs/Progress.h"
#include "trajectory/GpsWeekTime.h"
#include "trajectory/TrackMotion.h"

// The straight lines of a flight, without its turns and its ways there and back.
namespace JqAlgorithm {

struct SurveyLine {
    EastNorthLine points; // in flight order, at least two
    double pathLength = 0;
    double startTime = 0;
    double endTime = 0;

    double Direction() const { return (points.back() - points.front()).Direction(); }
};

using SurveyLines = std::vector<SurveyLine>;

/// Cuts off the ways there and back, which may be longer than all lines. A trajectory that fits the
/// cloud at no time stays whole.
void CutToLasTime(SourceTrajectory& trajectory, const GpsTimeRange& cloudTimes);

/// For each source, its runs of at least 100 m along the main axis of their track. Throws when no
/// source has any.
std::vector<SurveyLines> ExtractSurveyLines(const std::vector<SourceTrajectory>& trajectories,
                                            const JqShared::CancelCallback& canceled = {});

/// Keeps the lines during which the source's cloud was recorded; all, for a cloud without times.
/// Throws when none is left.
void FilterLinesByLasTime(SurveyLines& lines, const GpsTimeRange& cloudTimes,
                          const std::string& sourceId);

/// The lines' mean axis, or -1 when they have none.
double EstimateSourceDirection(const SurveyLines& lines);

/// The distance from the trajectory within which 95 % of the points lie; 0 without either.
double MeasureScanWidth(EastNorthLine trajectory, const EastNorthLine& points);

} // namespace JqAlgorithm
