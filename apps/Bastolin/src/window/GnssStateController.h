#pragma once

#include "gnss/GnssProjectController.h"
#include "text/Utf8.h"

#include <QHash>
#include <QObject>
#include <QScopedValueRollback>

#include <array>
#include <functional>

namespace DuVazuVa {

/// The views that each show the result of one adjustment mode of the user's choice.
enum class ResultView { Baselines = 0, Precision = 1, Quality = 2, Network = 3 };

/// The three buttons of the point page.
enum class PointMode { Free = 0, Constrained = 1, TwoDimensional = 2 };

/// A task of the baseline run that is going on. The project hears of it only when the run ends.
struct GnssLiveTask {
    QString state = "排队中"; // then "处理中", and "已完成", "失败" or "已取消"
    std::optional<JqDomain::Gnss::BaselineProcessingResult> result = {};
    JqDomain::Gnss::BaselineQualityAssessment quality = {}; // of a successful result
    std::optional<int> percent = {};                        // while it is "处理中"
};

/// Where the project's file lies.
QString ProjectFolder(const JqDomain::Gnss::Project& project);

/// The open project and what the whole window must know about it. Whoever has changed something
/// calls `refresh`; every view follows by the signals. Window thread only.
class GnssStateController : public QObject {
    Q_OBJECT
public:
    using AdjustmentMode = JqDomain::Gnss::AdjustmentMode;
    using AdjustmentResult = JqDomain::Gnss::AdjustmentResult;
    enum Editors { RebuildEditors, KeepEditors };

    /// `window` is the parent of the error box.
    explicit GnssStateController(QWidget* window);

    /// The same object for the window's whole life.
    JqWorkflow::GnssProjectController& controller() { return m_controller; }
    const JqWorkflow::GnssProjectController& controller() const { return m_controller; }
    const JqDomain::Gnss::Project& project() const { return m_controller.Project(); }

    const QString& projectPath() const { return m_projectPath; }
    bool hasProject() const { return !m_projectPath.isEmpty(); }
    bool isModified() const;

    /// The main job runs, an open included.
    bool isBusy() const { return m_busy; }
    bool isOpening() const { return m_opening; }
    /// Clicks on the control table's header that wait to be applied. Refresh after changing them.
    JqWorkflow::ControlConstraintBatch& pendingConstraints() { return m_pendingConstraints; }
    const JqWorkflow::ControlConstraintBatch& pendingConstraints() const
    {
        return m_pendingConstraints;
    }
    bool hasPendingConstraints() const { return !m_pendingConstraints.IsEmpty(); }
    /// Nothing may be edited or started.
    bool isLocked() const { return m_busy || hasPendingConstraints(); }

    /// By task id; empty outside a baseline run. Only the run's controller writes them.
    QHash<QString, GnssLiveTask>& liveTasks() { return m_liveTasks; }
    const QHash<QString, GnssLiveTask>& liveTasks() const { return m_liveTasks; }

    /// Takes edits that wait for the event loop, and asks what to do with what has been typed in
    /// the property area and not applied. False when the user wants to go on typing: then don't
    /// compute, save or close.
    bool settleEdits();
    /// For the property area's owner.
    void setEditSettler(std::function<bool()> settle) { m_settleEdits = std::move(settle); }

    /// Views are being rewritten: what their widgets signal doesn't come from the user.
    bool isRefreshing() const { return m_refreshing; }
    /// `isRefreshing` holds while the returned object lives.
    [[nodiscard]] QScopedValueRollback<bool> refreshingScope();

    /// Brings the window into line. Does nothing during an open.
    void refresh(Editors editors = RebuildEditors);
    /// The same from the event loop: for the slot of a widget that the refresh would delete.
    void refreshLater();
    /// How often the window has been refreshed.
    std::uint64_t refreshCount() const { return m_refreshCount; }

    /// Another number whenever the project, its file or a result other than a screening may have
    /// changed, and never the same for two projects. Key caches by this, not by the revision.
    std::uint64_t dataVersion() const;

