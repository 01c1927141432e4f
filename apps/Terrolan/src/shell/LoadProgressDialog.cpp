#include "shell/LoadProgressDialog.h"

#include "jobs/BackgroundJob.h"

#include <QApplication>
#include <QCloseEvent>
#include <QProgressBar>
#include <QProgressDialog>
#include <QTimer>
#include <QWindow>

namespace Terrolan {

using JqShared::BackgroundJob;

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

/// It isn't modal: Qt would drop the request to close the window, too, and a long load could then
/// only be killed.
class LoadProgressDialog : public QProgressDialog {
public:
    LoadProgressDialog(const QString& title, const QString& text, QWidget* parent)
        : QProgressDialog(text, "取消", 0, 100, parent)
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
        // That of a short load would only flash.
        m_opening.setSingleShot(true);
        connect(&m_opening, &QTimer::timeout, this, &QWidget::show);
        m_opening.start(300);
    }

    /// Not through `setValue`, which runs the event loop: the load could end inside it.
    void showProgress(int percent, const QString& text)
    {
        setLabelText(text);
        m_bar->setValue(percent);
    }

    /// It may be deleted only after a question that the end of the load asks.
    void finish()
    {
        qApp->removeEventFilter(this);
        m_opening.stop();
        hide();
        deleteLater();
    }

    void reject() override {}

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        // A question that the closing window asks is modal and has its own rules.
        if (!IsInput(*event) || QApplication::activeModalWidget() || receiver == windowHandle())
            return QProgressDialog::eventFilter(receiver, event);
        while (receiver && receiver != this)
            receiver = receiver->parent();
        return !receiver;
    }

protected:
    void closeEvent(QCloseEvent* event) override { event->ignore(); }

private:
    QProgressBar* m_bar = new QProgressBar(this);
    QTimer m_opening;
};

} // namespace

void ShowLoadProgress(BackgroundJob& job, const QString& title, const QString& text,
                      QWidget& window)
{
    auto* dialog = new LoadProgressDialog(title, text, &window);
    QObject::connect(&job, &BackgroundJob::progressChanged, dialog,
                     &LoadProgressDialog::showProgress);
    QObject::connect(dialog, &QProgressDialog::canceled, &job, &BackgroundJob::cancel);
    QObject::connect(&job, &BackgroundJob::runningChanged, dialog, [dialog](bool isRunning) {
        if (!isRunning)
            dialog->finish();
    });
}

} // namespace Terrolan
