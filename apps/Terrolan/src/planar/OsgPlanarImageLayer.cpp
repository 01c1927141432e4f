#include "planar/OsgPlanarImageLayer.h"

#include "Errors.h"
#include "app/Log.h"
#include "text/Utf8.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include <future>
#include <utility>

namespace Terrolan {

using JqShared::Log;

namespace {

double AreaOf(const MapExtent& extent)
{
    return extent.HasArea() ? extent.Width() * extent.Height() : 0;
}

struct ReadResult {
    osg::ref_ptr<osg::Image> image; // null on failure
    std::string message;
    qint64 elapsedMs = 0;
};

ReadResult ReadTexture(PlanarRasterSource& source, const TexturePlan& plan, int featherWidth,
                       const std::atomic<bool>& cancel)
{
    QElapsedTimer clock;
    clock.start();
    ReadResult result;
    if (!JqShared::Attempt(&result.message,
                           [&] { result.image = source.read(plan, featherWidth, cancel); }) &&
        result.message.empty())
        result.message = "后台读取发生未知异常";
    result.elapsedMs = clock.elapsed();
    return result;
}

} // namespace

/// Its end cancels the read and waits for the thread.
struct OsgPlanarImageLayer::ReadRequest {
    std::shared_ptr<PlanarRasterSource> source;
    TexturePlan plan;
    MapViewport view;
    std::atomic<bool> cancel = false;
    std::future<ReadResult> result;

