#pragma once

#include "gnss/Project.h"
#include "gnss/ResidualPlotRecords.h"
#include "jobs/Progress.h"

#include <functional>
#include <string>

namespace JqService {

/// Asks the user on which day an RTCM 3 file was recorded. Answers in GPS-scale seconds, and with
/// 0 to decline.
using RtcmDateCallback = std::function<double(const std::string& path, const std::string& message)>;

/// All GNSS work that takes the worker program. Each operation blocks its thread, calls its
/// callbacks (any may be empty) on it, and keeps no state: several may run at once on a project
/// that nobody changes meanwhile. Each has a source file of its own in baselines/.
class GnssProcessingService {
public:
    GnssProcessingService() = delete;

    /// Solves one task; never throws. Success says nothing of quality: see SolutionAcceptance.h.
    /// Any result that got a folder, even a failed one, holds the task's lock until its last copy
    /// goes. With `batchSourceFolder` no worker starts and the solution is taken from there.
    static JqDomain::Gnss::BaselineProcessingResult
    Process(const JqDomain::Gnss::Project& project, const std::string& taskId,
            const JqShared::CancelCallback& cancel = {},
            const JqShared::ProgressCallback& progress = {},
            const std::string& batchSourceFolder = {});

    /// Describes an RTCM 3 recording, whose times hold no date: `dateAnchorGps` gives it unless it
    /// is 0, and when the worker can't find it out, `askDate` is called once. Throws the user's
    /// message, and JqShared::Canceled for a cancel or a declined date.
    static JqDomain::Gnss::ObservationFile
    ReadRtcmObservation(const JqDomain::Gnss::Project& project, const std::string& path,
                        const JqShared::CancelCallback& cancel = {}, double dateAnchorGps = 0,
                        const RtcmDateCallback& askDate = {});

    /// The stored residuals of the task's result, or else only its satellites' arcs, which the
    /// worker finds. Never throws.
    static JqDomain::Gnss::BaselineResidualPlot
    ReadResidualPlot(const JqDomain::Gnss::Project& project, const std::string& taskId,
                     const JqShared::CancelCallback& cancel = {});
};

} // namespace JqService
