#pragma once

#include "gnss/Project.h"
#include "gnss/ResidualPlotRecords.h"
#include "jobs/Progress.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace JqService {

/// Asks the user on which day an RTCM 3 file was recorded. Answers in GPS-scale seconds, and with
/// 0 to decline.
using RtcmDateCallback = std::function<double(const std::string& path, const std::string& message)>;

/// What an import or a cache check tells of one file, or of the whole.
struct ImportProgress {
    std::string path = {};   // empty: the whole
    std::string text = {};   // what is done now; empty when that has ended for the file
    int percent = -1;        // unknown
    bool isFinished = false; // nothing more is done to the file
    int finishedFiles = 0;   // with the whole
};
using ImportProgressCallback = std::function<void(const ImportProgress&)>;

/// All GNSS work that takes the worker program. Each operation blocks its thread, calls its
/// callbacks (any may be empty) on it, and keeps no state: several may run at once on a project
/// that nobody changes meanwhile. Each has a source file of its own in baselines/ or import/.
class GnssProcessingService {
public:
    GnssProcessingService() = delete;

    /// Takes observation and navigation files into the project, caches them and rebuilds the tasks.
    /// Returns an empty text, or else the reason, and then the project is as it was. Files that
    /// can't be used don't stop the others: `leftOut` gets a line for each, its name first. Only
    /// when none of `paths` could be taken does the import fail. Unlike elsewhere, the callbacks
    /// are called from several threads: `cancel` by any number at once, the other two by one at a
    /// time.
    ///
    /// `rtcmDateAnchors` gives RTCM 3 files their date, by their text in `paths`. `mode` decides on
    /// new files: "自动" detects static and kinematic ones, "无人机" makes them kinematic, an empty
    /// text leaves them as read, any other makes them static. "无人机自动" is "自动", and like
    /// "无人机" adds the MRK files beside the observations, where a drone's own recording counts as
    /// kinematic; "基站" matches the flights again.
    [[nodiscard]] static std::string
    Import(JqDomain::Gnss::Project& project, const std::vector<std::string>& paths,
           const JqShared::CancelCallback& cancel = {}, const ImportProgressCallback& progress = {},
           const std::map<std::string, double>& rtcmDateAnchors = {},
           const RtcmDateCallback& dateCallback = {}, const std::string& mode = {},
           std::vector<std::string>* leftOut = nullptr);

    /// Sees that every observation and navigation file has a sound cache. With `verify`, for a
    /// project that was just opened, no source is read and the files with a bad cache are marked;
    /// otherwise changed sources are read again and the worker rebuilds what is bad. Result and
    /// callbacks are as for Import.
    [[nodiscard]] static std::string EnsureCache(JqDomain::Gnss::Project& project,
                                                 const JqShared::CancelCallback& cancel = {},
                                                 const ImportProgressCallback& progress = {},
                                                 bool verify = false);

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
