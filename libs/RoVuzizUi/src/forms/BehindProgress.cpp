#include "forms/BehindProgress.h"

#include "jobs/BackgroundJob.h"

#include <QApplication>
#include <QCloseEvent>
#include <QEventLoop>
#include <QProgressBar>
#include <QProgressDialog>
#include <QTimer>
#include <QWindow>

namespace RoVuzizUi {

using namespace JqShared;

namespace {

bool IsInput(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
    case QEvent::Shortcut:
    case QEvent::InputMethod:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::DragEnter:
    case QEvent::Drop:
        return true;
    default:
        return false;
    }
}

/// It isn't modal: Qt would drop the request to close the window, too, and long work could then
/// only be killed. `rejected` says that the window was closed.
class JobProgressDialog : public QProgressDialog {
public:
    JobProgressDialog(BackgroundJob& job, const QString& title, const QString& text,
                      QWidget& window)
        : QProgressDialog(text, "取消", 0, 100, &window)
    {
        setWindowTitle(title);
        setWindowFlag(Qt::WindowCloseButtonHint, false);
        setMinimumWidth(420);
        setAutoClose(false);
        setAutoReset(false);
        setBar(m_bar);
        reset(); // else it opens by itself
        m_bar->setValue(0);
        qApp->installEventFilter(this);
        // That of short work would only flash.
        m_opening.setSingleShot(true);
        connect(&m_opening, &QTimer::timeout, this, &QWidget::show);
        m_opening.start(300);

        connect(&job, &BackgroundJob::progressChanged, this, &JobProgressDialog::showProgress);
        connect(this, &QProgressDialog::canceled, &job, &BackgroundJob::cancel);
        connect(&job, &BackgroundJob::runningChanged, this, [this](bool isRunning) {
            if (!isRunning)
                finish();
        });
    }

    void reject() override {}

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (receiver == parent() && event->type() == QEvent::Hide && !event->spontaneous()) {
            m_opening.stop();
            hide();
            emit rejected();
        }
        // A question that the closing window asks is modal and has its own rules.
        const QWidget* modal = QApplication::activeModalWidget();
        if (!IsInput(*event) || (modal && modal != parent()) || receiver == windowHandle())
            return false;
        while (receiver && receiver != this)
            receiver = receiver->parent();
        return !receiver;
    }

protected:
    void closeEvent(QCloseEvent* event) override { event->ignore(); }

private:
    /// Not through `setValue`, which runs the event loop: the work could end inside it.
    void showProgress(int percent, const QString& text)
    {
        if (!text.isEmpty())
            setLabelText(text);
        m_bar->setValue(percent);
    }

    /// It may be deleted only after a question that the end of the work asks.
    void finish()
    {
        qApp->removeEventFilter(this);
        m_opening.stop();
        hide();
        deleteLater();
    }

    QProgressBar* m_bar = new QProgressBar(this);
    QTimer m_opening;
};

} // namespace

void ShowJobProgress(BackgroundJob& job, const QString& title, const QString& text, QWidget& window)
{
    new JobProgressDialog(job, title, text, window);
}

bool RunBehindProgress(
    QWidget* owner, const QString& text,
    const std::function<void(const ProgressCallback&, const CancelCallback&)>& work)
{
    QWidget& window = *owner->window();
    std::exception_ptr failure;
    QEventLoop loop;
    BackgroundJob job;
    const auto* dialog = new JobProgressDialog(job, window.windowTitle(), text, window);
    QObject::connect(dialog, &QDialog::rejected, &job, &BackgroundJob::cancel);
    job.start(
        [&](const JobControl& control) {
            try {
                work(control.progress, control.canceled);
                ThrowIfCanceled(control.canceled);
            } catch (...) {
                failure = std::current_exception();
            }
        },
        [&] { loop.quit(); });
    loop.exec();
    job.cancel(); // it still runs when the whole program ends
    job.waitForFinished();
    try {
        if (failure)
            std::rethrow_exception(failure);
        return true;
    } catch (const Canceled&) {
        return false;
    }
}

} // namespace RoVuzizUi