    ~ReadRequest() { cancel = true; }
};

std::unique_ptr<OsgPlanarImageLayer> OsgPlanarImageLayer::loadFromFile(const std::string& path,
                                                                       std::string* error)
{
    const QFileInfo file(ToQString(path));
    Log::WriteLog(QString("OsgPlanarImageLayer::loadFromFile 开始：%1").arg(file.filePath()));
    try {
        return std::make_unique<OsgPlanarImageLayer>(
            file.completeBaseName().toStdString(),
            file.suffix().toLower() == "jdom" ? OpenJdomSource(path) : OpenGdalSource(path));
    } catch (...) {
        const std::string reason = JqShared::CurrentErrorText();
        Log::WriteLog(ToQString(reason));
        if (error)
            *error = reason;
        return nullptr;
    }
}

OsgPlanarImageLayer::OsgPlanarImageLayer(std::string name,
                                         std::unique_ptr<PlanarRasterSource> source)
    : m_name(std::move(name)), m_source(std::move(source)), m_quad(m_name), m_ground(m_name)
{
    m_node->addChild(m_ground.node());
    m_node->addChild(m_quad.node());
    setDrawOrder(isElevation() ? TopElevationBin : TopImageBin);
}

OsgPlanarImageLayer::~OsgPlanarImageLayer() = default;

void OsgPlanarImageLayer::setDrawOrder(int renderBin)
{
    m_quad.setRenderBin(renderBin);
    m_ground.setRenderBin(renderBin);
}

void OsgPlanarImageLayer::setFeatherWidth(int width)
{
    width = std::clamp(width, 0, 128);
    if (isElevation() && std::exchange(m_featherWidth, width) != width) {
        m_quad.setFading(width > 0);
        m_ground.setFading(width > 0);
        m_coarse.reset();
        cancelPendingReads();
    }
}

void OsgPlanarImageLayer::replaceSource(std::unique_ptr<PlanarRasterSource> source)
{
    m_source = std::move(source);
    m_coarseFailed = false;
    if (isElevation())
        m_coarse.reset(); // the new source may colour other heights
    cancelPendingReads();
}

void OsgPlanarImageLayer::setReadFailedCallback(std::function<void(const QString&)> callback)
{
    m_readFailedCallback = std::move(callback);
}

bool OsgPlanarImageLayer::isReadResultReady() const
{
    return m_request &&
           m_request->result.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

void OsgPlanarImageLayer::cancelPendingReads()
{
    if (isReadResultReady())
        m_request.reset();
    else if (m_request)
        m_request->cancel = true;
}

bool OsgPlanarImageLayer::updateTextureForView(const MapViewport& view)
{
    m_refillRequested = false;
    if (!view.isValid() || view == m_failedView) {
        cancelPendingReads();
        return false;
    }
    if (requestStillHelps(view)) {
        if (!isReadResultReady())
            return true;
        const bool shown = showResult(MapViewport(m_request->view));
        m_refillRequested = true; // for the view as it is now
        return shown;
    }
    // Zoomed out again, the kept picture saves reading the whole raster.
    if (m_coarse && !m_shown->plan.coarse && m_coarse->plan.isFineEnough(view))
        show(*m_coarse);

    const auto plan = planTexture(view);
    if (!plan || (!plan->coarse && m_shown && m_shown->plan.makesNeedless(*plan, view))) {
        cancelPendingReads();
        return plan.has_value();
    }
    if (m_request && m_request->plan == *plan && !m_request->cancel)
        return !isReadResultReady() || showResult(view);
    cancelPendingReads();
    if (!m_request)
        startRead(*plan, view);
    return hasReadRequest();
}

std::optional<TexturePlan> OsgPlanarImageLayer::planTexture(const MapViewport& view) const
{
    // A resized window is no reason to begin the longest read again.
    if (!m_coarse && m_request && m_request->plan.coarse)
        return m_request->plan;
    const auto coarse = planCoarseTexture(view);
    if (coarse && (m_shown || m_source->beginsCoarse()))
        return coarse;
    const auto wanted = m_source->planTexture(view);
    const bool isSame =
        wanted && coarse && wanted->level == coarse->level && wanted->window == coarse->window;
    return isSame ? coarse : wanted;
}

/// Nothing once it is there, or was found to be damaged.
std::optional<TexturePlan> OsgPlanarImageLayer::planCoarseTexture(const MapViewport& view) const
{
    return m_coarse || m_coarseFailed ? std::nullopt : m_source->planCoarseTexture(view);
}

/// A read for an earlier view is worth waiting for when it shows much of this one better.
bool OsgPlanarImageLayer::requestStillHelps(const MapViewport& view) const
{
    if (!m_request || m_request->cancel || m_request->plan.coarse || m_request->view == view)
        return false;
    const TexturePlan& coming = m_request->plan;
    const double seen = AreaOf(view.extent);
    return AreaOf(coming.extent().Intersected(view.extent)) >= seen / 4 &&
           AreaOf(coming.extent()) <= 16 * seen &&
           (!m_shown || !m_shown->plan.covers(view.extent) ||
            coming.texelSize() < m_shown->plan.texelSize());
}

void OsgPlanarImageLayer::startRead(const TexturePlan& plan, const MapViewport& view)
{
    auto request = std::make_unique<ReadRequest>();
    request->source = m_source;
    request->plan = plan;
    request->view = view;
    const auto start = [&] {
        request->result = std::async(std::launch::async, ReadTexture, std::ref(*request->source),
                                     plan, m_featherWidth, std::cref(request->cancel));
    };
    if (std::string error; !JqShared::Attempt(&error, start))
        return reportFailure(error, view);
    m_request = std::move(request);
    m_failedView.reset();
    Log::WriteLog(m_source->describeStart(plan));
}

bool OsgPlanarImageLayer::showResult(const MapViewport& view)
{
    const auto request = std::move(m_request);
    const ReadResult result = request->result.get();
    if (!result.image) {
        m_coarseFailed = m_coarseFailed || request->plan.coarse;
        reportFailure(result.message, view);
        return false;
    }
    const TexturePlan& plan = request->plan;
    Log::WriteLog(m_source->describeEnd(plan, result.elapsedMs));
    const RasterPicture picture{plan, MakeSmoothTexture(*result.image)};
    if (!plan.coarse || !m_shown || m_source->beginsCoarse())
        show(picture);
    if (plan.coarse)
        keepCoarse(picture);
    // Without the coarse picture the next pan would run into the void.
    m_refillRequested = plan.coarse || planCoarseTexture(view);
    return true;
}

void OsgPlanarImageLayer::keepCoarse(const RasterPicture& picture)
{
    m_coarse = picture;
    showGroundAround();
    Log::WriteLog(QString("二维全图粗层就绪：%1x%2，垫在清晰画面之下")
                      .arg(picture.plan.width)
                      .arg(picture.plan.height));
}

void OsgPlanarImageLayer::reportFailure(const std::string& message, const MapViewport& view)
{
    m_failedView = view;
    const QString text = m_source->describeFailure(ToQString(message));
    Log::WriteLog(text);
    if (m_readFailedCallback)
        m_readFailedCallback(text);
}

void OsgPlanarImageLayer::show(const RasterPicture& picture)
{
    m_shown = picture;
    m_quad.show(picture);
    showGroundAround();
}

void OsgPlanarImageLayer::showGroundAround()
{
    if (m_coarse && !m_shown->plan.coarse)
        m_ground.showAround(*m_coarse, m_shown->plan);
    else
        m_ground.hide();
}

} // namespace Terrolan
