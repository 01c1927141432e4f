#include "flightlayers/FlightLayerScene.h"

#include "DouglasPeucker.h"
#include "pointcloud/PointDisplayArrays.h"
#include "profile/FlightStripPalette.h"
#include "projected/ProjectedPrograms.h"

#include <osg/Depth>
#include <osg/LOD>
#include <osg/LineWidth>

#include <map>
#include <unordered_set>

namespace Terrolan {
namespace {

using namespace JqDomain;
using JqAlgorithm::PointColor;

osg::ref_ptr<osg::Vec3Array> OffsetsOf(const auto& points, const osg::Vec3d& origin)
{
    const osg::ref_ptr offsets = new osg::Vec3Array;
    offsets->reserve(points.size());
    for (const auto& point : points)
        offsets->push_back(osg::Vec3d(point.x, point.y, point.z) - origin);
    return offsets;
}

osg::ref_ptr<osg::Node> MakeFigure(osg::Vec3Array* vertices, GLenum mode, PointColor color,
                                   float lineWidth = 1)
{
    PointBlockNode block(vertices);
    block.paint([&](std::size_t) { return color; });
    block.geometry().getPrimitiveSet(0)->setMode(mode);
    block.node()->getOrCreateStateSet()->setAttribute(new osg::LineWidth(lineWidth));
    return block.node();
}

PointColor ColorOf(const FlightLayerPreviewPoint& point, const FlightLayerLook& look,
                   double residualRange)
{
    if (look.highlightedStrip >= 0 && point.stripIndex != look.highlightedStrip)
        return DimmedStripColor;
    if (look.highlightedStrip >= 0 || !point.hasResidual)
        return StripColor(point.stripIndex);
    const double residual =
        look.showCorrected && point.corrected ? point.correctedResidual : point.residual;
    const float size = std::min(std::abs(residual) / std::max(residualRange, 0.001), 1.0),
                rest = 1 - size;
    return residual < 0 ? PointColor{0.1f * rest, 0.85f * rest, 0.3f + 0.7f * size}
                        : PointColor{0.1f + 0.9f * size, 0.85f * rest, 0.2f * rest};
}

/// The first point of each cell of a grid of about `count` cells.
std::vector<FlightLayerPreviewPoint> Thinned(const FlightLayerAnalysisResult& result,
                                             std::size_t count)
{
    if (result.previewPoints.size() <= count)
        return result.previewPoints;
    const PointCloudBounds& all = result.bounds;
    const double cell =
        std::max(std::sqrt((all.maxX - all.minX) * (all.maxY - all.minY) / count), 0.001);
    const auto index = [&](double offset) {
        return std::uint64_t(std::clamp(offset / cell, 0.0, 4e9));
    };
    std::unordered_set<std::uint64_t> taken(2 * count);
    std::vector<FlightLayerPreviewPoint> kept;
    for (const FlightLayerPreviewPoint& point : result.previewPoints)
        if (taken.insert(index(point.x - all.minX) << 32 | index(point.y - all.minY)).second)
            kept.push_back(point);
    return kept;
}

std::map<int, std::vector<FlightLayerTrackPoint>>
GroupedBy(int FlightLayerTrackPoint::*key, const std::vector<FlightLayerTrackPoint>& points)
{
    std::map<int, std::vector<FlightLayerTrackPoint>> groups;
    for (const FlightLayerTrackPoint& point : points)
        if (point.*key >= 0)
            groups[point.*key].push_back(point);
    return groups;
}

/// The track's bends: of segments shorter than a pixel, graphics cards draw next to nothing.
osg::ref_ptr<osg::Vec3Array> TrackOffsets(const std::vector<FlightLayerTrackPoint>& track,
                                          const osg::Vec3d& origin)
{
    constexpr double Invisible = 0.3;
    const auto all = OffsetsOf(track, origin);
    if (all->size() < 3)
        return all;
    const auto toChord = [&](std::size_t at, std::size_t first, std::size_t last) {
        const osg::Vec3d apart = (*all)[at] - (*all)[first], chord = (*all)[last] - (*all)[first];
        const double along = chord * apart / std::max(chord.length2(), 1e-12);
        return (apart - chord * std::clamp(along, 0.0, 1.0)).length();
    };
    const osg::ref_ptr bends = new osg::Vec3Array;
    for (const std::size_t i : JqAlgorithm::DouglasPeucker(all->size(), Invisible, toChord))
        bends->push_back((*all)[i]);
    return bends;
}

} // namespace

osg::ref_ptr<osg::Node> MakeContextPoints(const std::vector<PointCloudPackagePoint>& points,
                                          const osg::Vec3d& origin)
{
    const auto node = MakeFigure(OffsetsOf(points, origin), GL_POINTS, DimmedStripColor);
    node->getStateSet()->setAttribute(new osg::Depth(osg::Depth::ALWAYS, 0, 1, false));
    node->getStateSet()->setRenderBinDetails(-1, "RenderBin");
    return node;
}

osg::ref_ptr<osg::Node> MakeAnalysisPoints(const FlightLayerAnalysisResult& result,
                                           const FlightLayerLook& look, const osg::Vec3d& origin)
{
    const PointCloudBounds& all = result.bounds;
    const double diagonal =
        std::max(std::hypot(all.maxX - all.minX, all.maxY - all.minY, all.maxZ - all.minZ), 100.0);
    std::vector<std::size_t> counts{result.previewPoints.size()};
    for (const std::size_t count : {150000, 50000})
        if (count < counts.front())
            counts.push_back(count);

    const double startsAt[] = {0, 0.75 * diagonal, 2.5 * diagonal};
    const osg::ref_ptr levels = new osg::LOD;
    for (std::size_t level = 0; level < counts.size(); ++level) {
        auto points = Thinned(result, counts[level]);
        for (FlightLayerPreviewPoint& point : points)
            point.z += look.showCorrected ? point.correction : 0;
        PointBlockNode block(OffsetsOf(points, origin));
        block.paint(
            [&](std::size_t i) { return ColorOf(points[i], look, result.residualDisplayRange); });
        levels->addChild(block.node(), startsAt[level],
                         level + 1 < counts.size() ? startsAt[level + 1] : FLT_MAX);
    }
    return levels;
}

osg::ref_ptr<osg::Node> MakeTrackLines(const std::vector<FlightLayerTrackPoint>& points,
                                       const FlightLayerLook& look, const osg::Vec3d& origin)
{
    const osg::ref_ptr lines = new osg::Group;
    for (const auto& [track, own] : GroupedBy(&FlightLayerTrackPoint::segmentIndex, points)) {
        const bool chosen = track == look.highlightedTrack;
        const PointColor color = chosen                      ? PointColor{1, 0.84f, 0}
                                 : look.highlightedTrack < 0 ? PointColor{0.95f, 0.95f, 0.95f}
                                                             : PointColor{0.28f, 0.31f, 0.36f};
        lines->addChild(
            MakeFigure(TrackOffsets(own, origin), GL_LINE_STRIP, color, chosen ? 4.5 : 1));
    }
    if (look.highlightedTrack >= 0)
        return lines;
    for (const auto& [strip, own] : GroupedBy(&FlightLayerTrackPoint::stripIndex, points)) {
        const bool chosen = strip == look.highlightedStrip,
                   dimmed = !chosen && look.highlightedStrip >= 0;
        const auto line = MakeFigure(TrackOffsets(own, origin), GL_LINE_STRIP,
                                     dimmed ? DimmedStripColor : StripColor(strip),
                                     chosen   ? 4.5
                                     : dimmed ? 1
                                              : 2.5);
        line->getStateSet()->setRenderBinDetails(1, "RenderBin");
        line->getStateSet()->setAttribute(new osg::Depth(osg::Depth::ALWAYS));
        lines->addChild(line);
    }
    return lines;
}

osg::ref_ptr<osg::Node> MakeProfileOutline(const osg::Vec3d& start, const osg::Vec3d& end,
                                           double totalWidth)
{
    osg::Vec3d side(start.y() - end.y(), end.x() - start.x(), 0);
    const bool isDot = side.normalize() < 0.001;
    side *= totalWidth / 2;
    const osg::Vec3 corners[] = {start,        end,        end + side, start + side,
                                 start - side, end - side, end};
    const auto outline = MakeFigure(new osg::Vec3Array(isDot ? 1 : std::size(corners), corners),
                                    isDot ? GL_POINTS : GL_LINE_STRIP, {1, 0.88f, 0.08f}, 3);
    SetPointSizeUniform(*outline->getStateSet(), 10);
    outline->getStateSet()->setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF);
    outline->getStateSet()->setRenderBinDetails(1000, "RenderBin");
    return outline;
}

} // namespace Terrolan
