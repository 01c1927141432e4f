#pragma once

#include "gnss/Project.h"
#include "gnss/store/ProjectFile.h"
#include "gnss/store/ProjectWriteTransaction.h"

#include <QSet>

#include <mutex>

// The steps of WriteProject that put files into the work folders. Failures are thrown.
namespace JqIO::Gnss {

/// What the steps of one save share.
struct SaveContext {
    ProjectWriteTransaction& transaction;
    const ProjectFolder& target;
    ProjectFolder source; // where the project came from; the target, if it was never saved
    bool inPlace = false;
    ProjectFileNames index;       // of the target
    ProjectFileNames sourceIndex; // of another source
    ProjectFileNames kept;        // every step enters the files that the saved project needs
    // Tasks whose filed outputs stay as they are, by output key. There may be thousands.
    QSet<QString> keptSolutions;
    QSet<QString> keptLogs;
    std::mutex keptMutex; // of these three, while several threads file outputs
};

/// Gives each asset a cache file of its own. Those that are saved already are only looked at.
void WriteProjectCaches(SaveContext& save, const JqDomain::Gnss::Project& project,
                        const SaveProgress& progress);

/// A save-as copies the outside files into the project and points `project` at the copies. A save
/// in place only keeps the copies that are still referred to.
void RelocateReferencedFiles(SaveContext& save, JqDomain::Gnss::Project& project);

/// For a save-as, when another window has saved the source since `project` was read from it: a task
/// that was solved there has the files of that run now, and leaves them behind.
void LeaveOutputsOfOtherRuns(const SaveContext& save, JqDomain::Gnss::Project& project);

/// Files each task's accepted solution and the logs of its last run, and points the task at them.
void MigrateTaskOutputs(SaveContext& save, std::vector<JqDomain::Gnss::BaselineTask>& tasks);

/// After all other steps: the files of the index that the saved project doesn't need.
QStringList FindStaleFiles(const SaveContext& save);

/// The work folder for a file that the worker wrote: "residuals", "logs" or "solutions".
QString ClassifyWorkerOutput(const QString& fileName);

} // namespace JqIO::Gnss
