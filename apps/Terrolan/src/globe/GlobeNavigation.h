#pragma once

#include "globe/osgQOpenGLWidget.h"

// Where the globe's camera starts, how near it may come, and how it is sent to a layer.
namespace Terrolan {

/// The workbench's camera: at home above Beijing. A drag that would tilt it beyond level only turns
/// it.
class JqEarthManipulator : public Globe::EarthManipulator {
public:
    JqEarthManipulator();

    void rotate(double dx, double dy) override;
};

/// The web-mercator level that matches the view; 0 without a camera.
int GlobeTileLevel(const osgQOpenGLWidget& window);

/// The metres per pixel of the finest visible imagery source; 0 when there is none.
double FinestImageryResolution(double latitude);
/// Lets the camera come near enough to magnify that imagery ten times, and no nearer than 5 m.
void UpdateGlobeMinimumDistance(osgQOpenGLWidget& window);

/// Both start a flight of one second. When they can't, `error` gets the text for the log.
/// `aboveGround` is how high the layer's top hangs there.
bool ZoomToLayerExtent(osgQOpenGLWidget* window, const Globe::GeoExtent& extent,
                       const QString& layerName, QString* error = nullptr, double aboveGround = 0);
/// The node's bound is geocentric: it is a `Globe::GeoTransform` or a group of them.
bool ZoomToNodeBound(osgQOpenGLWidget* window, const osg::Node* node, const QString& layerName,
                     QString* error = nullptr);

} // namespace Terrolan
