#pragma once

#include "flightlayers/FlightLayerRecords.h"
#include "jobs/Progress.h"

namespace DeVozIO {

/// Tells the user how far a run is, and stops it when asked to.
struct FlightLayerWatch {
    using Stage = JqDomain::FlightLayerAnalysisStage;

    JqDomain::FlightLayerProgressCallback progress;
    JqShared::CancelCallback canceled;

    void Report(JqDomain::FlightLayerAnalysisProgress report) const
    {
        report.percent = std::clamp(report.percent, 0, 100);
        if (progress)
            progress(report);
    }

    void Poll() const { JqShared::ThrowIfCanceled(canceled); }

    /// Passes on the progress of a package's work, as `percents` from `firstPercent` on.
    JqDomain::PointCloudPackageProgressCallback Within(Stage stage, int firstPercent,
                                                       int percents) const
    {
        return [=, this](const JqDomain::PointCloudPackageProgress& inner) {
            Report({stage, firstPercent + inner.percent * percents / 100, inner.message,
                    inner.current, inner.total});
        };
    }
};

/// Goes on only after a result that succeeded.
template <class Result>
Result Succeeded(Result result)
{
    if (result.canceled)
        throw JqShared::Canceled();
    Require(result.success, result.message);
    return result;
}

} // namespace DeVozIO
