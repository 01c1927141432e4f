#pragma once

#include "profile/ProfilePoints.h"

#include <QWidget>

#include <optional>

namespace Terrolan {

/// A vertical profile as a chart of points: distance along the line against height. It shows
/// either flight strips in their colours, with raw or corrected heights, or the points of a cloud
/// in one of the colour modes. The wheel zooms, a drag pans, a double click shows all; in the
/// measuring mode two clicks measure between points.
class ProfileChartWidget : public QWidget {
    Q_OBJECT

public:
    explicit ProfileChartWidget(QWidget* parent = nullptr);

    /// Drops points, line and highlight. The display mode stays.
    void clearProfile();
    /// Drops the points and goes to the strip mode. Line and highlight stay.
    void clearProfilePoints();
    /// Highlight and `setShowCorrected` stay.
    void setStripProfile(JqDomain::FlightLayerProfileExtractionResult result);
    void setPointCloudProfile(const JqDomain::PointCloudProfileResult& result);
    void setPointCloudProfileMode(bool on);
    /// How the points of a cloud are coloured; see `PointDisplayColor`.
    void setProfileContext(int colourMode, bool hasRgb, double zMin, double zMax);
    /// -1: none.
    void setHighlightedStrip(int strip);
    void setShowCorrected(bool on);
    void setMeasureMode(bool on);
    /// The diameter, 1 to 10 pixels.
    void setPointSize(double pixels);

    const ProfilePoints& points() const { return m_points; }
    const ProfileLook& look() const { return m_look; }
    const ProfileViewport& viewport() const;
    QRectF plotRect() const;
    /// Where a point is drawn, also beyond the plot.
    QPointF pixelOf(int index) const;
    QString title() const;
    /// Empty until two points have been picked.
    QString measurement() const;

protected:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void setPoints(ProfilePoints points, bool hasProfile);
    void forgetFit();
    void clearMarks();
    void restoreCursor();
    ProfileViewport& fitted() const;
    bool isOverPoints(QPointF position) const;
    int hitTest(QPointF position, double radius) const;
    void setHover(int index);
    void hover(const QMouseEvent& event);
    void measureAt(QPointF position);
    QString describe(int index) const;
    QString prompt() const;

    ProfilePoints m_points;
    JqDomain::FlightLayerProfileSelection m_selection;
    ProfileLook m_look;
    mutable std::optional<ProfileViewport> m_viewport; // fitted at its first use
    std::optional<QPointF> m_lastDragPosition;         // while a pan lasts
    int m_hoverIndex = -1;
    int m_measureFirst = -1;
    int m_measureSecond = -1;
    bool m_hasProfile = false;
    bool m_measureMode = false;
};

} // namespace Terrolan
