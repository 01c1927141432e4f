// A GeoTIFF under any path shows a first picture in the planar view, gets sharper while the view
// moves, and ends with exactly the file's pixels.
#include "selftest/Scenarios.h"

#include "GdalDataset.h"
#include "planar/OsgPlanarWidget.h"
#include "workbench/Controllers.h"

#include <QDeadlineTimer>
#include <osg/Texture2D>

namespace Terrolan {

namespace {

constexpr int MotionSteps = 96;
constexpr int ReadLimitMs = 180'000;

/// What the scene draws for a layer, whatever the layer itself believes.
struct ShownQuad {
    osg::ref_ptr<const osg::Image> image;
    /// In map units: bottom left, bottom right, top right, top left.
    std::vector<osg::Vec3d> corners;
};

ShownQuad ShownQuadOf(const OsgPlanarImageLayer& layer)
{
    const osg::MatrixTransform& place = *layer.pictureNode()->asTransform()->asMatrixTransform();
    const osg::Geometry& geometry = *place.getChild(0)->asGeode()->getDrawable(0)->asGeometry();
    ShownQuad quad;
    if (const auto* texture = dynamic_cast<const osg::Texture2D*>(
            geometry.getStateSet()->getTextureAttribute(0, osg::StateAttribute::TEXTURE)))
        quad.image = texture->getImage();
    if (const auto* vertices = dynamic_cast<const osg::Vec3Array*>(geometry.getVertexArray()))
        for (const osg::Vec3d vertex : *vertices)
            quad.corners.push_back(vertex * place.getMatrix());
    return quad;
}

/// The first picture shows the whole raster.
bool IsInPlace(const ShownQuad& quad, const MapExtent& raster)
{
    if (!quad.image || quad.corners.empty())
        return false;
    MapExtent shown{quad.corners[0].x(), quad.corners[0].x(), quad.corners[0].y(),
                    quad.corners[0].y()};
    for (const osg::Vec3d& corner : quad.corners)
        shown = shown.United({corner.x(), corner.x(), corner.y(), corner.y()});
    const double texel =
        std::max(raster.Width() / quad.image->s(), raster.Height() / quad.image->t());
    return shown.IsNear(raster, texel);
}

QString SizeOf(const osg::Image& image)
{
    return QString("%1x%2").arg(image.s()).arg(image.t());
}

/// Counts and logs the pictures that follow the one which a layer shows at first.
class TextureWatcher {
public:
    TextureWatcher(const OsgPlanarImageLayer& layer, MetricsFile& details)
        : m_layer(layer), m_details(details), m_lastSeen(ShownQuadOf(layer).image)
    {
        if (m_lastSeen)
            details.write("overview=" + SizeOf(*m_lastSeen));
    }

    int replacements() const { return m_replacements; }

    void watchTextureReplacements(int milliseconds)
    {
        ProcessEventsFor(milliseconds, [this] { look(); });
    }

    void watchUntil(const std::function<bool()>& done, int limitMs)
    {
        ProcessEventsUntil(
            [&] {
                look();
                return done();
            },
            limitMs);
    }

private:
    void look()
    {
        const auto image = ShownQuadOf(m_layer).image;
        if (!image || image == m_lastSeen)
            return;
        m_lastSeen = image;
        ++m_replacements;
        m_details.write("replacement=" + SizeOf(*image));
    }

