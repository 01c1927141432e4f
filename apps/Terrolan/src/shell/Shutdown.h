#pragma once

#include <QObject>

#include <functional>
#include <map>

namespace JqShared {
class BackgroundJob;
}

namespace Terrolan {

class Messages;
class ViewArea;

/// The places at which controllers can act, in their order.
enum class ShutdownStep {
    StopTimers,         ///< timers, streams, queries; then all jobs are cancelled and waited for
    LeaveTools,         ///< no job runs any more
    ClearLayers,        ///< the globe's window stops after this
    ReleaseGlobeScene,  ///< the projected view stops after this
    ReleasePointClouds, ///< the planar view stops after this
};

/// The jobs that the log names, in the order in which they are waited for.
enum class ShutdownJob {
    CloudLoad,
    DomPyramid,
    ProfileQuery,
    Merge,
    BuildingExtraction,
    ModelLoad,
    ModelRestore,
    KmlLoad,
};

/// The orderly end of the workbench: no view is released while a job may still touch it.
class Shutdown : public QObject {
    Q_OBJECT

public:
    Shutdown(Messages& messages, ViewArea& views) : m_messages(messages), m_views(views) {}

    /// True from the first moment of the shutdown.
    bool isShuttingDown() const { return m_shuttingDown; }

    void addStep(ShutdownStep place, std::function<void()> step);
    /// The job will be cancelled and waited for. Its reports and its completion are dropped.
    void addJob(ShutdownJob place, JqShared::BackgroundJob& job);

    /// Only the first call acts.
    void shutdownScene();

signals:
    void begun();

private:
    void log(const QString& text);
    void run(ShutdownStep place);
    void endJobs();
    void stopViews();

    Messages& m_messages;
    ViewArea& m_views;
    std::multimap<ShutdownStep, std::function<void()>> m_steps;
    std::multimap<ShutdownJob, JqShared::BackgroundJob*> m_jobs;
    bool m_shuttingDown = false;
};

} // namespace Terrolan
