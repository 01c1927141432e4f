#include "vector/VectorShapes.h"

#include <algorithm>
#include <numeric>

namespace Terrolan {

using JqDomain::KmlGeometryKind;

namespace {

/// In plan. On the globe a degree to the east is shorter than one to the north.
osg::Vec3d HalfwayAlong(const Polyline& line, bool inDegrees)
{
    const double eastScale = inDegrees ? std::cos(osg::DegreesToRadians(line.front().y())) : 1;
    const auto length = [&](std::size_t i) {
        const osg::Vec3d step = line[i] - line[i - 1];
        return std::hypot(step.x() * eastScale, step.y());
    };
    double left = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        left += length(i) / 2;
    for (std::size_t i = 1; i < line.size(); ++i) {
        if (length(i) > 0 && left <= length(i))
            return line[i - 1] + (line[i] - line[i - 1]) * (left / length(i));
        left -= length(i);
    }
    return line.front();
}

osg::Vec3d MeanOfCorners(const Polyline& ring)
{
    const osg::Vec3d gap = ring.back() - ring.front();
    const bool repeated = std::max(std::abs(gap.x()), std::abs(gap.y())) <= 1e-12;
    return std::accumulate(ring.begin(), ring.end() - repeated, osg::Vec3d()) /
           double(ring.size() - repeated);
}

/// The name alone: a label is centred, so a dot in its text would pass for a point beside the mark.
void AddLabel(const JqDomain::KmlFeature& feature, bool inDegrees,
              std::vector<ConstraintLabel>& labels)
{
    const std::string& name = feature.nameAttribute;
    if (feature.parts.empty() || feature.parts.front().empty() || name.empty())
        return;
    const Polyline part = ToOverlayLine(feature.parts.front());
    ConstraintLabel label{name, part.front()};
    if (feature.kind == KmlGeometryKind::Line)
        label.position = HalfwayAlong(part, inDegrees);
    else if (feature.kind == KmlGeometryKind::Polygon && part.size() >= 3)
        label.position = MeanOfCorners(part);
    if (std::isfinite(label.position.length2()))
        labels.push_back(std::move(label));
}

} // namespace

Polyline ToOverlayLine(std::span<const JqDomain::CoordinatePoint> vertices)
{
    Polyline line;
    line.reserve(vertices.size());
    for (const auto& [x, y, z] : vertices)
        line.emplace_back(x, y, z);
    return line;
}

KmlShapes CollectKmlShapes(const LayerId& layerId, std::span<const JqDomain::KmlFeature> features,
                           bool inDegrees)
{
    KmlShapes shapes;
    shapes.layerId = layerId;
    for (const auto& feature : features) {
        for (const auto& part : feature.parts) {
            Polyline line = ToOverlayLine(part);
            if (feature.kind == KmlGeometryKind::Point)
                shapes.points.insert(shapes.points.end(), line.begin(), line.end());
            else if (feature.kind == KmlGeometryKind::Line && line.size() >= 2)
                shapes.lines.push_back(std::move(line));
            else if (feature.kind == KmlGeometryKind::Polygon && line.size() >= 3)
                shapes.rings.push_back(std::move(line));
        }
        AddLabel(feature, inDegrees, shapes.labels);
    }
    return shapes;
}

} // namespace Terrolan
