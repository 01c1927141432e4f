#pragma once

#include "DialogDriver.h"
#include "globe/EarthScene.h"
#include "globe/GlobeNavigation.h"
#include "globe/TileServer.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <gtest/gtest.h>

namespace JqTest {

inline QByteArray SourceConfig(const QJsonArray& sources, QJsonObject settings = {})
{
    settings["sources"] = sources;
    if (!settings.contains("fallback_host"))
        settings["fallback_host"] = "";
    return QJsonDocument(settings).toJson();
}

inline QStringList LayerNames(const Terrolan::EarthScene& scene)
{
    QStringList names;
    for (const auto& layer : scene.mapNode()->map().layers())
        names << layer->name();
    return names;
}

/// Draws frames until the camera rests and nothing is loaded any more.
inline QImage SettledImage(Terrolan::osgQOpenGLWidget& window, const Terrolan::EarthScene& scene)
{
    QImage image;
    EXPECT_TRUE(waitUntil([&] {
        image = window.captureImage();
        return !window.manipulator()->isFlying() && scene.mapNode()->terrain().isSettled() &&
               !scene.overlay().isBehindTerrain();
    }));
    // For a look at what a test has seen.
    static int count = 0;
    if (const QString folder = qEnvironmentVariable("JQ_TEST_PICTURES"); !folder.isEmpty())
        image.save(QString::asprintf("%s/%02d.png", qPrintable(folder), count++));
    return image;
}

/// The centres of the pixels that have about this colour.
inline QList<QPointF> PixelsOf(const QImage& image, const QColor& color, int tolerance = 60)
{
    QList<QPointF> found;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QColor pixel = image.pixelColor(x, y);
            if (std::max({std::abs(pixel.red() - color.red()),
                          std::abs(pixel.green() - color.green()),
                          std::abs(pixel.blue() - color.blue())}) <= tolerance)
                found << QPointF(x + 0.5, y + 0.5);
        }
    }
    return found;
}

/// NaN for none.
inline QPointF CentreOf(const QList<QPointF>& pixels)
{
    const QPointF sum = std::accumulate(pixels.begin(), pixels.end(), QPointF());
    return {sum.x() / double(pixels.size()), sum.y() / double(pixels.size())};
}

/// A Tianditu terrain tile before it is packed, by column and row from the north-west.
template <class Sample>
QByteArray TerrainPayload(const std::function<Sample(int column, int row)>& height)
{
    std::vector<Sample> samples;
    for (int i = 0; i < 150 * 150; ++i)
        samples.push_back(height(i % 150, i / 150));
    return {reinterpret_cast<const char*>(samples.data()),
            qsizetype(samples.size() * sizeof(Sample))};
}

/// As zlib, but not made smaller: the layer takes a short answer for an error page.
inline QByteArray Packed(const QByteArray& payload)
{
    return qCompress(payload, 0).mid(4);
}

} // namespace JqTest
