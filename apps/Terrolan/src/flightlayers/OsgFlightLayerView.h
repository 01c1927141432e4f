#pragma once

#include "flightlayers/FlightLayerScene.h"
#include "projected/Projected3DManipulator.h"
#include "view/ViewWindow.h"

#include <osg/MatrixTransform>

namespace Terrolan {

/// A drone project in 3D: its trajectories, its points as a dim background, and an analysed sortie.
/// In the pick mode two clicks choose the line of a profile.
class OsgFlightLayerView : public ViewWindow {
    Q_OBJECT

public:
    OsgFlightLayerView();

    /// The next three drop a profile line and show all of what they are given.
    void clearScene();
    /// In place of an analysis. The package's points stay.
    void setProjectTracks(std::vector<JqDomain::FlightLayerTrackPoint> tracks);
    void setAnalysisResult(std::shared_ptr<const JqDomain::FlightLayerAnalysisResult> result);
    /// Only the first points of a package move the camera.
    void setPackagePreview(const JqDomain::PointCloudBounds& bounds,
                           const std::vector<JqDomain::PointCloudPackagePoint>& points);

    void setLook(const FlightLayerLook& look);
    /// 1 to 12 pixels.
    void setPointSize(float pixels);
    /// Switching it off drops a line that has only its start.
    void setProfilePickMode(bool on);
    void setProfileWidth(double metres);

signals:
    /// The pick mode has ended by then.
    void profileSelected(const JqDomain::FlightLayerProfileSelection& selection);
    void visibleExtentChanged(const JqDomain::MapExtent& extent);

protected:
    void afterFrame() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    enum Part { Context, AnalysisPoints, TrackLines, ProfileOutline, PartCount };

    void showPart(Part part, osg::Node* node);
    void rebuildSortie();
    void rebuildProfileOutline();
    void startOver();
    void fitCamera();
    JqDomain::PointCloudBounds dataBounds() const;
    std::optional<osg::Vec3d> pick(QPointF position) const;

    osg::ref_ptr<Projected3DManipulator> m_manipulator = new Projected3DManipulator;
    osg::ref_ptr<osg::MatrixTransform> m_scene = new osg::MatrixTransform;
    osg::Vec3d m_origin; // near the project's first trajectory
    std::vector<JqDomain::FlightLayerTrackPoint> m_tracks;
    std::shared_ptr<const JqDomain::FlightLayerAnalysisResult> m_result;
    std::optional<JqDomain::PointCloudBounds> m_packageBounds; // without stray points
    std::optional<JqDomain::MapExtent> m_reportedExtent;
    FlightLayerLook m_look;
    std::optional<osg::Vec3d> m_profileStart;
    osg::Vec3d m_profileEnd;
    double m_profileWidth = 0.2;
    bool m_picking = false;
};

} // namespace Terrolan
