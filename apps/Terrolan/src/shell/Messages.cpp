#include "shell/Messages.h"

#include "layers/LayerPaths.h"
#include "shell/RuntimeLog.h"

#include <QCoreApplication>
#include <QDockWidget>
#include <QFileInfo>
#include <QLabel>
#include <QMainWindow>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QStatusBar>
#include <QStatusTipEvent>
#include <QTimer>

#include <algorithm>

namespace Terrolan {

namespace {

constexpr int FirstScreenCheckMs = 120;

void LetDialogPaint()
{
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

} // namespace

/// Left to itself, a window clears its status bar when the mouse leaves a command.
class StatusTips : public QObject {
public:
    explicit StatusTips(QMainWindow& window) : QObject(&window), m_window(window)
    {
        window.installEventFilter(this);
    }

    void show(const QString& message)
    {
        m_message = message;
        m_window.statusBar()->showMessage(message);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched != &m_window || event->type() != QEvent::StatusTip)
            return false;
        const QString tip = static_cast<QStatusTipEvent*>(event)->tip();
        m_window.statusBar()->showMessage(tip.isEmpty() ? m_message : tip);
        return true;
    }

private:
    QMainWindow& m_window;
    QString m_message;
};

Messages::Messages(QMainWindow& window)
    : m_window(window), m_log(new QPlainTextEdit), m_logDock(new QDockWidget("日志输出", &window)),
      m_tips(new StatusTips(window)), m_progress(new QProgressBar), m_readout(new QLabel)
{
    m_log->setReadOnly(true);
    m_log->setUndoRedoEnabled(false);
    m_logDock->setObjectName("Terrolan.LogDock");
    m_logDock->setWidget(m_log);
    window.addDockWidget(Qt::BottomDockWidgetArea, m_logDock);
    m_logDock->hide();

    m_progress->setValue(0);
    m_progress->setFixedWidth(220);
    m_readout->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_readout->setMinimumWidth(620);
    auto* rightEnd = new QWidget;
    rightEnd->setFixedWidth(window.fontMetrics().horizontalAdvance("000000"));
    // No stretch: a widget that takes the spare room leaves none for the status text.
    window.statusBar()->addPermanentWidget(m_progress);
    window.statusBar()->addPermanentWidget(m_readout);
    window.statusBar()->addPermanentWidget(rightEnd);
    m_progress->hide();
}

void Messages::appendLog(const QString& message)
{
    m_log->appendPlainText(AppendRuntimeLog(message));
}

void Messages::showStatus(const QString& message)
{
    m_tips->show(message);
}

void Messages::report(const QString& message)
{
    showStatus(message);
    appendLog(message);
}

void Messages::setReadout(const QString& text)
{
    m_readout->setText(text);
}

void Messages::showProgress(int percent, const QString& text)
{
    m_progress->setValue(std::clamp(percent, 0, 100));
    m_progress->show();
    if (!text.isEmpty()) {
        m_progress->setFormat(text + " %p%");
        showStatus(text);
    }
}

void Messages::hideProgress()
{
    m_progress->hide();
    m_progress->setValue(0);
    m_progress->resetFormat();
}

bool Messages::refuseLegacyPackage(const QString& path, QString* reason)
{
    if (!IsLegacyPackageSuffix(path))
        return false;
    const QString text = "旧后缀不再支持，请使用 .jlas、.jdom 或 .jdem 文件。";
    appendLog(text);
    if (reason)
        *reason = text;
    return true;
}

LoadDialog Messages::createTiffLoadProgress(const QString& title, const QString& path)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    if (suffix != "tif" && suffix != "tiff")
        return {};
    const LoadDialog dialog =
        new QProgressDialog("正在打开只读 TIFF 数据...", QString(), 0, 100, &m_window);
    dialog->setWindowTitle(title);
    dialog->setMinimumDuration(0);
    dialog->setAutoClose(false);
    dialog->setAutoReset(false);
    dialog->setValue(5);
    dialog->show();
    m_loadDialogs.removeAll(nullptr);
    m_loadDialogs << dialog;
    LetDialogPaint();
    return dialog;
}

void Messages::setLoadProgress(LoadDialog dialog, int value, const QString& text)
{
    if (!dialog)
        return;
    dialog->setValue(std::clamp(value, 0, 100));
    if (!text.trimmed().isEmpty()) {
        dialog->setLabelText(text);
        showStatus(text);
    }
    LetDialogPaint();
}

void Messages::watchFirstScreen(LoadDialog dialog, const QString& text, std::function<void()> check)
{
    if (!dialog)
        return;
    dialog->setRange(0, 0);
    dialog->setLabelText(text);
    showStatus(text);
    auto* timer = new QTimer(dialog);
    QObject::connect(timer, &QTimer::timeout, dialog, std::move(check));
    timer->start(FirstScreenCheckMs);
}

void Messages::completeLoadProgress(LoadDialog dialog, const QString& text)
{
    if (!dialog)
        return;
    dialog->setRange(0, 100);
    dialog->setValue(100);
    abandonLoadProgress(dialog, text);
}

void Messages::abandonLoadProgress(LoadDialog dialog, const QString& text)
{
    if (!dialog)
        return;
    // The deletion waits for the event loop, and the watch must not run again before it.
    for (QTimer* timer : dialog->findChildren<QTimer*>())
        timer->stop();
    dialog->setLabelText(text);
    // The dialog closes at once, so its last word replaces the "正在…" of the status bar.
    if (!text.isEmpty())
        showStatus(text);
    dialog->close();
    dialog->deleteLater();
}

void Messages::closeLoadDialogs()
{
    for (const LoadDialog& dialog : std::exchange(m_loadDialogs, {}))
        abandonLoadProgress(dialog, {});
}

QString Messages::logText() const
{
    return m_log->toPlainText();
}

QString Messages::readout() const
{
    return m_readout->text();
}

} // namespace Terrolan
