#pragma once

#include "window/GuardedJob.h"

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
        Result blank{};
        blank.revision = m_revision;
        auto run = [work = std::move(work)](const JqShared::JobControl& control) {
            return work(control.canceled);
        };
        auto done = [this, accept](Result result) {
            if (!m_stopped)
                accept(std::move(result));
            setRunning(false);
        };
        m_stopped = false;
        setRunning(true);
        StartGuarded(m_job, blank, std::move(run), done);
    }

signals:
    void due();
    /// The end comes after `accept`.
    void runningChanged(bool running);

private:
    void setRunning(bool running);

    std::uint64_t m_revision = 0;
    bool m_running = false;
    bool m_stopped = false;
    QTimer m_timer;
    JqShared::BackgroundJob m_job;
};

} // namespace DuVazuVa