    // Lookups by hash. The pointers last until the next edit: keep none across a menu or box.
    const JqDomain::Gnss::BaselineTask* findTask(const QString& id) const;
    /// One of the network, imported or solved.
    const JqDomain::Gnss::Baseline* findBaseline(const QString& id) const;
    const JqDomain::Gnss::ControlPoint* findControl(const QString& name) const;

    // What the user has chosen to look at. A change refreshes the window.
    AdjustmentMode resultMode(ResultView view) const { return m_resultModes[int(view)]; }
    void setResultMode(ResultView view, AdjustmentMode mode);
    PointMode pointMode() const { return m_pointMode; }
    void setPointMode(PointMode mode);
    int comparisonIndex() const { return m_comparisonIndex; }
    void setComparisonIndex(int index);
    /// Turns every view to it. Doesn't refresh.
    void showNewResult(AdjustmentMode mode);

    /// Null unless there is a current one.
    const AdjustmentResult* currentResult(AdjustmentMode mode) const;
    const AdjustmentResult* currentResult(ResultView view) const;
    const AdjustmentResult* currentResult(PointMode mode) const;
    /// Those of the precision page's mode: what the check tables and the navigator list.
    const JqDomain::Gnss::QualityCheckSet& qualityChecks() const;

    /// One line in the log, and for ten seconds in the status bar.
    void appendLog(const QString& message);
    /// The log alone. Several lines are appended in one go.
    void appendWindowLog(const QString& message);
    void appendWindowLog(const QStringList& lines);
    /// A log line and a warning box.
    void showError(const QString& message);
    /// Ends an edit of the controller: refreshes, shows the error if any, and is true without one.
    bool finishEdit(const std::string& error);

signals:
    /// For the window to let its widgets hand over what they still keep.
    void settlingEdits();

    /// The three steps of a refresh. `isRefreshing` holds during the second.
    void aboutToRefresh();
    void refreshed(DuVazuVa::GnssStateController::Editors editors);
    void refreshFinished();

    /// The controller holds another project (new, preview, opened or restored), whose revisions
    /// may repeat: forget all that is kept by revision. A refresh follows.
    void projectReplaced();
    /// Background work other than the main job should stop: an open begins, or the window closes.
    void stopBackgroundWork();
    /// For the screenings to emit, in place of a refresh, when one starts or ends.
    void screeningChanged();

    /// In place of a refresh: these `liveTasks` have another state, or have got their result. The
    /// start and the end of a run are ordinary refreshes.
    void liveTasksChanged(const QStringList& ids, bool resultArrived);

    /// After the refresh for another result mode, point mode or comparison.
    void choiceChanged();

    void logged(const QStringList& lines);
    void statusMessage(const QString& text, int milliseconds);

private:
    friend class GnssJobController;
    friend class GnssProjectFileController;

    void setBusy(bool busy);
    void setOpening(bool opening) { m_opening = opening; }
    void setProjectPath(const QString& path);
    void noteProjectReplaced();
    void refreshNow(Editors editors);
    void updateIndexes() const;
    template <class Choice>
    void choose(Choice& choice, Choice value);

    QWidget* m_window;
    JqWorkflow::GnssProjectController m_controller;
    QString m_projectPath;
    JqWorkflow::ControlConstraintBatch m_pendingConstraints;
    QHash<QString, GnssLiveTask> m_liveTasks;
    std::function<bool()> m_settleEdits;
    bool m_busy = false;
    bool m_opening = false;
    bool m_refreshing = false;
    bool m_refreshQueued = false;
    std::uint64_t m_refreshCount = 0;

    std::array<AdjustmentMode, 4> m_resultModes{};
    PointMode m_pointMode = PointMode::Free;
    int m_comparisonIndex = 0;

    mutable std::uint64_t m_dataVersion = 1;
    mutable std::array<std::uint64_t, 3> m_seenData{};
    mutable std::uint64_t m_indexedVersion = 0;
    mutable QHash<QString, std::size_t> m_taskIndex;
    mutable QHash<QString, std::size_t> m_importedIndex;
};

} // namespace DuVazuVa
