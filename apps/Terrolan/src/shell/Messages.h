#pragma once

#include <QPointer>
#include <QProgressDialog>
#include <QString>

#include <functional>

class QDockWidget;
class QLabel;
class QMainWindow;
class QPlainTextEdit;
class QProgressBar;

namespace Terrolan {

class StatusTips;

/// The dialog of one raster load. Null for a file that needs none and once the dialog has gone;
/// every function that takes it then does nothing.
using LoadDialog = QPointer<QProgressDialog>;

/// All that the workbench tells its user without a message box: the log, the status bar and the
/// dialogs of raster loads.
class Messages {
public:
    /// Adds the hidden log dock and the status bar's widgets.
    explicit Messages(QMainWindow& window);

    QDockWidget& logDock() const { return *m_logDock; }
    /// To the log dock and to "data/runtime.log".
    void appendLog(const QString& message);
    /// Stays until the next one. The tip of a command under the mouse covers it only meanwhile.
    void showStatus(const QString& message);
    /// Status and log.
    void report(const QString& message);
    /// The position at the right end of the status bar.
    void setReadout(const QString& text);

    /// Shows the status bar's progress bar; a text goes into the bar and into the status.
    void showProgress(int percent, const QString& text = {});
    void hideProgress();

    /// True, after a log line and with the same text as the reason, for the package suffixes that
    /// are no longer read.
    bool refuseLegacyPackage(const QString& path, QString* reason);

    /// Only a TIFF gets a dialog. This and `setLoadProgress` let timers and repaints run, but hold
    /// back the user's input, so nothing is removed or closed in the middle of a load.
    LoadDialog createTiffLoadProgress(const QString& title, const QString& path);
    void setLoadProgress(LoadDialog dialog, int value, const QString& text);
    /// Makes the dialog a busy indicator and runs `check` every 120 ms until it is completed or
    /// abandoned.
    void watchFirstScreen(LoadDialog dialog, const QString& text, std::function<void()> check);
    void completeLoadProgress(LoadDialog dialog, const QString& text);
    void abandonLoadProgress(LoadDialog dialog, const QString& text);
    /// Ends every load dialog and its watch.
    void closeLoadDialogs();

    QString logText() const;
    QString readout() const;

private:
    QMainWindow& m_window;
    QPlainTextEdit* m_log;
    QDockWidget* m_logDock;
    StatusTips* m_tips;
    QProgressBar* m_progress;
    QLabel* m_readout;
    QList<LoadDialog> m_loadDialogs;
};

} // namespace Terrolan
