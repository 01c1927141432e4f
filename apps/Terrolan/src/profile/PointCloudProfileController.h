#pragma once

#include "jobs/BackgroundJob.h"
#include "profile/ProfileExtractionTask.h"
#include "shell/InputRouter.h"
#include "view/ConstraintOverlayData.h"

namespace Terrolan {

class PointCloudController;
class PointCloudPickController;
class PointCloudProfilePanel;
struct WorkbenchContext;

/// The profile mode: two clicks in the planar or the projected view make a line, and all points of
/// that view's clouds within a band along it appear in the panel below. While the mode lasts, the
/// band is all that the vector overlays of these two views hold.
class PointCloudProfileController : public QObject {
    Q_OBJECT

public:
    PointCloudProfileController(WorkbenchContext& context, PointCloudController& clouds,
                                PointCloudPickController& picking);

    /// Enters the mode in the view that is in use, or else in the one that has a cloud.
    void startPointCloudProfileSelection();
    /// Drops line and profile and waits for a new start.
    void beginPointCloudProfileSelection();
    /// As the start, or as the end, which starts the extraction.
    void acceptProfilePoint(const osg::Vec3d& point);
    void startPointCloudProfileExtraction();
    /// Drops line and profile. The mode stays on.
    void clearPointCloudProfile();
    /// Does nothing outside the mode.
    void exitPointCloudProfile();

    bool hasPointCloudProfileSource(ViewKind view) const;
    /// One for each cloud that the view shows, with the present line and width.
    std::vector<ProfileSource> profileSources(ViewKind view) const;
    /// The centre line, the two sides and the two ends; none before there is a line.
    std::vector<Polyline> profileBandPolylines() const;
    std::optional<osg::Vec3d> profileStartPoint() const;
    bool isExtracting() const { return m_job.isRunning(); }
    PointCloudProfilePanel& panel() const { return *m_panel; }

private:
    enum class Line { None, AwaitingStart, AwaitingEnd, Ready };

    void connectPanel();
    bool isOn() const;
    bool isSelecting() const
    {
        return m_line == Line::AwaitingStart || m_line == Line::AwaitingEnd;
    }
    std::optional<ViewKind> chooseView() const;
    void setLine(Line line);
    void reset(Line line);
    void drawBand();

    bool handle(const ViewEvent& event);
    bool handlePointCloudProfileClick(const ViewEvent& event);
    void watchForRightClick(const ViewEvent& event);
    std::optional<osg::Vec3d> pointAt(QPointF position) const;

    void cancelPointCloudProfileExtraction();
    void showProgress(const JqDomain::PointCloudPackageProgress& progress);
    void handlePointCloudProfileResult(const JqDomain::PointCloudProfileResult& result);
    void applyPointCloudProfileStyle();
    void updatePointCloudProfileActionState();

    WorkbenchContext& m_context;
    PointCloudController& m_clouds;
    PointCloudPickController& m_picking;
    PointCloudProfilePanel* m_panel; // the view area owns it
    ViewKind m_view = ViewKind::Projected;
    Line m_line = Line::None;
    osg::Vec3d m_start;
    osg::Vec3d m_end; // follows the mouse until the second click
    double m_extractedWidth = 0;
    std::optional<QPointF> m_rightPress;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
