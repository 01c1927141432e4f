#pragma once

#include "window/GuardedJob.h"

#include <functional>

namespace JqWorkflow {
class GnssProjectController;
}

namespace DuVazuVa {

class GnssStateController;
class GnssStatusBar;

struct GnssJobStart {
    enum Display {
        Percent,  // the status bar shows what the work reports through `JobControl::progress`
        Activity, // the status bar shows that something runs
        OwnDialog,
    };

    QString logLine = {};
    Display display = Activity;
    QString cancelButton = "取消计算";
    /// Logged when that button is pressed.
    QString cancelLine = "正在停止计算并回收任务";
};

/// The slot of the main job: at most one open, import, baseline run or calculation at a time.
///
///     jobs.start({"开始自由网计算", GnssJobStart::Percent},
///                [project = state.project(), revision](const JobControl& control) { ... },
///                [this](AdjustmentResult result) { if (jobs.isCancelRequested()) ... });
class GnssJobController : public QObject {
    Q_OBJECT
public:
    GnssJobController(GnssStateController& state, GnssStatusBar& statusBar);

    /// False, and nothing happens, while a job runs. `work` runs on another thread, with copies,
    /// and returns a record with a `message`; whatever it throws becomes a default record with
    /// that message. `done` always runs, also after a cancel and before the window closes. By then
    /// the slot is free, so it may start the next job. The window is refreshed at the start, and
    /// after `done` unless that has refreshed it.
    template <class Work, class Done>
    bool start(const GnssJobStart& options, Work work, Done done)
    {
        using Result = std::invoke_result_t<Work&, const JqShared::JobControl&>;
        if (!begin(options))
            return false;
        auto complete = [this, done = std::move(done)](Result result) mutable {
            finish([&] { done(std::move(result)); });
        };
        StartGuarded(m_job, Result{}, std::move(work), std::move(complete));
        return true;
    }

    /// Returns the error text of work that may write much, such as a save. It runs on another
    /// thread, with a copy of the project that then takes its place. Until then the window paints,
    /// but clicks, keys and closing wait. Not while a job runs, nor from a widget that a refresh
    /// deletes.
    std::string await(const std::function<std::string(JqWorkflow::GnssProjectController&)>& work);

    void cancel();
    /// Stays set during `done`: a result that was finished all the same can be dropped.
    bool isCancelRequested() const { return m_cancelRequested; }
    /// Returns when the job has stopped and its `done` has run.
    void cancelAndWait();
    /// The same without `done`, for a window that is being destroyed.
    void abandonAndWait();

signals:
    /// What the work reports, for a job's own dialog.
    void progressChanged(int percent, const QString& text);
    void cancelRequested();
    /// After every `done` and its refresh.
    void finished();

private:
    bool begin(const GnssJobStart& options);
    void finish(const std::function<void()>& done);
    void takeOver(JqWorkflow::GnssProjectController changed);

    GnssStateController& m_state;
    GnssStatusBar& m_statusBar;
    GnssJobStart m_options;
    bool m_cancelRequested = false;
    JqShared::BackgroundJob m_job;
    JqShared::BackgroundJob m_awaited;
};

} // namespace DuVazuVa
