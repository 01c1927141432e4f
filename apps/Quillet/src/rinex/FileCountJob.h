#pragma once

#include "jobs/BackgroundJob.h"
#include "rinex/RinexRecords.h"

#include <QProgressDialog>

class QProgressBar;

namespace Quillet {

/// Work on a number of files, in the background behind a modal progress dialog with "取消".
class FileCountJob {
public:
    struct Texts {
        QString title;
        QString preparing;
        std::function<QString(int done, int total)> counting;
    };

    explicit FileCountJob(QWidget* window) : m_window(window) {}

    JqShared::BackgroundJob& job() { return m_job; }

    /// `work(progress, canceled)` runs on another thread; `done` gets its result.
    template <class Work, class Done>
    void start(const Texts& texts, Work work, Done done)
    {
        open(texts);
        m_job.start(
            [this, work](const JqShared::JobControl& control) {
                const auto progress = [&](int count, int total) {
                    control.post([=, this] { showCount(count, total); });
                };
                return work(progress, control.canceled);
            },
            [this, done](const auto& result) {
                close();
                done(result);
            });
    }

private:
    void open(const Texts& texts);
    void showCount(int done, int total);
    void close();

    QWidget* m_window;
    Texts m_texts;
    QProgressDialog* m_dialog = nullptr;
    QProgressBar* m_bar = nullptr;
    JqShared::BackgroundJob m_job;
};

} // namespace Quillet
