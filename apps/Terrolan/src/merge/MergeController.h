#pragma once

#include "jobs/BackgroundJob.h"
#include "merge/MergeBoundaryEditor.h"
#include "merge/PointCloudMergePanel.h"

namespace DeVozIO {
class DirectLasLodStore;
}

namespace Terrolan {

struct MergePreparation;

/// The strip merge, from a folder to the review file. One job runs at a time, and clearing cancels
/// it.
class MergeController : public QObject {
    Q_OBJECT

public:
    explicit MergeController(WorkbenchContext& context);

    PointCloudMergePanel& panel() const { return *m_panel; }
    const MergeBoundaryEditor::Polygons& polygons() const { return m_editor.polygons(); }
    bool isBusy() const { return m_job.isRunning(); }

signals:
    /// The flights' points, for picks and profiles; null when they have gone.
    void storeChanged(std::shared_ptr<const DeVozIO::DirectLasLodStore> store);
    void profileExitRequested();

private:
    void showPanel();
    void chooseMergeDirectory();
    void scanMergeDirectory(const QString& folder);
    void finishGenerateMergeBoundaries(const MergePreparation& prepared);
    void buildMergePointCloudOverlay(const DeVozIO::DirectLasLodStore& store);
    void highlightMergeTreeItem(const QString& sourceId, MergeTreeItemKind kind);
    void executeMerge();
    void finishMerge(const JqDomain::PointCloudMergeResult& result);
    void clearMergeData();
    void forgetFlights();
    void tell(const QString& status, const QString& logLine);

    WorkbenchContext& m_context;
    OsgPlanarWidget& m_view;
    PointCloudMergePanel* m_panel;
    MergeBoundaryEditor m_editor;
    std::vector<JqDomain::PointCloudMergeSource> m_sources;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
