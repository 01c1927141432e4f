#include "window/GnssJobController.h"

#include "window/GnssStateController.h"
#include "window/GnssStatusBar.h"

namespace DuVazuVa {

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
        m_job.waitForFinished();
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
