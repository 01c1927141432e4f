#pragma once

#include "jobs/BackgroundJob.h"

#include <QTimer>

namespace DuVazuVa {

/// Runs one of the automatic screenings in the background, a moment after its inputs last changed,
/// so that a burst of edits makes one run. It remembers no request: whatever was stopped runs again
/// as long as `schedule` is told that its result is missing.
class ScreeningRunner : public QObject {
    Q_OBJECT
public:
    ScreeningRunner();

    /// `revision` stands for the present inputs. A run for other ones is stopped; with `isDue`, a
    /// new one follows.
    void schedule(std::uint64_t revision, bool isDue);
    /// Stops the timer and the run, whose result is dropped.
    void stop();
    bool isRunning() const { return m_running; }

    /// For the receiver of `due`. `work(cancel)` runs on another thread; what it throws becomes a
    /// result with that message. `accept` gets the result unless the run was stopped.
    template <class Work, class Accept>
    void start(Work work, Accept accept)
    {
        using Result = std::invoke_result_t<Work&, const JqShared::CancelCallback&>;
        auto guarded = [work = std::move(work),
                        revision = m_revision](const JqShared::JobControl& control) {
            try {
                return work(control.canceled);
            } catch (...) {
                return failure<Result>(revision);
            }
        };
        auto done = [this, accept](Result result) {
            if (!m_stopped)
                accept(std::move(result));
            setRunning(false);
        };
        m_stopped = false;
        setRunning(true);
        try {
            m_job.start(std::move(guarded), done);
        } catch (...) { // no thread to be had
            done(failure<Result>(m_revision));
        }
    }

signals:
    void due();
    /// The end comes after `accept`.
    void runningChanged(bool running);

private:
    /// Only inside a catch block.
    template <class Result>
    static Result failure(std::uint64_t revision)
    {
        Result result{};
        result.revision = revision;
        result.message = JqShared::CurrentErrorText();
        return result;
    }

    void setRunning(bool running);

    std::uint64_t m_revision = 0;
    bool m_running = false;
    bool m_stopped = false;
    QTimer m_timer;
    JqShared::BackgroundJob m_job;
};

} // namespace DuVazuVa
