#pragma once

#include "planar/OsgPlanarWidget.h"

#include <QColor>

namespace JqTest {

inline bool Resembles(QColor seen, QColor expected)
{
    return std::abs(seen.red() - expected.red()) < 60 &&
           std::abs(seen.blue() - expected.blue()) < 60 &&
           std::abs(seen.green() - expected.green()) < 60;
}

/// Where a map point lies in the view's picture.
inline QPointF PixelOf(const Terrolan::OsgPlanarWidget& view, double east, double north)
{
    const Terrolan::MapExtent seen = view.visibleExtent();
    return {(east - seen.minX) / (seen.maxX - seen.minX) * view.deviceSize().width(),
            (seen.maxY - north) / (seen.maxY - seen.minY) * view.deviceSize().height()};
}

/// The view's picture has about this colour at the map point.
inline bool Shows(Terrolan::OsgPlanarWidget& view, double east, double north, QColor color)
{
    const QPointF at = PixelOf(view, east, north);
    return Resembles(view.captureImage().pixelColor(int(at.x()), int(at.y())), color);
}

/// Around all pixels that pass the test.
template <class Test>
QRectF AreaOf(const QImage& image, Test test)
{
    QRectF area;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (test(image.pixelColor(x, y)))
                area |= QRectF(x, y, 1, 1);
    return area;
}

} // namespace JqTest
