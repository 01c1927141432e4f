#pragma once

#include "baselines/GnssJobDialog.h"

#include <QHash>

#include <array>

class QProgressBar;

namespace DuVazuVa {

class GnssProcessingProgressRow;

/// The few words for a thread's row that stand for the worker's phase text.
QString ProcessingStageText(const QString& phase);

/// Shows a baseline run: the total, and up to four of the tasks that are being solved. A report
/// costs the same however many tasks the run has.
class GnssBaselineProgressDialog : public GnssJobDialog {
public:
    /// `titles` has "from → to" for the id of every task of the run.
    GnssBaselineProgressDialog(QWidget* parent, const QHash<QString, QString>& titles);

    /// `state` is "处理中" or a final one. A negative percent is unknown.
    void report(const QStringList& taskIds, const QString& state, int percent,
                const QString& phase);
    /// Paints at once, since the window's thread is about to be taken.
    void showSaving();

private:
    struct Task {
        QString title;
        int percent = 0;
        int row = -1;
        bool done = false;
    };

    void reportTask(Task& task, const QString& state, int percent, const QString& phase);
    int takeFreeRow();
    void showTotal();

    QHash<QString, Task> m_tasks;
    qint64 m_percentSum = 0;
    int m_doneCount = 0;
    QProgressBar* m_total;
    std::array<GnssProcessingProgressRow*, 4> m_rows{};
    std::array<bool, 4> m_rowTaken{};
};

} // namespace DuVazuVa
