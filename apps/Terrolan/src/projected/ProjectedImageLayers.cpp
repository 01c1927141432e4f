#include "projected/ProjectedImageLayers.h"

#include "app/Log.h"
#include "projected/GroundSites.h"
#include "projected/ProjectedPrograms.h"
#include "projected/ViewRay.h"
#include "text/Utf8.h"
#include "view/MapBounds.h"

#include <algorithm>

namespace Terrolan {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto RestAfterInteraction = 250ms;
constexpr auto RestAfterBuild = 450ms;

bool Matches(const ImageLayerEntry& layer, const std::string& name, std::optional<RasterRole> role)
{
    return layer.name == name && (!role || layer.isDsm == (role == RasterRole::Dsm));
}

/// Room for small pans, which then need no new surface.
MapExtent WithMargin(const MapExtent& seen, double unitsPerPixel, bool close)
{
    const auto margin = [&](double span) {
        return std::max((close ? 48 : 64) * unitsPerPixel,
                        (close ? 0.15 : 0.2) * std::max(span, 1.0));
    };
    return seen.Widened(margin(seen.Width()), margin(seen.Height()));
}

/// The sharp surface and the coarse ground around it differ in height. They overlap along this rim,
/// so that no gap opens between them. Where the ground ends, nothing of the coarse one may show.
MapExtent WithoutRim(const MapExtent& built, const MapExtent& ground)
{
    const double x = built.Width() / 40, y = built.Height() / 40;
    return {built.minX + (built.minX > ground.minX ? x : -x),
            built.maxX - (built.maxX < ground.maxX ? x : -x),
            built.minY + (built.minY > ground.minY ? y : -y),
            built.maxY - (built.maxY < ground.maxY ? y : -y)};
}

} // namespace

ProjectedImageLayers::ProjectedImageLayers()
{
    m_builder.setObjectName("ProjectedSurfaceBuilder");
    // Else the programs would keep the hole of the coarse surface for the sharp one.
    CutHole(*m_group->getOrCreateStateSet(), {});
    m_holdOff.setSingleShot(true);
    m_holdOff.setTimerType(Qt::PreciseTimer);
    connect(&m_holdOff, &QTimer::timeout, this, &ProjectedImageLayers::changed);
}

ProjectedImageLayers::~ProjectedImageLayers()
{
    cancelBuild();
}

const ImageLayerEntry* ProjectedImageLayers::find(const std::string& name) const
{
    const auto found =
        std::ranges::find(m_layers.rbegin(), m_layers.rend(), name, &ImageLayerEntry::name);
    return found == m_layers.rend() ? nullptr : &*found;
}

osg::BoundingBoxd ProjectedImageLayers::boundsOf(const ImageLayerEntry& layer) const
{
    HeightRange heights = layer.isDsm ? layer.heights : HeightRange{};
    for (const ImageLayerEntry& dsm : m_layers)
        if (!layer.isDsm && dsm.isDsm && dsm.extent.Intersected(layer.extent).HasArea())
            heights.include(dsm.heights);
    if (heights.isEmpty())
        heights = {0, 0};
    const MapExtent& plan = layer.extent;
    return {plan.minX, plan.minY, heights.min, plan.maxX, plan.maxY, heights.max};
}

osg::BoundingBoxd ProjectedImageLayers::bounds(RasterRole role, Ground ground) const
{
    osg::BoundingBoxd all;
    for (const ImageLayerEntry* layer : VisibleLayers(m_layers, role, ground))
        all.expandBy(boundsOf(*layer));
    return all;
}

std::optional<double> ProjectedImageLayers::heightAt(double east, double north, Ground ground)
{
    return m_pointHeights.heightAt(VisibleLayers(m_layers, RasterRole::Dsm, ground), {north, east});
}

void ProjectedImageLayers::readHeights(const std::vector<Place>& places)
{
    m_pointHeights.readAhead(VisibleLayers(m_layers, RasterRole::Dsm, Ground::Loaded), places,
                             [this] { emit heightsRead(); });
}

std::optional<MapExtent> ProjectedImageLayers::groundInSight(const std::vector<ViewRay>& rays) const
{
    const osg::BoundingBoxd all = bounds(RasterRole::Dsm);
    const HeightRange heights{all.zMin(), all.zMax()};
    osg::BoundingBoxd seen;
    for (const ViewRay& ray : rays) {
        if (const auto hit = firstHit(ray, heights)) {
            seen.expandBy(*hit);
            continue;
        }
        // It may still pass over ground at any height.
        for (const double height : {heights.min, heights.max})
            if (const auto point = ray.atHeight(height))
                seen.expandBy(*point);
    }
    return seen.xMin() < seen.xMax() && seen.yMin() < seen.yMax() ? std::optional(PlanOf(seen))
                                                                  : std::nullopt;
}

