#include "vector/GroundPlacement.h"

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

/// Adds the ground's height to each.
void Lift(const std::vector<CoordinatePoint*>& vertices, Projected3DWidget& view)
{
    if (vertices.empty())
        return;
    std::vector<std::optional<double>> ground;
    for (const CoordinatePoint* vertex : vertices)
        ground.push_back(view.groundHeight(vertex->x, vertex->y));
    const auto first = std::ranges::find_if(ground, &std::optional<double>::has_value);
    const osg::BoundingBoxd surfaces = view.images().visibleBounds(RasterRole::Dsm);
    double height = first != ground.end() ? **first : surfaces.valid() ? surfaces.center().z() : 0;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        height = ground[i].value_or(height);
        vertices[i]->z += height;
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

void PlaceOnGround(JqAlgorithm::Polyline& line, Projected3DWidget& view)
{
    std::vector<CoordinatePoint*> vertices;
    for (CoordinatePoint& vertex : line)
        if (vertex.z == 0)
            vertices.push_back(&vertex);
    Lift(vertices, view);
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

    std::vector<CoordinatePoint*> vertices;
    for (KmlFeature& feature : features) {
        for (JqAlgorithm::Polyline& part : feature.parts) {
            if (feature.heights == KmlHeights::OnGround)
                part = CutIntoPieces(part, std::max(length / PieceCount, ShortestPiece));
            for (CoordinatePoint& vertex : part)
                if (feature.heights == KmlHeights::AboveGround || vertex.z == 0)
                    vertices.push_back(&vertex);
        }
    }
    Lift(vertices, view);
}

} // namespace Terrolan
