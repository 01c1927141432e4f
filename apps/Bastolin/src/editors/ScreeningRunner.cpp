#include "editors/ScreeningRunner.h"

namespace DuVazuVa {

ScreeningRunner::ScreeningRunner()
{
    m_timer.setSingleShot(true);
    m_timer.setInterval(250);
    connect(&m_timer, &QTimer::timeout, this, &ScreeningRunner::due);
}

void ScreeningRunner::schedule(std::uint64_t revision, bool isDue)
{
    if (std::exchange(m_revision, revision) != revision)
        stop();
    if (!isDue)
        m_timer.stop();
    else if (!m_running && !m_timer.isActive())
        m_timer.start();
}

void ScreeningRunner::stop()
{
    m_timer.stop();
    m_stopped = true;
    m_job.cancel();
}

void ScreeningRunner::setRunning(bool running)
{
    m_running = running;
    emit runningChanged(running);
}

} // namespace DuVazuVa