/// As exact as the surfaces that are built.
std::optional<osg::Vec3d> ProjectedImageLayers::firstHit(const ViewRay& ray,
                                                         const HeightRange& heights) const
{
    std::optional<osg::Vec3d> coarse;
    for (const Surface& ground : m_allGround)
        if (const auto hit = ground.heights.firstHit(ray, heights);
            hit && (!coarse || (*hit - ray.origin).length2() < (*coarse - ray.origin).length2()))
            coarse = hit;
    if (!coarse || !m_surface || !m_surface->extent.Contains(coarse->x(), coarse->y()))
        return coarse;
    const auto exact = m_surface->heights.firstHit(ray, heights);
    return exact ? exact : coarse;
}

bool ProjectedImageLayers::addImageLayer(const std::string& path, RasterRole role,
                                         std::string* error, const MapExtent& fallbackExtent,
                                         double referenceHeight)
{
    std::string reason;
    if (!JqShared::Attempt(&reason, [&] {
            Require(!m_isShutDown, "投影三维视图已关闭");
            ImageLayerEntry layer =
                OpenImageLayer(path, role, m_layers, fallbackExtent, referenceHeight);
            layer.order = int(m_layers.size()) + 1;
            m_layers.push_back(std::move(layer));
        })) {
        JqShared::Log::WriteLog(ToQString(reason));
        if (error)
            *error = reason;
        return false;
    }
    invalidateSurfaces();
    return true;
}

std::string ProjectedImageLayers::whyRefused(const std::string& path, RasterRole role) const
{
    std::string reason;
    const bool opened = JqShared::Attempt(&reason, [&] { OpenImageLayer(path, role, m_layers); });
    return opened ? std::string() : reason;
}

bool ProjectedImageLayers::isAsInFile(const std::string& path, RasterRole role) const
{
    const ImageLayerEntry* loaded = find(path);
    ImageLayerEntry now;
    return loaded &&
           JqShared::Attempt(nullptr, [&] { now = OpenImageLayer(path, role, m_layers); }) &&
           now.file == loaded->file && now.geoTransform == loaded->geoTransform &&
           now.projectionWkt == loaded->projectionWkt;
}

bool ProjectedImageLayers::removeImageLayer(const std::string& name, std::optional<RasterRole> role)
{
    const auto layer = std::ranges::find_if(
        m_layers, [&](const ImageLayerEntry& each) { return Matches(each, name, role); });
    if (layer == m_layers.end())
        return false;
    if (layer->isDsm && layer->visible)
        dropSurfaces();
    m_layers.erase(layer);
    invalidateSurfaces();
    return true;
}

bool ProjectedImageLayers::setLayerVisible(const std::string& name, bool visible,
                                           std::optional<RasterRole> role)
{
    bool found = false;
    for (ImageLayerEntry& layer : m_layers) {
        if (!Matches(layer, name, role))
            continue;
        found = true;
        if (std::exchange(layer.visible, visible) == visible)
            continue;
        if (layer.isDsm && !visible)
            dropSurfaces();
        invalidateSurfaces();
    }
    return found;
}

void ProjectedImageLayers::applyLayerOrder(RasterRole role, const std::vector<std::string>& names)
{
    const auto before = VisibleLayers(m_layers, role);
    for (std::size_t i = 0; i < names.size(); ++i)
        for (ImageLayerEntry& layer : m_layers)
            if (Matches(layer, names[i], role))
                layer.order = int(names.size() - i);
    if (VisibleLayers(m_layers, role) != before)
        invalidateSurfaces();
}

void ProjectedImageLayers::setDsmFeatherWidth(int width)
{
    width = std::clamp(width, 0, 128);
    if (std::exchange(m_featherWidth, width) != width)
        invalidateSurfaces();
}

bool ProjectedImageLayers::layerHasSurface(const std::string& name) const
{
    const ImageLayerEntry* layer = find(name);
    return layer && layer->surfaceBuilt;
}

bool ProjectedImageLayers::isSurfaceBuildEmpty(const std::string& name) const
{
    const ImageLayerEntry* layer = find(name);
    return !layer || layer->lastBuildEmpty;
}

