#pragma once

#include <QStatusBar>

class QLabel;
class QProgressBar;
class QPushButton;

namespace DuVazuVa {

class GnssStateController;

/// Messages, the title of the network picture, the project's state, and the main job's progress.
class GnssStatusBar : public QStatusBar {
    Q_OBJECT
public:
    explicit GnssStatusBar(GnssStateController& state);

    /// Shown while the network page is.
    void setNetworkTitle(const QString& text, const QString& toolTip);
    void setNetworkTitleVisible(bool visible);

    /// Until the next refresh.
    void setStateText(const QString& text);

    /// Without a text there is no cancel button.
    void showJob(bool withPercent, const QString& cancelText);
    void setJobPercent(int percent);
    void hideJob();

signals:
    void cancelClicked();

private:
    void updateNetworkTitle();

    bool m_wantsNetworkTitle = true;
    QLabel* m_networkTitle;
    QLabel* m_stateLabel;
    QProgressBar* m_progress;
    QPushButton* m_cancel;
};

} // namespace DuVazuVa
