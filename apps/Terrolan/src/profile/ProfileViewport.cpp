#include "profile/ProfileViewport.h"

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

constexpr double ZoomPerStep = 0.82;
constexpr double GreatestMagnification = 2000;
constexpr double ShortestSpan = 0.001;

} // namespace

ProfileViewport::ProfileViewport(ProfileSpan distances, ProfileSpan heights)
{
    if (distances.length() < 1) {
        const double centre = (distances.min + distances.max) / 2;
        distances = {centre - 0.5, centre + 0.5};
    }
    const double margin = std::max(0.08 * heights.length(), 0.05);
    heights = {heights.min - margin, heights.max + margin};
    m_distance = {distances, distances};
    m_height = {heights, heights};
}

void ProfileViewport::pan(const QRectF& plot, QPointF motion)
{
    m_distance.shift(-motion.x() / plot.width());
    m_height.shift(motion.y() / plot.height());
}

void ProfileViewport::zoom(const QRectF& plot, QPointF anchor, double steps)
{
    const double factor = std::pow(ZoomPerStep, steps);
    m_distance.scale(factor, (anchor.x() - plot.left()) / plot.width());
    m_height.scale(factor, (plot.bottom() - anchor.y()) / plot.height());
}

void ProfileViewport::Axis::show(double from, double length)
{
    if (length >= data.length())
        shown = data;
    else if (from < data.min)
        shown = {data.min, data.min + length};
    else if (from + length > data.max)
        shown = {data.max - length, data.max};
    else
        shown = {from, from + length};
}

void ProfileViewport::Axis::shift(double fraction)
{
    show(shown.min + fraction * shown.length(), shown.length());
}

void ProfileViewport::Axis::scale(double factor, double anchorFraction)
{
    const double shortest = std::max(ShortestSpan, data.length() / GreatestMagnification);
    const double length = std::min(std::max(shown.length() * factor, shortest), data.length());
    show(shown.min + std::clamp(anchorFraction, 0.0, 1.0) * (shown.length() - length), length);
}

} // namespace Terrolan
