#pragma once

#include "files/Sha256Digest.h"
#include "gnss/Project.h"

#include <map>
#include <string>
#include <vector>

// A flight's photos are current only while its stored signature equals a fresh one. Projects hold
// these signatures: whatever changes their bytes outdates the photos of every user.
namespace JqService::Gnss {

/// Spares hashing a trajectory and an MRK file again while their sizes and times stay, and listing
/// a photo folder while no file comes, goes or is renamed: a photo that is overwritten in place
/// goes unnoticed. Keep one for as long as you like, on one thread, and pass it to the functions
/// below.
struct DroneSignatureCache {
    struct Files {
        std::string stamp;
        JqIO::Sha256Digest digest; // has taken in the task and both files
    };
    struct Folder {
        std::string stamp; // empty: to be listed again
        QByteArray listing;
    };
    std::map<std::string, Files> flights; // by MRK path
    std::map<std::string, Folder> folders;
};

/// The tasks whose trajectories position the flight's photos, its own first; nothing while that one
/// has no current trajectory.
std::vector<const JqDomain::Gnss::BaselineTask*>
FindSolvedFlightTasks(const JqDomain::Gnss::Project& project,
                      const JqDomain::Gnss::DroneFlight& flight);

/// SHA-256, in lower-case hexadecimal, of those tasks' results, their trajectories, the MRK file,
/// the coordinate settings and the listing of the photo folder. Empty without a current trajectory
/// or when a file can't be read.
std::string DronePhotoInputSignature(const JqDomain::Gnss::Project& project,
                                     const JqDomain::Gnss::DroneFlight& flight,
                                     DroneSignatureCache* cache = nullptr);

bool IsDronePhotoResultCurrent(const JqDomain::Gnss::Project& project,
                               const JqDomain::Gnss::DroneFlight& flight,
                               DroneSignatureCache* cache = nullptr);

/// What the flight lacks, or that its photos are computed.
std::string DroneFlightStatusText(const JqDomain::Gnss::Project& project,
                                  const JqDomain::Gnss::DroneFlight& flight,
                                  DroneSignatureCache* cache = nullptr);

JqDomain::Gnss::DronePhotoFlags DronePhotoState(const JqDomain::Gnss::Project& project,
                                                DroneSignatureCache* cache = nullptr);

/// Why photos can't be computed, or an empty text. Then `taskIds` are the trajectory tasks that
/// must be processed first, ascending.
[[nodiscard]] std::string PrepareDronePhotoComputation(const JqDomain::Gnss::Project& project,
                                                       std::vector<std::string>& taskIds);

} // namespace JqService::Gnss
