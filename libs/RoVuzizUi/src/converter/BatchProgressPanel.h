#pragma once

#include "converter/ElapsedLabel.h"

class QProgressBar;

namespace RoVuzizUi {

/// Elapsed time, files done and the current file's progress of a batch, and how it ended.
class BatchProgressPanel : public QWidget {
    Q_OBJECT
public:
    enum Outcome { Completed, PartlyFailed, Canceled };

    BatchProgressPanel(const QString& elapsedCaption, ElapsedLabel::Format format,
                       QWidget* parent = nullptr);

    /// For at least one file.
    void start(int fileCount);
    /// In the text, "%p" stands for the percentage.
    void showProgress(int percent, const QString& text = "%p%");
    /// For a step whose length is unknown.
    void showBusy(const QString& text);
    /// The user asked to stop: the clock stands, and the batch will end as cancelled.
    void noteStopRequest();
    /// Once for every file, whatever became of it. True after the last: the bars then show the
    /// outcome.
    bool finishFile(bool success, bool canceled);

    Outcome outcome() const;
    /// For the log: "全部完成", "部分文件处理失败" or "已停止".
    QString outcomeText() const;

private:
    void showFileCount();
    void showOutcome();

    ElapsedLabel* m_elapsed;
    QProgressBar* m_files;
    QProgressBar* m_current;
    bool m_anyFailed = false;
    bool m_canceled = false;
};

} // namespace RoVuzizUi
