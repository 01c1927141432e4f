#pragma once

#include "jobs/Progress.h"

#include <QJsonObject>
#include <QString>

#include <functional>
#include <string>

// One request is one start of the worker program, which lies in the program folder. The two meet
// only through the files of an exchange folder: see docs/gnss-worker-protocol.md.
namespace JqIO::Gnss {

inline constexpr char WorkerProgramName[] = "Gorvath.exe";

/// What one operation asks of the run.
struct WorkerCall {
    /// The exchange folder, absolute. It holds "request.json" already.
    QString folder;
    /// When given, the worker runs in that file's folder and gets relative paths and "--project";
    /// otherwise it runs in the exchange folder.
    std::string projectFilePath;
    QString resultName = "result.json";
    QString outputLogName; // in the exchange folder; empty: the stream is discarded
    QString errorLogName;

    int cancelGraceMs = 2000; // then the worker is killed
    /// A worker may take as long as it needs. But one that for so long neither computes nor
    /// reports progress hangs, and is killed.
    int idleLimitMs = 10 * 60 * 1000;

    std::string notStartedText; // one that ends in "：" is followed by the system's reason
    std::string canceledText;

    // Each may be empty, and is called on the thread that runs the worker.
    JqShared::CancelCallback cancel;
    std::function<void()> started;
    std::function<void()> poll; // every 100 ms, and once more after the end
};

struct [[nodiscard]] WorkerAnswer {
    bool exitedCleanly = true; // no crash, and code 0
    bool hasResult = false;    // the result file could be read
    QJsonObject result;        // empty when the file holds no JSON object

    bool Succeeded() const { return exitedCleanly && result[u"success"].toBool(); }
    /// The result's "message", unless that is missing or empty.
    std::string MessageOr(const std::string& fallback) const;
};

/// Blocks until the worker has ended; any number of threads may each run one. Throws when it
/// doesn't start, hangs or had no space for a result, and JqShared::Canceled after a cancel. No
/// process is left behind, not even when a callback throws.
WorkerAnswer RunWorker(const WorkerCall& call);

/// A result file alone, as if its worker had ended cleanly.
WorkerAnswer ReadWorkerAnswer(const QString& path);

struct WorkerProgress {
    int percent = -1; // -1: unknown
    QString phase;

    bool operator==(const WorkerProgress&) const = default;
};

/// Passes "progress.json" on when it differs from `last`, which is updated. A missing, half-written
/// or senseless file is passed over.
void PollWorkerProgress(const QString& folder, WorkerProgress& last,
                        const JqShared::ProgressCallback& progress);

} // namespace JqIO::Gnss
