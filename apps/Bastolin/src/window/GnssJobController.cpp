#include "window/GnssJobController.h"

#include "forms/WaitCursor.h"
#include "window/GnssStateController.h"
#include "window/GnssStatusBar.h"

#include <QCoreApplication>
#include <QTimer>

namespace DuVazuVa {

using JqWorkflow::GnssProjectController;

namespace {

struct Awaited {
    std::shared_ptr<GnssProjectController> controller = {};
    std::string message = {};
};

constexpr std::chrono::milliseconds UnnoticedWait(300);

/// Handles what comes from other threads too, but leaves clicks, keys and closing for later.
void PaintMeanwhile()
{
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                    QEventLoop::WaitForMoreEvents);
}

} // namespace

GnssJobController::GnssJobController(GnssStateController& state, GnssStatusBar& statusBar)
    : m_state(state), m_statusBar(statusBar)
{
    connect(&statusBar, &GnssStatusBar::cancelClicked, this, [this] {
        m_state.appendLog(m_options.cancelLine);
        cancel();
    });
    connect(&m_job, &JqShared::BackgroundJob::progressChanged, this,
            [this](int percent, const QString& text) {
                if (m_options.display == GnssJobStart::Percent && !m_cancelRequested) {
                    m_statusBar.setJobPercent(percent);
                    m_statusBar.showMessage(text);
                }
                emit progressChanged(percent, text);
            });
}

std::string GnssJobController::await(const std::function<std::string(GnssProjectController&)>& work)
{
    // What the loop below handles may call this too. That work follows the one that is running.
    while (m_awaited.isRunning())
        PaintMeanwhile();

    const RoVuzizUi::WaitCursor waiting;
    m_state.setBusy(true);
    QTimer progress;
    progress.setSingleShot(true);
    progress.callOnTimeout([this] {
        m_statusBar.showJob(false, {});
        m_statusBar.showMessage("正在读写工程文件，请稍候");
    });
    progress.start(UnnoticedWait);

    std::optional<std::string> message;
    StartGuarded(
        m_awaited, Awaited{},
        [copy = std::make_shared<GnssProjectController>(m_state.controller()),
         &work](const JqShared::JobControl&) {
            return Awaited{copy, work(*copy)};
        },
        [&](Awaited result) {
            if (result.controller)
                takeOver(std::move(*result.controller));
            message = std::move(result.message);
        });
    while (!message)
        PaintMeanwhile();
    m_state.setBusy(false);
    m_statusBar.hideJob();
    if (!progress.isActive())
        m_statusBar.clearMessage();
    m_state.refresh(GnssStateController::KeepEditors); // what changed meanwhile shows the lock
    return *message;
}

void GnssJobController::takeOver(GnssProjectController changed)
{
    // Screenings may have ended meanwhile. A stale one is refused.
    (void)changed.AcceptScreeningResult(m_state.controller().ScreeningResult());
    (void)changed.AcceptPlanarScreeningResult(m_state.controller().PlanarScreeningResult());
    m_state.controller() = std::move(changed);
}

void GnssJobController::cancel()
{
    if (!m_state.isBusy() || std::exchange(m_cancelRequested, true))
        return;
    m_job.cancel();
    emit cancelRequested();
}

void GnssJobController::cancelAndWait()
{
    while (m_job.isRunning()) { // a completion may start the next job
        cancel();
        PaintMeanwhile();
    }
}

void GnssJobController::abandonAndWait()
{
    m_job.abandon();
    m_job.waitForFinished();
}

bool GnssJobController::begin(const GnssJobStart& options)
{
    if (m_state.isBusy())
        return false;
    m_options = options;
    m_cancelRequested = false;
    m_state.setBusy(true);
    m_state.refresh();
    if (options.display != GnssJobStart::OwnDialog)
        m_statusBar.showJob(options.display == GnssJobStart::Percent, options.cancelButton);
    if (!options.logLine.isEmpty())
        m_state.appendLog(options.logLine);
    return true;
}

void GnssJobController::finish(const std::function<void()>& done)
{
    m_state.setBusy(false);
    m_statusBar.hideJob();
    const auto refreshes = m_state.refreshCount();
    done();
    if (m_state.refreshCount() == refreshes)
        m_state.refresh();
    emit finished();
}

} // namespace DuVazuVa