void ProjectedImageLayers::shutdown()
{
    m_isShutDown = true;
    blockSignals(true);
    m_holdOff.stop();
    cancelBuild();
    m_builder.abandon();
    m_builder.waitForFinished();
    // The surface stays in the scene, so that its GL objects are released with the viewer's.
    m_layers.clear();
    m_pointHeights.refresh({});
}

void ProjectedImageLayers::cancelBuild()
{
    if (m_running)
        *m_running->cancel = true;
}

/// The old surfaces stay on the screen until the new ones are there, unless the caller dropped
/// them.
void ProjectedImageLayers::invalidateSurfaces()
{
    cancelBuild();
    m_built = m_failed = std::nullopt;
    m_allGroundBuilt = false;
    m_lastBuild = {};
    m_toldProblems.clear();
    m_pointHeights.refresh(VisibleLayers(m_layers, RasterRole::Dsm, Ground::Loaded));
    for (ImageLayerEntry& layer : m_layers)
        layer.surfaceBuilt = layer.lastBuildEmpty = false;
    showSurfaces();
    emit changed();
}

void ProjectedImageLayers::dropSurfaces()
{
    m_surface.reset();
    m_allGround.clear();
}

void ProjectedImageLayers::showSurfaces()
{
    m_group->removeChildren(0, m_group->getNumChildren());
    for (const Surface& ground : m_allGround) {
        osg::Vec4 hole;
        if (m_surface) {
            const osg::Vec3d centre = CenterOf(ground.extent);
            const MapExtent cut = WithoutRim(m_surface->extent, ground.extent);
            hole.set(float(cut.minX - centre.x()), float(cut.minY - centre.y()),
                     float(cut.maxX - centre.x()), float(cut.maxY - centre.y()));
        }
        CutHole(*ground.node->getOrCreateStateSet(), hole);
        // Picks go through the hole only this way.
        ground.node->setNodeMask(m_surface ? ShownButNotGround : ~0u);
        m_group->addChild(ground.node);
    }
    if (m_surface)
        m_group->addChild(m_surface->node);
    const auto dsms = VisibleLayers(m_layers, RasterRole::Dsm);
    if (!m_surface && m_allGround.empty() && !dsms.empty() && dsms.back()->standIn)
        m_group->addChild(dsms.back()->standIn);
}

bool ProjectedImageLayers::requestSurfaceRefinement(const SurfaceView& view)
{
    const ImageLayerEntry* finest = FinestLayer(VisibleLayers(m_layers, RasterRole::Dsm));
    if (!finest)
        return false;
    const MapExtent all = PlanOf(bounds(RasterRole::Dsm));
    const bool close = IsVeryClose(view.unitsPerPixel, finest->pixelSize());
    SurfaceRequest request{WithMargin(view.footprint, view.unitsPerPixel, close).Intersected(all),
                           view.viewport, view.unitsPerPixel, m_featherWidth};
    const bool isSharp =
        !request.extent.HasArea() || request == m_failed ||
        isUpToDate(view.footprint.Intersected(all), view.unitsPerPixel, finest->pixelSize());
    if (isSharp && m_allGroundBuilt) {
        cancelBuild(); // the view has come back
        return false;
    }
    // The coarse ground is there first. But what is seen from close by must not turn coarse again.
    const bool isClose = 8 * std::max(request.extent.Width(), request.extent.Height()) <
                         std::max(all.Width(), all.Height());
    if (!m_allGroundBuilt && (isSharp || !m_surface || !isClose))
        request = {all, {512, 512}, std::max(all.Width(), all.Height()), 0, true};
    if (isHeldOff(view))
        return true;
    if (!m_running)
        startBuild(request);
    else if (m_running->request != request)
        cancelBuild();
    return true;
}

bool ProjectedImageLayers::isUpToDate(const MapExtent& inSight, double unitsPerPixel,
                                      double pixelSize) const
{
    if (!m_built)
        return false;
    const MapExtent built = WithoutRim(m_surface->extent, PlanOf(bounds(RasterRole::Dsm)));
    const double overhang = std::max({built.minX - inSight.minX, inSight.maxX - built.maxX,
                                      built.minY - inSight.minY, inSight.maxY - built.maxY});
    const double zoom = unitsPerPixel / m_built->unitsPerPixel;
    return overhang <= std::max(pixelSize, unitsPerPixel) / 2 && zoom >= 0.95 && zoom <= 1.35;
}

