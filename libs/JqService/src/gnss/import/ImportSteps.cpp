#include "gnss/import/ImportSteps.h"

#include "jobs/ParallelFor.h"

namespace JqService::Gnss {

ImportReporter::ImportReporter(JqShared::CancelCallback cancel, ImportProgressCallback progress)
    : m_cancel(std::move(cancel)), m_progress(std::move(progress))
{
}

void ImportReporter::operator()(const ImportProgress& progress) const
{
    if (!m_progress)
        return;
    const std::lock_guard lock(m_mutex);
    m_progress(progress);
}

std::function<void(int)> ImportReporter::FileStageCallback(const std::string& path,
                                                           const char* stage) const
{
    return [this, path, stage, last = -1](int percent) mutable {
        if (std::exchange(last, percent) != percent)
            FileStage(path, stage, percent);
    };
}

std::string FileErrorOf(const std::function<void()>& work)
{
    try {
        work();
        return {};
    } catch (const JqShared::Canceled&) {
        throw;
    } catch (...) {
        const std::string error = JqShared::CurrentErrorText();
        return error.empty() ? "未知错误" : error;
    }
}

std::string DescribeFailure(const std::string& path, std::string reason)
{
    if (const std::string suffix = "：" + path; reason.ends_with(suffix))
        reason.resize(reason.size() - suffix.size());
    return path.substr(path.rfind('/') + 1) + "：" + reason;
}

void ForEachOnThreads(std::size_t count, unsigned threads, const char* unknownErrorText,
                      const std::function<void(std::size_t)>& work)
{
    std::vector<std::exception_ptr> errors(count);
    try {
        JqShared::ParallelFor(count, threads, [&](std::size_t index, unsigned) {
            try {
                work(index);
            } catch (const std::exception&) {
                errors[index] = std::current_exception();
                throw;
            }
        });
    } catch (...) {
        // Indexes start in order, so all that lie before a failed one have run.
        for (const std::exception_ptr& error : errors)
            if (error)
                std::rethrow_exception(error);
        ThrowRuntimeError(unknownErrorText);
    }
}

} // namespace JqService::Gnss
