#pragma once

#include "gnss/GnssProcessingService.h"
#include "gnss/ImportStages.h"

#include <mutex>

// What the steps of an import and of a cache check share.
namespace JqService::Gnss {

inline constexpr char ImportCanceledText[] = "导入已取消";
inline constexpr unsigned ImportThreads = 5;

/// Source path -> SHA-256.
using Fingerprints = std::map<std::string, std::string>;

/// The sources that couldn't be used, by absolute path, with the user's reason.
using SourceFailures = std::map<std::string, std::string>;

/// The caller's two callbacks, for any number of threads. Progress goes to one at a time.
class ImportReporter {
public:
    ImportReporter(JqShared::CancelCallback cancel, ImportProgressCallback progress);

    const JqShared::CancelCallback& Cancel() const { return m_cancel; }
    void ThrowIfCanceled() const { JqShared::ThrowIfCanceled(m_cancel, ImportCanceledText); }

    void operator()(const ImportProgress& progress) const;

    /// The line of one file. It stays on the user's screen until FileStageEnded.
    void FileStage(const std::string& path, const std::string& stage, int percent = -1) const
    {
        (*this)({path, stage, percent});
    }
    void FileStageEnded(const std::string& path) const { (*this)({path}); }
    void FileFinished(const std::string& path) const
    {
        (*this)({.path = path, .isFinished = true});
    }

    /// For a reader's progress: passes each percentage on once.
    std::function<void(int)> FileStageCallback(const std::string& path, const char* stage) const;

private:
    JqShared::CancelCallback m_cancel;
    ImportProgressCallback m_progress;
    mutable std::mutex m_mutex;
};

/// The edge of the work on one file among many: its error, or nothing. A cancel passes through.
[[nodiscard]] std::string FileErrorOf(const std::function<void()>& work);

/// "a.24o：" and the reason, in which the path needn't stand again.
std::string DescribeFailure(const std::string& path, std::string reason);

/// Like JqShared::ParallelFor, but of several errors it throws the one of the lowest index, so that
/// the message doesn't depend on timing. One without a text becomes `unknownErrorText`.
void ForEachOnThreads(std::size_t count, unsigned threads, const char* unknownErrorText,
                      const std::function<void(std::size_t)>& work);

} // namespace JqService::Gnss
