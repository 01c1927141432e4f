#include "projected/ProjectedImageLayers.h"

#include "app/Log.h"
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

} // namespace

ProjectedImageLayers::ProjectedImageLayers()
{
    m_builder.setObjectName("ProjectedSurfaceBuilder");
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

osg::BoundingBoxd ProjectedImageLayers::visibleBounds(RasterRole role) const
{
    osg::BoundingBoxd bounds;
    for (const ImageLayerEntry* layer : VisibleLayers(m_layers, role))
        bounds.expandBy(boundsOf(*layer));
    return bounds;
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

bool ProjectedImageLayers::removeImageLayer(const std::string& name, std::optional<RasterRole> role)
{
    const auto layer = std::ranges::find_if(
        m_layers, [&](const ImageLayerEntry& each) { return Matches(each, name, role); });
    if (layer == m_layers.end())
        return false;
    if (layer->isDsm && layer->visible)
        m_surface = nullptr;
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
            m_surface = nullptr;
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
}

void ProjectedImageLayers::cancelBuild()
{
    if (m_running)
        *m_running->cancel = true;
}

/// The old surface stays on the screen until the new one is there, unless the caller dropped it.
void ProjectedImageLayers::invalidateSurfaces()
{
    cancelBuild();
    m_built = m_failed = std::nullopt;
    m_lastBuild = {};
    m_toldProblems.clear();
    for (ImageLayerEntry& layer : m_layers)
        layer.surfaceBuilt = layer.lastBuildEmpty = false;
    showSurface(m_surface);
    emit changed();
}

void ProjectedImageLayers::showSurface(osg::Node* surface)
{
    m_surface = surface;
    m_group->removeChildren(0, m_group->getNumChildren());
    const auto dsms = VisibleLayers(m_layers, RasterRole::Dsm);
    if (osg::Node* shown = surface || dsms.empty() ? surface : dsms.back()->standIn.get())
        m_group->addChild(shown);
}

bool ProjectedImageLayers::requestSurfaceRefinement(const SurfaceView& view)
{
    const ImageLayerEntry* finest = FinestLayer(VisibleLayers(m_layers, RasterRole::Dsm));
    if (!finest)
        return false;
    const osg::BoundingBoxd box = visibleBounds(RasterRole::Dsm);
    const MapExtent all = PlanOf(box);
    const bool close = IsVeryClose(view.unitsPerPixel, finest->pixelSize());
    const SurfaceRequest request{
        WithMargin(view.footprint, view.unitsPerPixel, close).Intersected(all), view.viewport,
        view.unitsPerPixel, m_featherWidth, !m_built};
    if (!request.extent.HasArea()) {
        if (!m_built)
            showSurface(nullptr);
        return m_running.has_value();
    }
    if (request == m_failed ||
        isUpToDate(view.footprint.Intersected(all), view.unitsPerPixel, finest->pixelSize())) {
        cancelBuild(); // the view has come back
        return false;
    }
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
    if (!m_built || m_built->preview)
        return false;
    const MapExtent& built = m_built->extent;
    const double overhang = std::max({built.minX - inSight.minX, inSight.maxX - built.maxX,
                                      built.minY - inSight.minY, inSight.maxY - built.maxY});
    const double zoom = unitsPerPixel / m_built->unitsPerPixel;
    return overhang <= std::max(pixelSize, unitsPerPixel) / 2 && zoom >= 0.7 && zoom <= 1.35;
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
    m_builder.start(
        [layers = std::move(layers), build](const JqShared::JobControl&) {
            SurfaceBuildResult result;
            std::string error;
            if (!JqShared::Attempt(&error, [&] {
                    result = ComposeElevationSurface(layers, build.request, build.cancel.get());
                }))
                result.problems << QString("投影三维曲面生成失败：%1").arg(error.c_str());
            return result;
        },
        [this, build](const SurfaceBuildResult& result) {
            m_running.reset();
            // Every change of the layers cancels, so what is left matches the list as it is now.
            if (!*build.cancel)
                applySurfaceBuildResult(build.request, result);
            emit changed();
        });
}

void ProjectedImageLayers::applySurfaceBuildResult(const SurfaceRequest& request,
                                                   const SurfaceBuildResult& result)
{
    m_lastBuild = Clock::now();
    m_failed = result.geometry ? std::nullopt : std::optional(request);
    if (result.geometry) {
        m_built = request;
        showSurface(PlaceMesh(result.geometry, CenterOf(request.extent)));
        JqShared::Log::WriteLog(result.logText);
    } else if (!m_built) {
        showSurface(nullptr);
    }

    bool measured = false;
    for (std::size_t i = 0; i < m_layers.size(); ++i) {
        ImageLayerEntry& layer = m_layers[i];
        const auto given = result.contributors.find(i);
        layer.surfaceBuilt = given != result.contributors.end();
        layer.lastBuildEmpty = !layer.surfaceBuilt && layer.visible &&
                               layer.extent.Intersected(request.extent).HasArea();
        if (!layer.isDsm || !layer.surfaceBuilt)
            continue;
        if (std::exchange(layer.heightsAreGuessed, false)) {
            layer.heights = {};
            measured = true;
        }
        layer.heights.include(given->second);
    }
    if (measured)
        emit heightsMeasured();

    for (const QString& problem : result.problems) {
        if (m_toldProblems.contains(problem))
            continue;
        m_toldProblems << problem;
        JqShared::Log::WriteLog(problem);
        emit problemFound(problem);
    }
}

} // namespace Terrolan
