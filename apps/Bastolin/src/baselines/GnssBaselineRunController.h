#pragma once

#include "gnss/BaselineBatch.h"
#include "window/GnssContext.h"

#include <QPointer>

#include <future>

namespace DuVazuVa {

class GnssBaselineProgressDialog;

/// Has baseline tasks solved in the main job, and opens their settings. While a run lasts it keeps
/// the state's `liveTasks`; at its end, after a cancel too, the project takes all results at once.
class GnssBaselineRunController : public QObject {
    Q_OBJECT
public:
    explicit GnssBaselineRunController(GnssContext& context);

    /// A stand-in for the worker program.
    void setTaskProcessor(JqWorkflow::TaskGroupProcessor processor);

private:
    using Result = JqDomain::Gnss::BaselineProcessingResult;

    struct Run {
        BaselineRunRequest request;
        QStringList taskIds;
        std::uint64_t revision = 0;
    };

    struct Outcome {
        std::vector<Result> results = {};
        std::string message = {}; // why the batch as a whole broke down
    };

    void process(const BaselineRunRequest& request);
    /// What a full disk has kept from being saved locks its tasks. False when it still does.
    bool saveWaitingSolutions(const QStringList& taskIds);
    QStringList requestedTaskIds(const BaselineRunRequest& request) const;
    void startJob(const Run& run);
    void showProgressDialog(const QStringList& taskIds);
    void logPpkBases(const QStringList& taskIds);
    void onProgress(const QStringList& taskIds, const QString& state, int percent,
                    const QString& phase);
    void onTaskFinished(const Result& result,
                        const JqDomain::Gnss::BaselineQualityAssessment& quality);
    void onFinished(const Run& run, Outcome outcome);
    QString acceptResults(const Run& run, Outcome outcome);
    QString taskTitle(const QString& taskId) const;

    GnssContext& m_context;
    GnssStateController& m_state;
    JqWorkflow::TaskGroupProcessor m_processor = JqService::Gnss::ProcessTaskGroup;
    QPointer<GnssBaselineProgressDialog> m_dialog;
    std::shared_future<void>
        m_cleaning; // removes what the last run has left; its tasks stay locked
};

} // namespace DuVazuVa
