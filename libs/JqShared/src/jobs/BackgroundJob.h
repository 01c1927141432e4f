#pragma once

#include "Errors.h"
#include "jobs/Progress.h"

#include <QObject>
#include <QString>

#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

namespace JqShared {

/// What work on another thread may do. Any thread may call these while the work runs.
struct JobControl {
    /// Ends as `BackgroundJob::progressChanged`. A report equal to the last one is dropped.
    ProgressCallback progress;
    CancelCallback canceled;
    /// Runs a function on the job's own thread, in order and before the completion, unless a newer
    /// start has replaced this one: for log lines, counters and partial results.
    std::function<void(std::function<void()>)> post;
};

/// Runs one piece of long work at a time on another thread and hands its result back to the thread
/// that owns the job. A new start cancels the one before and drops all that it still reports.
/// Destruction cancels and waits; no completion runs then. So declare the job after everything
/// that its work refers to.
class BackgroundJob final : public QObject {
    Q_OBJECT

public:
    explicit BackgroundJob(QObject* parent = nullptr);
    ~BackgroundJob() override;

    /// `work(const JobControl&)` returns a result, or nothing; `done` receives it, also after
    /// `cancel`, and may start the job again. What `work` throws reaches `done` as a failed result
    /// when the result is an `Outcome`, and is otherwise reported by `failed` in place of `done`.
    template <class Work, class Done>
    void start(Work work, Done done)
    {
        using Result = std::invoke_result_t<Work&, const JobControl&>;
        launch([work = std::move(work),
                done = std::move(done)](const JobControl& control) mutable -> Completion {
            if constexpr (std::is_void_v<Result>) {
                work(control);
                return std::move(done);
            } else {
                std::shared_ptr<Result> result;
                if constexpr (Outcome<Result>)
                    result =
                        std::make_shared<Result>(Guarded<Result>([&] { return work(control); }));
                else
                    result = std::make_shared<Result>(work(control));
                return [result, done = std::move(done)]() mutable { done(std::move(*result)); };
            }
        });
    }

    /// True from `start` until just before its completion runs.
    bool isRunning() const;
    bool isCanceling() const;

    /// Asks the work to stop. Its completion still runs.
    void cancel();

    /// Asks the work to stop and drops its completion.
    void abandon();

    /// Blocks until the work has ended, then delivers what it posted and runs its completion.
    void waitForFinished();

signals:
    void progressChanged(int percent, const QString& text);
    void runningChanged(bool running);
    void failed(const QString& message);

private:
    using Completion = std::function<void()>;
    struct Run;

    void launch(std::function<Completion(const JobControl&)> body);
    JobControl controlFor(Run& run);
    void post(const Run& run, std::function<void()> call);
    void finish(int number);

    std::vector<std::unique_ptr<Run>> m_runs; // the current one, and older ones that are stopping
    Run* m_current = nullptr;
    int m_starts = 0;
};

} // namespace JqShared