    const OsgPlanarImageLayer& m_layer;
    MetricsFile& m_details;
    osg::ref_ptr<const osg::Image> m_lastSeen;
    int m_replacements = 0;
};

/// A view of 5 : 3 on the raster's centre, or so far east of it.
MapExtent ViewOn(const OsgPlanarImageLayer& layer, double east, double halfWidth)
{
    const MapExtent all = layer.fullExtent();
    const double x = (all.minX + all.maxX) / 2 + east;
    const double y = (all.minY + all.maxY) / 2;
    return {x - halfWidth, x + halfWidth, y - 0.6 * halfWidth, y + 0.6 * halfWidth};
}

/// Narrows from 1800 m to 120 m, swaying east and west. Where a slow machine is still at its first
/// read by then, the view sways on: it must not have to rest for a picture to come.
void MoveLikeAUser(OsgPlanarWidget& view, const OsgPlanarImageLayer& layer, TextureWatcher& watcher)
{
    const QDeadlineTimer deadline(ReadLimitMs);
    const auto awaitsFirstRead = [&] {
        return watcher.replacements() == 0 && layer.hasReadRequest() && !deadline.hasExpired();
    };
    for (int step = 0; step < MotionSteps || awaitsFirstRead(); ++step) {
        const double halfWidth = std::max(900 * std::pow(0.94, step), 60.0);
        view.zoomToExtent(ViewOn(layer, (step % 9 - 4) * 3, halfWidth));
        watcher.watchTextureReplacements(230);
    }
}

/// The pixels of the raster that the quad claims to show. Reads begin on a grid of 256 pixels, so
/// a quad off that grid isn't in its place.
JqDomain::PixelWindow WindowOf(const ShownQuad& quad, const RasterLevel& raster)
{
    const auto onGrid = [](double pixels) {
        const int nearest = int(std::round(pixels / 256)) * 256;
        Require(std::abs(pixels - nearest) < 0.25, "影像未显示在其坐标位置");
        return nearest;
    };
    return {onGrid((quad.corners[0].x() - raster.originX) / raster.pixelSizeX),
            onGrid((quad.corners[3].y() - raster.originY) / raster.pixelSizeY), quad.image->s(),
            quad.image->t()};
}

/// Compares every 17th pixel of every 17th row in three bands, up to the first difference.
bool MatchesFile(const osg::Image& image, GDALDataset& file, const JqDomain::PixelWindow& window,
                 int& matched)
{
    const auto [x, y, width, height] = window;
    std::vector<std::uint8_t> bytes(std::size_t(width) * height);
    for (int band = 1; band <= 3; ++band) {
        if (band > file.GetRasterCount() ||
            file.GetRasterBand(band)->RasterIO(GF_Read, x, y, width, height, bytes.data(), width,
                                               height, GDT_Byte, 0, 0, nullptr) != CE_None)
            return false;
        for (int row = 0; row < height; row += 17) {
            for (int column = 0; column < width; column += 17) {
                if (bytes[std::size_t(row) * width + column] != image.data(column, row)[band - 1])
                    return false;
                ++matched;
            }
        }
    }
    return true;
}

} // namespace

OsgPlanarImageLayer& RunRasterPathScenario(const SelfTestRun& run)
{
    Require(!run.samples.isEmpty(), "缺少 TIFF 路径");
    PlanarRasterController& rasters = run.controllers.planarRasters;
    Require(rasters.loadPlanarImageLayer(run.firstSample(), LayerKind::Dom, "format_test"),
            "中文 TIFF 二维加载失败");

    OsgPlanarImageLayer* layer =
        rasters.layer({ViewKind::Planar, LayerKind::Dom, CleanLayerPath(run.firstSample())});
    const auto firstReadIsOver = [&] {
        if (layer->isReadResultReady())
            layer->updateTextureForView({layer->fullExtent(), 1024, 1024});
        return layer->hasTexture() || layer->lastReadFailed();
    };
    Require(layer && ProcessEventsUntil(firstReadIsOver, 300'000) && layer->hasTexture(),
            "中文 TIFF 首屏纹理未就绪");
    Require(IsInPlace(ShownQuadOf(*layer), layer->fullExtent()), "影像未显示在其坐标位置");
    return *layer;
}

void RunRasterRefinementScenario(const SelfTestRun& run, const OsgPlanarImageLayer& layer)
{
    MetricsFile details(".details.txt");
    Require(details.isOpen(), "无法写入细节验证记录");
    auto& view = run.context.views.view<OsgPlanarWidget>();
    TextureWatcher watcher(layer, details);
    MoveLikeAUser(view, layer, watcher);
    const int duringMotion = watcher.replacements();
    details.write(QString("replacements_during_motion=%1").arg(duringMotion));

    view.zoomToExtent(ViewOn(layer, 15, 60));
    watcher.watchUntil([&] { return !layer.hasReadRequest() && !layer.refillRequested(); },
                       ReadLimitMs);
    watcher.watchTextureReplacements(300);

    const ShownQuad quad = ShownQuadOf(layer);
    Require(quad.image && quad.corners.size() == 4, "缺少最终显示纹理");
    const RasterLevel& raster = layer.fullResolution();
    const double metresPerPixel = (quad.corners[1].x() - quad.corners[0].x()) / quad.image->s();
    details.write(
        QString("final=%1 meters_per_pixel=%2").arg(SizeOf(*quad.image)).arg(metresPerPixel));
    Require(metresPerPixel <= 1.01 * std::abs(raster.pixelSizeX) && watcher.replacements() > 0,
            "连续操作后未到达原始像素清晰度");

    const JqGdal::Dataset file = JqGdal::OpenRaster(run.firstSample().toStdString());
    Require(file, "无法打开原始像素对照");
    int matched = 0;
    const bool exact = MatchesFile(*quad.image, *file, WindowOf(quad, raster), matched);
    details.write(QString("matched_rgb_samples=%1 exact=%2").arg(matched).arg(int(exact)));
    Require(exact && duringMotion > 0, "连续交互未显示新细节或纹理与原始像素不一致");
}

} // namespace Terrolan
