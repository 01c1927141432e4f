#pragma once

#include "jobs/BackgroundJob.h"
#include "merge/MergeBoundaryEditor.h"
#include "merge/PointCloudMergePanel.h"
#include "pointcloud/PointCloudRecords.h"

namespace DeVozIO {
class DirectLasLodStore;
}

namespace DeVozWorkflow {
struct MergePreparation;
}

namespace Terrolan {

class PointCloudPickController;
class PointCloudProfileController;

/// The strip merge, from a folder to the review file. One job runs at a time, and clearing cancels
/// it.
class MergeController : public QObject {
public:
    MergeController(WorkbenchContext& context, PointCloudPickController& picking,
                    PointCloudProfileController& profile);

    PointCloudMergePanel& panel() const { return *m_panel; }
    const MergeBoundaryEditor::Polygons& polygons() const { return m_editor.polygons(); }
    bool isBusy() const { return m_job.isRunning(); }

private:
    void showPanel();
    void chooseMergeDirectory();
    void scanMergeDirectory(const QString& folder);
    void finishGenerateMergeBoundaries(const DeVozWorkflow::MergePreparation& prepared);
    JqDomain::PointCloudBounds buildMergePointCloudOverlay(const DeVozIO::DirectLasLodStore& store);
    void highlightMergeTreeItem(const QString& sourceId, MergeTreeItemKind kind);
    void executeMerge();
    void finishMerge(const JqDomain::PointCloudMergeResult& result);
    void clearMergeData();
    QString describeUnsaved() const;
    /// Asks before the user's corrections are lost.
    bool mayForgetFlights() const;
    void forgetFlights();
    void tell(const QString& status, const QString& logLine);

    WorkbenchContext& m_context;
    PointCloudPickController& m_picking;
    PointCloudProfileController& m_profile;
    OsgPlanarWidget& m_view;
    PointCloudMergePanel* m_panel;
    MergeBoundaryEditor m_editor;
    std::vector<JqDomain::PointCloudMergeSource> m_sources;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