bool ProjectedImageLayers::isHeldOff(const SurfaceView& view)
{
    if (view.buttonHeld)
        return true;
    const auto left =
        std::max(view.lastInteraction + RestAfterInteraction, m_lastBuild + RestAfterBuild) -
        Clock::now();
    if (left <= 0ms)
        return false;
    // The view draws only on demand, so nothing else would ask again.
    m_holdOff.start(std::chrono::ceil<std::chrono::milliseconds>(left));
    return true;
}

void ProjectedImageLayers::startBuild(const SurfaceRequest& request)
{
    const Build build{request, std::make_shared<std::atomic<bool>>(false)};
    m_running = build;
    ImageLayers layers = m_layers;
    for (ImageLayerEntry& layer : layers)
        layer.standIn = nullptr; // nodes of the scene must not end on the other thread
    m_builder.start([layers = std::move(layers),
                     build](const JqShared::JobControl&) { return composeParts(layers, build); },
                    [this, build](const std::vector<Part>& parts) {
                        m_running.reset();
                        // Every change of the layers cancels, so what is left matches the list as
                        // it is now.
                        if (!*build.cancel)
                            applyBuild(build.request, parts);
                        emit changed();
                    });
}

std::vector<ProjectedImageLayers::Part>
ProjectedImageLayers::composeParts(const ImageLayers& layers, const Build& build)
{
    SurfaceRequest request = build.request;
    std::vector<Part> parts;
    for (const MapExtent& extent :
         request.preview ? FindGroundSites(layers) : std::vector{request.extent}) {
        request.extent = extent;
        Part part{extent, {}};
        std::string error;
        if (!JqShared::Attempt(&error, [&] {
                part.result = ComposeElevationSurface(layers, request, build.cancel.get());
            }))
            part.result.problems << QString("投影三维曲面生成失败：%1").arg(error.c_str());
        parts.push_back(std::move(part));
    }
    return parts;
}

void ProjectedImageLayers::applyBuild(const SurfaceRequest& request, const std::vector<Part>& parts)
{
    m_lastBuild = Clock::now();
    std::vector<Surface> surfaces;
    for (const auto& [extent, result] : parts) {
        if (!result.geometry)
            continue;
        surfaces.push_back({extent, PlaceMesh(result.geometry, CenterOf(extent)), *result.heights});
        JqShared::Log::WriteLog(result.logText);
    }
    if (request.preview) {
        m_allGround = std::move(surfaces);
        m_allGroundBuilt = true;
        if (!m_built)
            m_surface.reset(); // it still shows other layers
    } else {
        m_built.reset();
        (surfaces.empty() ? m_failed : m_built) = request;
        m_surface = surfaces.empty() ? std::nullopt : std::optional(std::move(surfaces.front()));
    }
    showSurfaces();
    noteContributors(request, parts);

    for (const Part& part : parts) {
        for (const QString& problem : part.result.problems) {
            if (m_toldProblems.contains(problem))
                continue;
            m_toldProblems << problem;
            JqShared::Log::WriteLog(problem);
            emit problemFound(problem);
        }
    }
}

void ProjectedImageLayers::noteContributors(const SurfaceRequest& request,
                                            const std::vector<Part>& parts)
{
    std::map<std::size_t, HeightRange> contributors;
    for (const Part& part : parts)
        for (const auto& [index, heights] : part.result.contributors)
            contributors[index].include(heights);

    const MapExtent all = PlanOf(bounds(RasterRole::Dsm));
    const bool hasProblems =
        std::ranges::any_of(parts, [](const Part& part) { return !part.result.problems.empty(); });
    bool measured = false;
    for (std::size_t i = 0; i < m_layers.size(); ++i) {
        ImageLayerEntry& layer = m_layers[i];
        const auto given = contributors.find(i);
        const bool gave = given != contributors.end();
        layer.surfaceBuilt = layer.surfaceBuilt || gave;
        // A small layer may fall between the points of the coarse surface, and a view that shows a
        // part of one may show just a hole.
        layer.lastBuildEmpty =
            !layer.surfaceBuilt && layer.visible && !(request.preview && !m_allGround.empty()) &&
            layer.extent.Intersected(request.extent).HasArea() &&
            (hasProblems || request.extent.Contains(layer.extent.Intersected(all)));
        if (!layer.isDsm || !gave)
            continue;
        if (std::exchange(layer.heightsAreGuessed, false)) {
            layer.heights = {};
            measured = true;
        }
        layer.heights.include(given->second);
    }
    if (measured)
        emit heightsMeasured();
}

} // namespace Terrolan
