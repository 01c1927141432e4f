#include "globe/GlobeNavigation.h"

#include "FailWith.h"
#include "globe/GlobeGround.h"
#include "imagery/ImagerySource.h"

namespace Terrolan {

namespace {

constexpr double LevelZeroResolution = 156543.03392804097;
constexpr double NearestDistance = 5;
constexpr double FarthestDistance = 1e8;

double WithinMercator(double latitude)
{
    return std::clamp(latitude, -85.0, 85.0);
}

double Cosine(double degrees)
{
    return std::cos(osg::DegreesToRadians(degrees));
}

double GlobeViewLatitude(const Globe::EarthManipulator& manipulator)
{
    return WithinMercator(manipulator.viewpoint().focalPoint.latitude);
}

/// The size of a device pixel one metre from the eye.
double PixelSizePerMetre(const osgQOpenGLWidget& window)
{
    return 2 / window.viewer()->getCamera()->getProjectionMatrix()(1, 1) /
           window.deviceSize().height();
}

/// One may stand high above a globe without terrain, and hide what lies below it. 0 without any.
double HighestModelIn(osg::Group& models, const Globe::GeoExtent& extent)
{
    constexpr int Intervals = 4;
    std::optional<double> highest;
    for (int i = 0; i <= Intervals; ++i)
        for (int k = 0; k <= Intervals; ++k)
            highest = std::max(
                highest,
                ModelHeightAt(models, Globe::UpAt(extent.west + extent.width() * i / Intervals,
                                                  extent.south + extent.height() * k / Intervals)));
    return highest.value_or(0);
}

/// A zoom to one layer, and why it can't be made.
struct LayerZoom {
    osgQOpenGLWidget* window;
    const QString& layerName;
    QString* error;

    bool refuse(const QString& text) const { return FailWith(error, text.arg(layerName)); }

    bool hasCamera() const
    {
        if (!window)
            return refuse("地图窗口不可用，无法缩放至图层位置：%1");
        if (!window->viewer() || !window->mapNode())
            return refuse("当前视图尚未完成初始化，无法缩放至图层位置：%1");
        return window->manipulator() ||
               refuse("当前视图操控器不是地球操控器，无法缩放至图层位置：%1");
    }

    bool flyTo(Globe::GeoPoint centre, double pitch, double range) const
    {
        centre.latitude = WithinMercator(centre.latitude);
        window->manipulator()->setViewpoint(
            {layerName, centre, 0, pitch, std::clamp(range, 300.0, 5e6)}, 1);
        window->update();
        return true;
    }
};

} // namespace

JqEarthManipulator::JqEarthManipulator()
{
    setHomeViewpoint({"Beijing", {116.397, 39.908, 0}, 0, -70, 1e7});
    setPitchLimits(-90, 0);
    setDistanceLimits(NearestDistance, FarthestDistance);
}

void JqEarthManipulator::rotate(double dx, double dy)
{
    const bool tooHigh = viewpoint().pitch + osg::RadiansToDegrees(dy) > highestPitch();
    EarthManipulator::rotate(dx, tooHigh ? 0 : dy);
}

int GlobeTileLevel(const osgQOpenGLWidget& window)
{
    const Globe::EarthManipulator* manipulator = window.manipulator();
    if (!manipulator)
        return 0;
    const double tenPixels =
        10 * PixelSizePerMetre(window) * std::max(manipulator->viewpoint().range, 1.0);
    const double levelZero = Cosine(GlobeViewLatitude(*manipulator)) * LevelZeroResolution;
    return std::max(0, int(std::lround(std::log2(levelZero / std::max(tenPixels, 0.001)))));
}

double FinestImageryResolution(double latitude)
{
    double finest = 0;
    for (const ImagerySource& source : ImagerySources().visibleSources()) {
        const int level = EffectiveImageryMaxLevel(source);
        if (level < 0 || ImagerySourceCategory(source) != "imagery")
            continue;
        const bool isMercator = source.profile.isEmpty() || source.profile == "spherical-mercator";
        const double resolution = std::max(std::ldexp(LevelZeroResolution, -level) *
                                               (isMercator ? Cosine(WithinMercator(latitude)) : 1),
                                           0.001);
        finest = finest > 0 ? std::min(finest, resolution) : resolution;
    }
    return finest;
}

void UpdateGlobeMinimumDistance(osgQOpenGLWidget& window)
{
    Globe::EarthManipulator* manipulator = window.manipulator();
    if (!manipulator)
        return;
    const double pixel = FinestImageryResolution(GlobeViewLatitude(*manipulator)) / 10;
    manipulator->setDistanceLimits(std::max(NearestDistance, pixel / PixelSizePerMetre(window)),
                                   FarthestDistance);
}

bool ZoomToLayerExtent(osgQOpenGLWidget* window, const Globe::GeoExtent& extent,
                       const QString& layerName, QString* error, double aboveGround)
{
    // From nearer the top would be out of sight, or behind the eye.
    constexpr double RangePerHeight = 2.5;
    const LayerZoom zoom{window, layerName, error};
    if (!zoom.hasCamera())
        return false;
    if (!extent.isValid())
        return zoom.refuse("图层范围无效，无法缩放至图层位置：%1");
    Globe::GeoPoint centre{extent.west + extent.width() / 2, extent.south + extent.height() / 2};
    if (!centre.isValid())
        return zoom.refuse("图层范围坐标系无效，无法缩放至图层位置：%1");
    centre.height = HighestModelIn(window->modelRoot(), extent);
    const double diagonal =
        std::hypot(extent.height() * 110540,
                   Cosine(WithinMercator(centre.latitude)) * 111320 * extent.width());
    return zoom.flyTo(centre, -75, 1.8 * diagonal + RangePerHeight * aboveGround);
}

bool ZoomToNodeBound(osgQOpenGLWidget* window, const osg::Node* node, const QString& layerName,
                     QString* error)
{
    const LayerZoom zoom{window, layerName, error};
    if (!zoom.hasCamera())
        return false;
    if (!node)
        return zoom.refuse("图层节点无效，无法缩放至图层位置：%1");
    const osg::BoundingSphere& bound = node->getBound();
    if (!(bound.radius() > 0))
        return zoom.refuse("图层包围范围无效，无法缩放至图层位置：%1");
    const auto centre = Globe::ToGeographic(bound.center());
    if (!centre)
        return zoom.refuse("无法将图层包围中心转换为经纬度：%1");
    return zoom.flyTo(*centre, -60, 3 * bound.radius());
}

} // namespace Terrolan
