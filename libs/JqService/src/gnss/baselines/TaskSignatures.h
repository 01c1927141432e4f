#pragma once

#include "files/Sha256Digest.h"
#include "gnss/AntennaRecords.h"
#include "gnss/Project.h"

#include <QByteArray>

#include <map>
#include <optional>
#include <tuple>

// A task's result is current only while its stored signature equals a fresh one. Projects hold
// these signatures: whatever changes their bytes outdates every result of every user.
namespace JqService::Gnss {

/// Equal for settings that solve alike.
std::string ProcessingSettingsSignature(const JqDomain::Gnss::ProcessingSettings& settings);

/// Shared by the signatures of many tasks, on one thread. It knows files by their address, so drop
/// it when the project's files, control points or approximate stations change.
struct ObservationSignatureCache {
    /// A digest that has taken in a task's two files. The rover's text grows with its record
    /// points, so their tasks go on from a copy.
    struct FilePair {
        JqIO::Sha256Digest digest;
        JqDomain::Gnss::Triple basePosition{};
    };
    using File = const JqDomain::Gnss::ObservationFile*;

    std::map<File, QByteArray> fileJson;
    std::map<std::tuple<File, File, double>, FilePair> pairs; // base, rover, interval floor
    std::optional<std::vector<JqDomain::Gnss::AntennaModel>> antennaLibrary;
};

/// All of a file's record that bears on a solution: not where the file lies or what it is called.
const QByteArray& ObservationSignatureJson(ObservationSignatureCache& cache,
                                           const JqDomain::Gnss::ObservationFile& file);

/// SHA-256, in lower-case hexadecimal, of everything that decides the task's solution. Empty when
/// a file or attachment is missing or not cached. Throws for a damaged antenna library.
std::string TaskInputSignature(const JqDomain::Gnss::Project& project,
                               const JqDomain::Gnss::BaselineTask& task,
                               ObservationSignatureCache& cache);
std::string TaskInputSignature(const JqDomain::Gnss::Project& project,
                               const JqDomain::Gnss::BaselineTask& task);

} // namespace JqService::Gnss
