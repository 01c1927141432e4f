#pragma once

#include "forms/Layouts.h"
#include "jobs/BackgroundJob.h"
#include "osgb/OsgbRecords.h"

#include <QWidget>

class QProgressBar;
class QPushButton;

namespace RoVuzizUi {
class LogPane;
}

namespace Sarvelt {

/// What both pages share: inputs that are locked during a run, start and stop, progress and log.
/// Escape stops a run, after a question. A page that goes stops its run and waits for it.
class OsgbPage : public QWidget {
    Q_OBJECT
public:
    OsgbPage();

signals:
    void processingStateChanged(bool processing);

protected:
    /// Call it once, in the constructor. `before` and `middle` join the row of buttons.
    void setBody(QLayout* inputs, RoVuzizUi::LayoutItem before, RoVuzizUi::LayoutItem middle);

    virtual void startConversion() = 0;
    virtual void appendLog(const QString& line);
    /// In amber.
    void appendWarning(const QString& line);
    /// In red.
    virtual void appendError(const QString& line);
    bool isProcessing() const { return m_job.isRunning(); }

    /// `work(listener, canceled)` runs on another thread; `done` gets its result.
    template <class Work, class Done>
    void run(Work work, Done done)
    {
        m_job.start(
            [this, work](const JqShared::JobControl& control) {
                return work(listenerFor(control), control.canceled);
            },
            [this, done](const auto& result) {
                showEnd(result.success);
                done(result);
            });
    }

    void keyPressEvent(QKeyEvent* event) override;

    QPushButton* m_start;

private:
    JqDomain::OsgbRunListener listenerFor(const JqShared::JobControl& control);
    void setProcessing(bool processing);
    void showEnd(bool success);
    void stopConversion();

    QWidget* m_inputs = nullptr;
    QPushButton* m_stop;
    QProgressBar* m_progress;
    RoVuzizUi::LogPane* m_log;
    JqShared::BackgroundJob m_job;
};

} // namespace Sarvelt
