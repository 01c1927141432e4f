#include "jobs/BackgroundJob.h"

#include <QCoreApplication>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>

namespace JqShared {

struct BackgroundJob::Run {
    int number = 0;
    std::atomic<bool> canceled = false;
    std::mutex progressMutex;
    std::pair<int, std::string> lastProgress{-1, {}};
    Completion completion;
    std::jthread thread; // last, so that it is joined before the rest goes
};

BackgroundJob::BackgroundJob(QObject* parent) : QObject(parent) {}

BackgroundJob::~BackgroundJob()
{
    cancel();
    m_runs.clear();
}

bool BackgroundJob::isRunning() const
{
    return m_current != nullptr;
}

bool BackgroundJob::isCanceling() const
{
    return m_current && m_current->canceled;
}

void BackgroundJob::cancel()
{
    if (m_current)
        m_current->canceled = true;
}

void BackgroundJob::abandon()
{
    cancel();
    if (std::exchange(m_current, nullptr))
        emit runningChanged(false);
}

void BackgroundJob::waitForFinished()
{
    // Also runs that were abandoned or replaced: they may still use what the caller will release.
    for (const auto& run : m_runs)
        if (run->thread.joinable())
            run->thread.join();
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
}

void BackgroundJob::launch(std::function<Completion(const JobControl&)> body)
{
    auto run = std::make_unique<Run>();
    run->number = ++m_starts;
    run->thread = std::jthread([this, &run = *run, body = std::move(body)] {
        try {
            run.completion = body(controlFor(run));
        } catch (...) {
            run.completion = [this, text = CurrentErrorText()] {
                emit failed(QString::fromStdString(text));
            };
        }
        QMetaObject::invokeMethod(
            this, [this, number = run.number] { finish(number); }, Qt::QueuedConnection);
    });

    cancel();
    const bool wasRunning = std::exchange(m_current, run.get());
    m_runs.push_back(std::move(run));
    if (!wasRunning)
        emit runningChanged(true);
}

JobControl BackgroundJob::controlFor(Run& run)
{
    const auto progress = [this, &run](int percent, const std::string& text) {
        const std::lock_guard lock(run.progressMutex);
        if (run.lastProgress.first == percent && run.lastProgress.second == text)
            return;
        run.lastProgress = {percent, text};
        post(run, [this, percent, text] {
            emit progressChanged(percent, QString::fromStdString(text));
        });
    };
    return {progress, [&run] { return run.canceled.load(); },
            [this, &run](std::function<void()> call) { post(run, std::move(call)); }};
}

void BackgroundJob::post(const Run& run, std::function<void()> call)
{
    const auto callIfCurrent = [this, number = run.number, call = std::move(call)] {
        if (m_current && m_current->number == number)
            call();
    };
    QMetaObject::invokeMethod(this, callIfCurrent, Qt::QueuedConnection);
}

void BackgroundJob::finish(int number)
{
    const auto run = std::ranges::find(m_runs, number, &Run::number);
    const bool isCurrent = run->get() == m_current;
    const Completion completion = std::move((*run)->completion);
    m_runs.erase(run);
    if (!isCurrent)
        return;
    m_current = nullptr;
    emit runningChanged(false);
    completion();
}

} // namespace JqShared
