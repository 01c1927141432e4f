#include "profile/ProfilePoints.h"

#include "profile/FlightStripPalette.h"

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

constexpr double HighlightGrowth = 1.5;

/// Sets the pixels of round dots directly, which is many times faster than a painter's round pen.
class DotStamp {
public:
    /// The diameter is in the image's own pixels.
    DotStamp(QImage& image, double diameter)
        : m_pixels(reinterpret_cast<QRgb*>(image.bits())), m_width(image.width()),
          m_height(image.height()), m_size(std::max(1, int(std::lround(diameter))))
    {
        const double radius = m_size / 2.0;
        for (int row = 0; row < m_size; ++row) {
            const double above = row + 0.5 - radius;
            m_insets.push_back(int(radius - std::sqrt(radius * radius - above * above) + 0.5));
        }
    }

    void draw(QPointF centre, QRgb color) const
    {
        const double x = centre.x() - m_size / 2.0 + 0.5, y = centre.y() - m_size / 2.0 + 0.5;
        if (!(x > -m_size && x < m_width && y > -m_size && y < m_height))
            return;
        const int left = int(x + m_size) - m_size, top = int(y + m_size) - m_size;
        for (int row = std::max(0, -top); row < std::min(m_size, m_height - top); ++row) {
            const int inset = m_insets[std::size_t(row)];
            QRgb* line = m_pixels + std::ptrdiff_t(top + row) * m_width;
            const int end = std::min(m_width, left + m_size - inset);
            for (int column = std::max(0, left + inset); column < end; ++column)
                line[column] = color;
        }
    }

private:
    QRgb* m_pixels;
    int m_width;
    int m_height;
    int m_size;
    std::vector<int> m_insets; // for each row of a dot, the empty pixels on either side
};

bool ColorsAlike(const ProfileLook& a, const ProfileLook& b)
{
    return a.colourMode == b.colourMode && a.hasRgb == b.hasRgb && a.zMin == b.zMin &&
           a.zMax == b.zMax;
}

} // namespace

QRgb ToRgb(const JqAlgorithm::PointColor& color)
{
    const auto byte = [](float channel) { return int(std::clamp(channel, 0.f, 1.f) * 255 + 0.5f); };
    return qRgb(byte(color[0]), byte(color[1]), byte(color[2]));
}

ProfilePoints::ProfilePoints(std::vector<Point> points) : m_points(std::move(points))
{
    groupByStrip();
}

ProfilePoints::ProfilePoints(const std::vector<JqDomain::PointCloudProfilePoint>& points)
{
    m_points.reserve(points.size());
    m_attributes.reserve(points.size());
    for (const auto& p : points) {
        m_points.push_back({.distance = p.distance, .z = p.z, .correctedZ = p.z});
        const auto [red, green, blue] = JqAlgorithm::EightBitColor(p.red, p.green, p.blue);
        m_attributes.push_back(
            {red, green, blue, p.classification, p.returnNumber, p.intensity, p.sourceIndex});
    }
    groupByStrip();
}

void ProfilePoints::groupByStrip()
{
    for (int i = 0; i < count(); ++i)
        m_strips[at(i).stripIndex].push_back(i);
}

ProfileViewport ProfilePoints::fittedViewport(const ProfileLook& look) const
{
    if (isEmpty())
        return {};
    ProfileSpan distances{INFINITY, -INFINITY}, heights = distances;
    for (const Point& point : m_points) {
        const double z = height(point, look);
        distances = {std::min(distances.min, point.distance),
                     std::max(distances.max, point.distance)};
        heights = {std::min(heights.min, z), std::max(heights.max, z)};
    }
    return {distances, heights};
}

int ProfilePoints::hitTest(const ProfileViewport& viewport, const QRectF& plot,
                           const ProfileLook& look, QPointF position, double radius) const
{
    int nearest = -1;
    double least = radius * radius;
    for (int i = 0; i < count(); ++i) {
        const double distance = at(i).distance, z = height(at(i), look);
        const QPointF offset = viewport.toPixel(plot, distance, z) - position;
        const double squared = QPointF::dotProduct(offset, offset);
        if (squared <= least && viewport.shows(distance, z)) {
            least = squared;
            nearest = i;
        }
    }
    return nearest;
}

const QImage& ProfilePoints::picture(const ProfileViewport& viewport, QSize size, double pixelRatio,
                                     const ProfileLook& look)
{
    const QSize pixels = size * pixelRatio;
    if (m_picture.size() == pixels && m_picture.devicePixelRatio() == pixelRatio &&
        viewport == m_drawnViewport && look == m_drawnLook)
        return m_picture;
    updateColors(look);
    m_drawnViewport = viewport;
    m_drawnLook = look;
    m_picture = QImage(pixels, QImage::Format_ARGB32_Premultiplied);
    m_picture.setDevicePixelRatio(pixelRatio);
    m_picture.fill(Qt::transparent);
    draw(viewport, look);
    return m_picture;
}

void ProfilePoints::updateColors(const ProfileLook& look)
{
    if (!m_colors.empty() && ColorsAlike(look, m_drawnLook))
        return;
    const JqAlgorithm::PointColoring coloring{look.colourMode, look.hasRgb, look.zMin, look.zMax,
                                              JqAlgorithm::WhiteIntensityOf(m_attributes)};
    m_colors.resize(m_attributes.size());
    for (std::size_t i = 0; i < m_colors.size(); ++i)
        m_colors[i] = ToRgb(PointDisplayColor(coloring, m_attributes[i], m_points[i].z));
}

void ProfilePoints::draw(const ProfileViewport& viewport, const ProfileLook& look)
{
    const QRectF plot = m_picture.rect();
    const auto drawDots = [&](const std::vector<int>& members, double size, const auto& colorAt) {
        const DotStamp stamp(m_picture, size * m_picture.devicePixelRatio());
        for (const int i : members)
            stamp.draw(viewport.toPixel(plot, at(i).distance, height(at(i), look)), colorAt(i));
    };
    const auto plain = [](const JqAlgorithm::PointColor& color) {
        return [rgb = ToRgb(color)](int) { return rgb; };
    };

    const int highlighted = look.highlightedStrip;
    for (const auto& [strip, members] : m_strips) {
        if (look.pointCloudMode && !m_colors.empty())
            drawDots(members, look.pointSize, [this](int i) { return m_colors[std::size_t(i)]; });
        else
            drawDots(members, look.pointSize,
                     plain(highlighted < 0 ? StripColor(strip) : DimmedStripColor));
    }
    if (const auto top = m_strips.find(highlighted); highlighted >= 0 && top != m_strips.end())
        drawDots(top->second, look.pointSize + HighlightGrowth, plain(StripColor(highlighted)));
}

} // namespace Terrolan
