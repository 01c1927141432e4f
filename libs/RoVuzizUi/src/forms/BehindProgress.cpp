#include "forms/BehindProgress.h"

#include "jobs/BackgroundJob.h"

#include <QEventLoop>
#include <QProgressBar>
#include <QProgressDialog>
#include <QTimer>

namespace RoVuzizUi {

using namespace JqShared;

bool RunBehindProgress(
    QWidget* owner, const QString& text,
    const std::function<void(const ProgressCallback&, const CancelCallback&)>& work)
{
    QProgressDialog dialog(text, "取消", 0, 100, owner);
    auto* bar = new QProgressBar; // driven directly: the dialog's setValue runs the event loop
    dialog.setBar(bar);
    dialog.setWindowTitle(owner->window()->windowTitle());
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.reset(); // else it opens by itself

    std::exception_ptr failure;
    QEventLoop loop;
    BackgroundJob job;
    QObject::connect(&job, &BackgroundJob::progressChanged, bar, &QProgressBar::setValue);
    job.start(
        [&](const JobControl& control) {
            try {
                work(control.progress, control.canceled);
            } catch (...) {
                failure = std::current_exception();
            }
        },
        [&] { loop.quit(); });

    // At first without the dialog, which would only flash, but also without any input.
    QTimer::singleShot(300, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    if (job.isRunning()) {
        QObject::connect(&dialog, &QProgressDialog::canceled, &loop, &QEventLoop::quit);
        QObject::connect(&dialog, &QDialog::rejected, &loop, &QEventLoop::quit);
        dialog.show();
        loop.exec();
    }
    if (job.isRunning()) {
        job.cancel();
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    }
    try {
        if (failure)
            std::rethrow_exception(failure);
        return true;
    } catch (const Canceled&) {
        return false;
    }
}

} // namespace RoVuzizUi
