#include "vector/GroundPlacement.h"

#include "projected/PointHeightIndex.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedImageLayers.h"

#include <algorithm>
#include <cmath>

namespace Terrolan {

using namespace JqDomain;
using JqAlgorithm::PlaneDistance;

namespace {

// Lines on the ground are cut into at most about so many pieces, none shorter than this.
constexpr double PieceCount = 20000;
constexpr double ShortestPiece = 5;
constexpr double Anywhere = 1e9;

struct Line {
    JqAlgorithm::Polyline* vertices;
    bool isAboveGround = false; // by the heights that its vertices have

    /// A vertex at the height 0 has none.
    bool needsGround(const CoordinatePoint& vertex) const { return isAboveGround || vertex.z == 0; }
};

/// Beside the ground a line goes on level from its own ends, and straight across a gap.
void FillGaps(const JqAlgorithm::Polyline& line, std::vector<std::optional<double>>& ground)
{
    std::optional<std::size_t> before; // the last vertex whose ground is known
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (!ground[i])
            continue;
        for (std::size_t k = before ? *before + 1 : 0; k < i; ++k) {
            const double done = before ? PlaneDistance(line[*before], line[k]) : 1;
            const double left = before ? PlaneDistance(line[k], line[i]) : 0;
            const double share = done > 0 ? done / (done + left) : 0;
            ground[k] = std::lerp(*ground[before.value_or(i)], *ground[i], share);
        }
        before = i;
    }
    if (before)
        std::fill(ground.begin() + long(*before), ground.end(), ground[*before]);
}

/// Adds the ground's height to the vertices that need it. A line that has no ground below it at all
/// lies as high as the ground below the nearest of the others. While no ground is shown, they stay
/// on what is hidden.
void Lift(const std::vector<Line>& lines, const Projected3DWidget& view,
          Ground shown = Ground::Shown)
{
    const osg::ref_ptr found = new osg::Vec3Array;
    osg::Vec3d origin;
    std::vector<Line> beside;
    for (const Line& line : lines) {
        const auto needsGround = std::bind_front(&Line::needsGround, &line);
        JqAlgorithm::Polyline& vertices = *line.vertices;
        if (std::ranges::none_of(vertices, needsGround))
            continue;
        std::vector<std::optional<double>> ground;
        for (const CoordinatePoint& vertex : vertices)
            ground.push_back(needsGround(vertex) ? view.groundHeight(vertex.x, vertex.y, shown)
                                                 : vertex.z);
        FillGaps(vertices, ground);
        if (!ground[0]) {
            beside.push_back(line);
            continue;
        }
        if (found->empty())
            origin.set(vertices[0].x, vertices[0].y, 0);
        for (std::size_t i = 0; i < vertices.size(); ++i) {
            if (!needsGround(vertices[i]))
                continue;
            found->push_back(osg::Vec3d(vertices[i].x, vertices[i].y, *ground[i]) - origin);
            vertices[i].z += *ground[i];
        }
    }
    if (beside.empty())
        return;
    if (found->empty() && shown == Ground::Shown)
        return Lift(beside, view, Ground::Loaded);
    const PointHeightIndex others(found, origin);
    for (const Line& line : beside) {
        const CoordinatePoint& first = line.vertices->front();
        const double height =
            others.heightNear(first.x, first.y, Anywhere).value_or(view.groundLevel());
        for (CoordinatePoint& vertex : *line.vertices)
            vertex.z += height;
    }
}

double LengthOf(const JqAlgorithm::Polyline& line)
{
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        length += PlaneDistance(line[i - 1], line[i]);
    return length;
}

JqAlgorithm::Polyline CutIntoPieces(const JqAlgorithm::Polyline& line, double longest)
{
    JqAlgorithm::Polyline pieces(line.begin(), line.begin() + !line.empty());
    for (std::size_t i = 1; i < line.size(); ++i) {
        const CoordinatePoint &from = line[i - 1], &to = line[i];
        const int count = int(PlaneDistance(from, to) / longest) + 1;
        for (int piece = 1; piece < count; ++piece)
            pieces.push_back({std::lerp(from.x, to.x, double(piece) / count),
                              std::lerp(from.y, to.y, double(piece) / count)});
        pieces.push_back(to);
    }
    return pieces;
}

} // namespace

void PlaceOnGround(JqAlgorithm::Polyline& line, const Projected3DWidget& view)
{
    Lift({{&line}}, view);
}

void DropMeaninglessHeights(std::vector<KmlFeature>& features)
{
    for (KmlFeature& feature : features)
        for (JqAlgorithm::Polyline& part : feature.parts)
            for (CoordinatePoint& vertex : part)
                if (feature.heights == KmlHeights::OnGround)
                    vertex.z = 0;
}

void PlaceOnGround(std::vector<KmlFeature>& features, Projected3DWidget& view)
{
    DropMeaninglessHeights(features);
    double length = 0;
    for (const KmlFeature& feature : features)
        if (feature.heights == KmlHeights::OnGround)
            for (const JqAlgorithm::Polyline& part : feature.parts)
                length += LengthOf(part);

    std::vector<Line> lines;
    for (KmlFeature& feature : features) {
        for (JqAlgorithm::Polyline& part : feature.parts) {
            if (feature.heights == KmlHeights::OnGround)
                part = CutIntoPieces(part, std::max(length / PieceCount, ShortestPiece));
            lines.push_back({&part, feature.heights == KmlHeights::AboveGround});
        }
    }
    std::vector<Place> places;
    for (const Line& line : lines)
        for (const CoordinatePoint& vertex : *line.vertices)
            if (line.needsGround(vertex))
                places.push_back({.north = vertex.y, .east = vertex.x});
    view.images().readHeights(places);
    Lift(lines, view);
}

} // namespace Terrolan
