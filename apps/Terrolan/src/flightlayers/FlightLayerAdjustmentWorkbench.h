#pragma once

#include "flightlayers/DirectoryPackage.h"
#include "flightlayers/FlightLayerPanels.h"
#include "pointcloud/JqcLodQueryController.h"

#include <QDialog>

namespace Terrolan {

/// The dialog in which the layering of a drone sortie is diagnosed. One run works at a time, and
/// closing during one only cancels it. Closed, it forgets its project and can be shown again: each
/// new 3D view would cost memory that the graphics driver keeps.
class FlightLayerAdjustmentWorkbench : public QDialog {
    Q_OBJECT

public:
    explicit FlightLayerAdjustmentWorkbench(QWidget* parent);
    ~FlightLayerAdjustmentWorkbench() override;

    void setPointSize(double pixels);
    bool isBusy() const { return m_job.isRunning(); }
    const FlightViewPanel& pictures() const { return *m_pictures; }

    void reject() override;

private:
    void setupConnections();
    void updateControls();
    void updateSortieSummary();
    void updateHint();
    void updateLook();
    void applyTreeSelection();
    void setProfilePicking(bool on);
    void setProfileMeasuring(bool on);
    void requestVisibleLevel(const JqDomain::MapExtent& extent);
    void forgetAnalysis(const QString& conclusion);
    void startOver(const QString& folder);
    void showProjectOverview();
    void showAnalysisResult();
    void exportReport();
    const JqDomain::TerraSortie* chosenSortie() const;

    // FlightLayerRuns.cpp
    template <class Work, class Result>
    void startRun(Work work, void (FlightLayerAdjustmentWorkbench::*finish)(Result));
    void updateProgress(const JqDomain::FlightLayerAnalysisProgress& progress);
    void cancelCurrentTask();
    void chooseProjectDirectory();
    void finishDiscovery(JqDomain::TerraProjectDiscoveryResult result);
    void loadOrBuildDirectoryPackage();
    void finishDirectoryPackage(DeVozWorkflow::DirectoryPackage package);
    void startAnalysis();
    void finishAnalysis(JqDomain::FlightLayerAnalysisResult result);
    void startProfileExtraction(const JqDomain::FlightLayerProfileSelection& selection);
    void finishProfileExtraction(JqDomain::FlightLayerProfileExtractionResult result);

    FlightProjectPanel* m_project = new FlightProjectPanel;
    FlightViewPanel* m_pictures = new FlightViewPanel;
    FlightResultPanel* m_results = new FlightResultPanel;
    FlightMonitorPanel* m_monitor = new FlightMonitorPanel;
    QPushButton* m_export = new QPushButton("导出诊断报告...");
    QPushButton* m_close = new QPushButton("关闭");

    JqDomain::TerraProjectDiscoveryResult m_discovery;
    JqDomain::PointCloudPackageInfo m_package;
    std::shared_ptr<const JqDomain::FlightLayerAnalysisResult>
        m_analysis; // a successful one, or null
    bool m_profileShown = false;
    std::string m_lastProgressMessage;
    JqcLodQueryController m_detail;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
