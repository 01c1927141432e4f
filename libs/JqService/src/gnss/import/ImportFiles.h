#pragma once

#include "gnss/import/ImportSteps.h"

#include <set>

// The files of an import, before any of them touches the project.
namespace JqService::Gnss {

bool IsRtcmFile(const std::string& path);
bool IsNavigationFileName(const std::string& path);

/// An `ObservationMode`.
std::string DetectObservationMode(const JqDomain::Gnss::ObservationFile& file);

struct ImportFileSlot {
    enum class Kind { Observation, Navigation, Duplicate, Unreadable };

    std::string path; // absolute
    std::string fingerprint;
    bool exists = false;
    bool redated = false; // an RTCM 3 file with a given date: read even when its content is known
    Kind kind = Kind::Navigation;
    JqDomain::Gnss::ObservationFile file; // of Kind::Observation only
    std::string error;                    // of Kind::Unreadable only

    /// The record has this content, or is that of a source which has gone from this path.
    bool IsSourceOf(const JqDomain::Gnss::ObservationFile& record) const;
};

/// Hashes the files on several threads, and reads those that the project doesn't have. RTCM 3 files
/// come last, also in the result: the others tell their date. Throws only a cancel.
std::vector<ImportFileSlot> ReadImportFiles(const JqDomain::Gnss::Project& project,
                                            std::vector<std::string> paths,
                                            const std::map<std::string, double>& rtcmDateAnchors,
                                            const RtcmDateCallback& askDate,
                                            const ImportReporter& reporter);

/// What lies directly in these folders: absolute paths, sorted within each folder.
std::vector<std::string> FindNavigationFiles(const std::set<std::string>& folders,
                                             const ImportReporter& reporter);
std::vector<std::string> FindMrkFiles(const std::set<std::string>& folders,
                                      const ImportReporter& reporter);

} // namespace JqService::Gnss
