#pragma once

#include <QRectF>

namespace Terrolan {

/// A stretch of distances or heights, in metres.
struct ProfileSpan {
    double min = 0;
    double max = 1;

    double length() const { return max - min; }
    bool contains(double value) const { return value >= min && value <= max; }
    bool operator==(const ProfileSpan&) const = default;
};

/// What a profile chart shows of its data. It never leaves the data's bounds, and neither of its
/// spans is ever empty. `plot` is the rectangle of pixels that it fills.
class ProfileViewport {
public:
    ProfileViewport() = default;
    /// Shows all points with these extremes, with some air above and below.
    ProfileViewport(ProfileSpan distances, ProfileSpan heights);

    const ProfileSpan& distances() const { return m_distance.shown; }
    const ProfileSpan& heights() const { return m_height.shown; }
    bool shows(double distance, double z) const
    {
        return distances().contains(distance) && heights().contains(z);
    }
    QPointF toPixel(const QRectF& plot, double distance, double z) const
    {
        return {plot.left() + plot.width() / distances().length() * (distance - distances().min),
                plot.bottom() - plot.height() / heights().length() * (z - heights().min)};
    }

    /// The picture follows a mouse that has moved by so many pixels.
    void pan(const QRectF& plot, QPointF motion);
    /// Positive wheel steps go closer. What lies under the anchor stays there.
    void zoom(const QRectF& plot, QPointF anchor, double steps);

    bool operator==(const ProfileViewport&) const = default;

private:
    struct Axis {
        ProfileSpan data;
        ProfileSpan shown;

        void show(double from, double length);
        void shift(double fraction);
        void scale(double factor, double anchorFraction);
        bool operator==(const Axis&) const = default;
    };

    Axis m_distance;
    Axis m_height;
};

} // namespace Terrolan
