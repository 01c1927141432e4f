#pragma once

#include "flightlayers/FlightLayerProfileRecords.h"
#include "pointcloud/PointCloudProfileRecords.h"
#include "pointcloud/PointDisplayColors.h"
#include "profile/ProfileViewport.h"

#include <QImage>

#include <map>

namespace Terrolan {

/// How the points of a profile are drawn.
struct ProfileLook {
    /// Points of a cloud take their own colours; else, and without such, their strip's.
    bool pointCloudMode = false;
    bool showCorrected = false;
    int highlightedStrip = -1;
    double pointSize = 2; // the diameter in logical pixels

    int colourMode = JqAlgorithm::TrueColor;
    bool hasRgb = false;
    double zMin = 0; // of the ramp of heights
    double zMax = 0;

    bool operator==(const ProfileLook&) const = default;
};

/// The points of a profile chart, which may be millions. They are grouped once, coloured once for
/// each look and drawn once for each view, so a repaint that changes none of these costs one copy
/// of a picture.
class ProfilePoints {
public:
    using Point = JqDomain::FlightLayerProfilePoint;
    /// For each strip that has points, their indexes.
    using Strips = std::map<int, std::vector<int>>;

    ProfilePoints() = default;
    explicit ProfilePoints(std::vector<Point> points);
    explicit ProfilePoints(const std::vector<JqDomain::PointCloudProfilePoint>& points);

    static double height(const Point& point, const ProfileLook& look)
    {
        return look.showCorrected && point.corrected ? point.correctedZ : point.z;
    }
    static double residual(const Point& point, const ProfileLook& look)
    {
        return look.showCorrected && point.corrected ? point.correctedResidual : point.residual;
    }

    bool isEmpty() const { return m_points.empty(); }
    int count() const { return int(m_points.size()); }
    const Point& at(int index) const { return m_points[std::size_t(index)]; }
    const Strips& strips() const { return m_strips; }

    /// Shows all points.
    ProfileViewport fittedViewport(const ProfileLook& look) const;
    /// The shown point that is nearest to a pixel of the plot, the last of equals; -1 without one
    /// within the radius.
    int hitTest(const ProfileViewport& viewport, const QRectF& plot, const ProfileLook& look,
                QPointF position, double radius) const;

    /// The points on a transparent ground, for a plot of this size in logical pixels.
    const QImage& picture(const ProfileViewport& viewport, QSize size, double pixelRatio,
                          const ProfileLook& look);

private:
    void groupByStrip();
    void updateColors(const ProfileLook& look);
    void draw(const ProfileViewport& viewport, const ProfileLook& look);

    std::vector<Point> m_points;
    std::vector<JqAlgorithm::PointDisplayAttributes> m_attributes; // one for each point of a cloud
    Strips m_strips;

    std::vector<QRgb> m_colors;
    QImage m_picture;
    ProfileViewport m_drawnViewport;
    ProfileLook m_drawnLook;
};

QRgb ToRgb(const JqAlgorithm::PointColor& color);

} // namespace Terrolan
